import { randomBytes } from 'node:crypto'
import { mkdirSync, statSync } from 'node:fs'
import { mkdir, readFile, readdir, rename, rm, stat, statfs, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import { badInput } from '../graphql/errors'
import { photoPlaceholder } from '../http/request'
import { unknownSender, Queue, type Sender } from '../queue'
import { PhotoDecoders } from './photo-decoders'

/** The path of a picture: below `server/pictures`, or "photos/…" and "scans/…" for what users sent. */
export type PicturePath = string

export interface StoredPhoto {
  readonly path: PicturePath
  readonly width: number
  readonly height: number
}

export interface SizedPicture {
  readonly url: string
  readonly width: number
  readonly height: number
}

interface PictureFile {
  readonly file: string
  readonly width: number
  readonly height: number
  /** Changes with the file, so that an address never means two pictures. */
  readonly version: string
}

/** Asked widths are rounded up to these: few sizes are made and kept. */
const widths = [64, 96, 128, 192, 256, 384, 512, 768, 1024, 1536, 2048, 3072]
const safePath = /^(?:[\w-]+\/){1,3}[\w-]+\.(?:webp|jpg|png|svg)$/
/** Each takes one of the threads that also read files. */
const resizeConcurrency = 2
/** All that came with the app, and the photos that were looked at lately. */
const maxCachedFiles = 100_000
/** In bytes: the last of the disk is for the tables, without which nobody could do anything. */
const minFreeBytes = 200_000_000
/** In milliseconds. */
const trashTtlMs = 30 * 86_400_000

// It would keep fifty megabytes of pictures that nobody asks for again: what is made once lies on the disk.
sharp.cache(false)

const photoFolders = ['photos', 'scans']
const photoPath = /^(photos|scans)\//
/** What `#keep` makes, half written ones too. The rest belongs to whoever put it there. */
const ownFile = /^[\da-f]{40}\.jpg/
const worldFolder = fileURLToPath(new URL('../pictures/', import.meta.url))

/** Gives out pictures in the width that was asked for, and keeps the photos of users. */
export class Pictures {
  readonly decoders = new PhotoDecoders()
  readonly #photoFolder: string
  /** Photos that no row names, and that nobody is shown. */
  readonly #trashFolder: string
  readonly #cacheFolder: string
  readonly #fileCache = new Map<PicturePath, PictureFile>()
  readonly #pendingReads = new Map<string, Promise<Buffer>>()
  readonly #queue = new Queue(resizeConcurrency)

  /** `onSaved`: called with the size of each photo that a user has left on the disk. */
  constructor(
    dataFolder: string,
    private readonly onSaved: (sender: Sender, bytes: number) => void = () => {},
  ) {
    this.#photoFolder = join(dataFolder, 'pictures')
    this.#cacheFolder = join(dataFolder, 'resized')
    this.#trashFolder = join(dataFolder, 'aside')
    for (const folder of photoFolders)
      for (const place of [this.#photoFolder, this.#trashFolder])
        mkdirSync(join(place, folder), { recursive: true })
    mkdirSync(this.#cacheFolder, { recursive: true })
  }

  /** At once for pictures seen before: a long list asks for thousands. */
  getSizedPicture(
    origin: string,
    path: PicturePath,
    width?: number | null,
  ): SizedPicture | Promise<SizedPicture> {
    const url = `${origin}/pictures/${path}`
    const known = this.#fileCache.get(path)
    if (known) return describe(known, url, width)
    return this.#find(path).then(
      (picture) => describe(picture, url, width),
      // One missing picture must not cost a whole list.
      () => ({ url, width: 0, height: 0 }),
    )
  }

  /** undefined: there is no such picture. */
  async read(
    path: PicturePath,
    width: number | undefined,
    sender: Sender = unknownSender,
  ): Promise<Buffer | undefined> {
    const picture = await this.#find(path).catch(() => undefined)
    if (!picture) return undefined
    const resized = width && widths.find((step) => step >= width)
    if (!resized || resized >= picture.width) return readFile(picture.file)

    // Photos never change, so their name needs no version and can be found again to remove it.
    const version = photoPath.test(path) ? '' : `-${picture.version}`
    const name = `${cacheName(path)}${version}-${resized}.webp`
    const target = join(this.#cacheFolder, name)
    // After a power cut it may be empty: nobody waits until the disk has such a copy.
    const isMade = () => !!statSync(target, { throwIfNoEntry: false })?.size
    if (isMade()) return readFile(target)
    // Each client has its own turn, even if another one waits for the same picture among thousands.
    return this.#queue.run(sender, () => {
      let work = this.#pendingReads.get(name)
      if (work) return work
      if (isMade()) return readFile(target)
      work = this.#resize(picture.file, resized, target)
      this.#pendingReads.set(name, work)
      const end = () => this.#pendingReads.delete(name)
      work.then(end, end)
      return work
    })
  }

  /** Keeps a user's photo. The topic that does so lists its photos, see `Topic.photos`. */
  async savePhoto(photo: Uint8Array, sender: Sender = unknownSender): Promise<PicturePath> {
    return (await this.#save(photo, 'photos', sender)).path
  }

  async saveScanPhoto(photo: Uint8Array, sender: Sender = unknownSender): Promise<StoredPhoto> {
    return this.#save(photo, 'scans', sender)
  }

  async readPhoto(path: PicturePath): Promise<Buffer> {
    return readFile(this.#fileOf(path))
  }

  async removePhoto(path: PicturePath): Promise<void> {
    if (!photoPath.test(path)) return
    this.#fileCache.delete(path)
    for (const folder of [this.#photoFolder, this.#trashFolder]) await rm(join(folder, path), { force: true })
    const name = cacheName(path)
    const made = widths.map((width) => rm(join(this.#cacheFolder, `${name}-${width}.webp`), { force: true }))
    await Promise.all(made)
  }

  /** See `UserPhotos.tidy`. What was put aside a month ago is removed. */
  async cleanUp(referenced: ReadonlySet<PicturePath>, now: Date, gracePeriodMs: number): Promise<void> {
    const kept = new Set<string>()
    for (const folder of photoFolders) {
      for (const name of await ownFilesIn(join(this.#trashFolder, folder))) {
        const path = `${folder}/${name}`
        if (referenced.has(path)) await rename(join(this.#trashFolder, path), this.#fileOf(path))
        else if (await isOlder(join(this.#trashFolder, path), now, trashTtlMs)) await this.removePhoto(path)
      }
      for (const name of await ownFilesIn(join(this.#photoFolder, folder))) {
        const path = `${folder}/${name}`
        if (referenced.has(path) || !(await isOlder(this.#fileOf(path), now, gracePeriodMs)))
          kept.add(cacheName(path))
        else await this.#moveToTrash(path, now)
      }
    }
    // Somebody may have looked at a photo just while it was removed.
    for (const name of await readdir(this.#cacheFolder)) {
      const [photo] = /^(?:photos|scans)_\w+\.jpg/.exec(name) ?? []
      if (photo && !kept.has(photo)) await rm(join(this.#cacheFolder, name), { force: true })
    }
  }

  async #moveToTrash(path: PicturePath, now: Date): Promise<void> {
    // Its month begins now.
    await utimes(this.#fileOf(path), now, now)
    await rename(this.#fileOf(path), join(this.#trashFolder, path))
    this.#fileCache.delete(path)
  }

  /** Under a name that can't be guessed. */
  async #save(photo: Uint8Array, folder: 'photos' | 'scans', sender: Sender): Promise<StoredPhoto> {
    const path = `${folder}/${randomBytes(20).toString('hex')}.jpg`
    const file = this.#fileOf(path)
    const sent = `${file}.sent`
    try {
      await writeFile(sent, photo)
      const { data, info } = await this.decoders.decode(sent, sender)
      await writeAtomically(file, data, true)
      this.onSaved(sender, data.length)
      return { path, width: info.width, height: info.height }
    } finally {
      await rm(sent, { force: true })
    }
  }

  async #find(path: PicturePath): Promise<PictureFile> {
    let found = this.#fileCache.get(path)
    if (!found) {
      found = await this.#inspect(path)
      if (this.#fileCache.size >= maxCachedFiles) this.#fileCache.clear()
      this.#fileCache.set(path, found)
    }
    return found
  }

  async #inspect(path: PicturePath): Promise<PictureFile> {
    if (!safePath.test(path)) throw new Error(`This is no path of a picture: ${path}`)
    const file = this.#fileOf(path)
    const [{ width, height }, { mtimeMs, size }] = await Promise.all([sharp(file).metadata(), stat(file)])
    return { file, width, height, version: (Math.round(mtimeMs) + size).toString(36) }
  }

  #fileOf(path: PicturePath): string {
    return join(photoPath.test(path) ? this.#photoFolder : worldFolder, path)
  }

  async #resize(file: string, width: number, target: string): Promise<Buffer> {
    const content = await sharp(file).resize({ width }).webp({ quality: 82 }).toBuffer()
    // Somebody may have removed the folder to make room. On a full disk the picture is made anew each time.
    await mkdir(this.#cacheFolder, { recursive: true })
      .then(() => statfs(this.#cacheFolder))
      .then(({ bavail, bsize }) =>
        bavail * bsize < minFreeBytes ? undefined : writeAtomically(target, content),
      )
      .catch((error: unknown) => console.error(error))
    return content
  }
}

/** What the resized versions of a picture begin with. */
function cacheName(path: PicturePath): string {
  return path.replaceAll('/', '_')
}

function describe(picture: PictureFile, address: string, width: number | null | undefined): SizedPicture {
  const url = `${address}?v=${picture.version}`
  const resized = width && width > 0 ? widths.find((step) => step >= width) : undefined
  if (!resized || resized >= picture.width) return { url, width: picture.width, height: picture.height }
  const height = Math.round((picture.height * resized) / picture.width)
  return { url: `${url}&width=${resized}`, width: resized, height }
}

/** Photos travel as Base64, or as a file beside the operation, which then names it. */
export function readUploadedPhoto({ photo }: { readonly photo?: Uint8Array }, text: string): Buffer {
  const content =
    text === photoPlaceholder && photo
      ? Buffer.from(photo.buffer, photo.byteOffset, photo.length)
      : Buffer.from(text, 'base64')
  if (!content.length) throw badInput('There is no photo')
  return content
}

async function ownFilesIn(folder: string): Promise<string[]> {
  return (await readdir(folder)).filter((name) => ownFile.test(name))
}

async function isOlder(file: string, now: Date, age: number): Promise<boolean> {
  const found = await stat(file).catch(() => undefined)
  return !!found && now.getTime() - found.mtimeMs >= age
}

/** A file with this name is never half written; with `flush` not even after a power cut. */
async function writeAtomically(file: string, content: Buffer, flush = false): Promise<void> {
  const half = `${file}.${randomBytes(4).toString('hex')}`
  try {
    await writeFile(half, content, { flush })
    await rename(half, file)
  } catch (error) {
    await rm(half, { force: true })
    throw error
  }
}
