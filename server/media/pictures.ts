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
const availableWidths = [64, 96, 128, 192, 256, 384, 512, 768, 1024, 1536, 2048, 3072]
const validPath = /^(?:[\w-]+\/){1,3}[\w-]+\.(?:webp|jpg|png|svg)$/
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
const ownFileName = /^[\da-f]{40}\.jpg/
const appPictureFolder = fileURLToPath(new URL('../pictures/', import.meta.url))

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
      for (const parent of [this.#photoFolder, this.#trashFolder])
        mkdirSync(join(parent, folder), { recursive: true })
    mkdirSync(this.#cacheFolder, { recursive: true })
  }

  /** At once for pictures seen before: a long list asks for thousands. */
  getSizedPicture(
    origin: string,
    path: PicturePath,
    width?: number | null,
  ): SizedPicture | Promise<SizedPicture> {
    const url = `${origin}/pictures/${path}`
    const cached = this.#fileCache.get(path)
    if (cached) return toSizedPicture(cached, url, width)
    return this.#getPictureFile(path).then(
      (picture) => toSizedPicture(picture, url, width),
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
    const picture = await this.#getPictureFile(path).catch(() => undefined)
    if (!picture) return undefined
    const targetWidth = width && availableWidths.find((step) => step >= width)
    if (!targetWidth || targetWidth >= picture.width) return readFile(picture.file)

    // Photos never change, so their name needs no version and can be found again to remove it.
    const version = photoPath.test(path) ? '' : `-${picture.version}`
    const name = `${cacheName(path)}${version}-${targetWidth}.webp`
    const target = join(this.#cacheFolder, name)
    // After a power cut it may be empty: nobody waits until the disk has such a copy.
    const isReady = () => !!statSync(target, { throwIfNoEntry: false })?.size
    if (isReady()) return readFile(target)
    // Each client has its own turn, even if another one waits for the same picture among thousands.
    return this.#queue.run(sender, () => {
      let resizing = this.#pendingReads.get(name)
      if (resizing) return resizing
      if (isReady()) return readFile(target)
      resizing = this.#resize(picture.file, targetWidth, target)
      this.#pendingReads.set(name, resizing)
      const end = () => this.#pendingReads.delete(name)
      resizing.then(end, end)
      return resizing
    })
  }

  /** Keeps a user's photo. The topic that does so lists its photos, see `Topic.photos`. */
  async savePhoto(photo: Uint8Array, sender: Sender = unknownSender): Promise<PicturePath> {
    return (await this.#saveUpload(photo, 'photos', sender)).path
  }

  async saveScanPhoto(photo: Uint8Array, sender: Sender = unknownSender): Promise<StoredPhoto> {
    return this.#saveUpload(photo, 'scans', sender)
  }

  async readPhoto(path: PicturePath): Promise<Buffer> {
    return readFile(this.#fileOf(path))
  }

  async removePhoto(path: PicturePath): Promise<void> {
    if (!photoPath.test(path)) return
    this.#fileCache.delete(path)
    for (const folder of [this.#photoFolder, this.#trashFolder]) await rm(join(folder, path), { force: true })
    const name = cacheName(path)
    const deletions = availableWidths.map((width) =>
      rm(join(this.#cacheFolder, `${name}-${width}.webp`), { force: true }),
    )
    await Promise.all(deletions)
  }

  /** See `UserPhotos.tidy`. What was put aside a month ago is removed. */
  async cleanUp(referenced: ReadonlySet<PicturePath>, now: Date, gracePeriodMs: number): Promise<void> {
    const keptCacheNames = new Set<string>()
    for (const folder of photoFolders) {
      for (const name of await ownFilesIn(join(this.#trashFolder, folder))) {
        const path = `${folder}/${name}`
        if (referenced.has(path)) await rename(join(this.#trashFolder, path), this.#fileOf(path))
        else if (await isOlder(join(this.#trashFolder, path), now, trashTtlMs)) await this.removePhoto(path)
      }
      for (const name of await ownFilesIn(join(this.#photoFolder, folder))) {
        const path = `${folder}/${name}`
        if (referenced.has(path) || !(await isOlder(this.#fileOf(path), now, gracePeriodMs)))
          keptCacheNames.add(cacheName(path))
        else await this.#moveToTrash(path, now)
      }
    }
    // Somebody may have looked at a photo just while it was removed.
    for (const name of await readdir(this.#cacheFolder)) {
      const [photo] = /^(?:photos|scans)_\w+\.jpg/.exec(name) ?? []
      if (photo && !keptCacheNames.has(photo)) await rm(join(this.#cacheFolder, name), { force: true })
    }
  }

  async #moveToTrash(path: PicturePath, now: Date): Promise<void> {
    // Its month begins now.
    await utimes(this.#fileOf(path), now, now)
    await rename(this.#fileOf(path), join(this.#trashFolder, path))
    this.#fileCache.delete(path)
  }

  /** Under a name that can't be guessed. */
  async #saveUpload(photo: Uint8Array, folder: 'photos' | 'scans', sender: Sender): Promise<StoredPhoto> {
    const path = `${folder}/${randomBytes(20).toString('hex')}.jpg`
    const file = this.#fileOf(path)
    const uploadedFile = `${file}.sent`
    try {
      await writeFile(uploadedFile, photo)
      const { data, info } = await this.decoders.decode(uploadedFile, sender)
      await writeAtomically(file, data, true)
      this.onSaved(sender, data.length)
      return { path, width: info.width, height: info.height }
    } finally {
      await rm(uploadedFile, { force: true })
    }
  }

  async #getPictureFile(path: PicturePath): Promise<PictureFile> {
    let found = this.#fileCache.get(path)
    if (!found) {
      found = await this.#readPictureFile(path)
      if (this.#fileCache.size >= maxCachedFiles) this.#fileCache.clear()
      this.#fileCache.set(path, found)
    }
    return found
  }

  async #readPictureFile(path: PicturePath): Promise<PictureFile> {
    if (!validPath.test(path)) throw new Error(`Invalid picture path: ${path}`)
    const file = this.#fileOf(path)
    const [{ width, height }, { mtimeMs, size }] = await Promise.all([sharp(file).metadata(), stat(file)])
    return { file, width, height, version: (Math.round(mtimeMs) + size).toString(36) }
  }

  #fileOf(path: PicturePath): string {
    return join(photoPath.test(path) ? this.#photoFolder : appPictureFolder, path)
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

function toSizedPicture(
  picture: PictureFile,
  address: string,
  width: number | null | undefined,
): SizedPicture {
  const url = `${address}?v=${picture.version}`
  const targetWidth = width && width > 0 ? availableWidths.find((step) => step >= width) : undefined
  if (!targetWidth || targetWidth >= picture.width)
    return { url, width: picture.width, height: picture.height }
  const height = Math.round((picture.height * targetWidth) / picture.width)
  return { url: `${url}&width=${targetWidth}`, width: targetWidth, height }
}

/** Photos travel as Base64, or as a file beside the operation, which then names it. */
export function readUploadedPhoto({ photo }: { readonly photo?: Uint8Array }, text: string): Buffer {
  const content =
    text === photoPlaceholder && photo
      ? Buffer.from(photo.buffer, photo.byteOffset, photo.length)
      : Buffer.from(text, 'base64')
  if (!content.length) throw badInput('The photo is missing')
  return content
}

async function ownFilesIn(folder: string): Promise<string[]> {
  return (await readdir(folder)).filter((name) => ownFileName.test(name))
}

async function isOlder(file: string, now: Date, age: number): Promise<boolean> {
  const found = await stat(file).catch(() => undefined)
  return !!found && now.getTime() - found.mtimeMs >= age
}

/** A file with this name is never half written; with `flush` not even after a power cut. */
async function writeAtomically(file: string, content: Buffer, flush = false): Promise<void> {
  const temporaryFile = `${file}.${randomBytes(4).toString('hex')}`
  try {
    await writeFile(temporaryFile, content, { flush })
    await rename(temporaryFile, file)
  } catch (error) {
    await rm(temporaryFile, { force: true })
    throw error
  }
}
