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

/**
 * Path of a picture. Photos of users begin with "photos/" or "scans/"; all others are in `server/pictures`.
 */
export type PicturePath = string

export interface StoredPhoto {
  readonly path: PicturePath
  readonly width: number
  readonly height: number
}

interface SizedPicture {
  readonly url: string
  readonly width: number
  readonly height: number
}

interface PictureFile {
  readonly file: string
  readonly width: number
  readonly height: number
  /** Changes with the file and is part of its address, so that browsers never show a stale picture. */
  readonly version: string
}

/**
 * Requested widths are rounded up to one of these, so that only a few sizes have to be created and stored.
 */
const availableWidths = [64, 96, 128, 192, 256, 384, 512, 768, 1024, 1536, 2048, 3072]
const validPath = /^(?:[\w-]+\/){1,3}[\w-]+\.(?:webp|jpg|png|svg)$/
/**
 * Number of pictures that are resized at the same time. Resizing uses the same few threads as reading files,
 * so some of them must stay free.
 */
const resizeConcurrency = 2
/** Number of pictures that are measured at the same time. Measuring uses the same threads too. */
const measureConcurrency = 2
/** Enough for all pictures of the app and the recently used photos. */
const maxCachedFiles = 100_000
/** With less free disk space, resized pictures are no longer saved: the database needs the rest. */
const minFreeBytes = 200_000_000
const trashTtlMs = 30 * 86_400_000

// Resized pictures are saved on the disk, so `sharp` would rarely use its own cache, which takes fifty
// megabytes.
sharp.cache(false)

const photoFolders = ['photos', 'scans']
const photoPath = /^(photos|scans)\//
/**
 * Names of the files that `#saveUpload` creates, including incomplete ones. Other files in the folder are
 * never deleted.
 */
const ownFileName = /^[\da-f]{40}\.jpg/
const appPictureFolder = fileURLToPath(new URL('../pictures/', import.meta.url))

/** Serves pictures in the requested width, and stores the photos of users. */
export class Pictures {
  readonly decoders = new PhotoDecoders()
  readonly #photoFolder: string
  /** Folder "aside" for photos that the database doesn't refer to. They are not served. */
  readonly #trashFolder: string
  readonly #cacheFolder: string
  readonly #fileCache = new Map<PicturePath, PictureFile>()
  readonly #pendingReads = new Map<string, Promise<Buffer>>()
  readonly #queue = new Queue(resizeConcurrency)
  readonly #pendingFiles = new Map<PicturePath, Promise<PictureFile>>()
  /** Functions that each start measuring another picture. */
  readonly #waitingToMeasure: (() => void)[] = []
  #measuringCount = 0

  /** `onSaved`: called with the size of each saved photo. */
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

  /**
   * Returns the address and size of a picture. Synchronous for cached pictures, because a long list needs
   * thousands of them.
   */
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
      // A single missing picture must not make the whole list fail.
      () => ({ url, width: 0, height: 0 }),
    )
  }

  /** Returns undefined if the picture doesn't exist, or if the client disconnects before it is resized. */
  async read(
    path: PicturePath,
    width: number | undefined,
    sender: Sender = unknownSender,
    isDisconnected: () => boolean = () => false,
  ): Promise<Buffer | undefined> {
    const picture = await this.#getPictureFile(path).catch(() => undefined)
    if (!picture) return undefined
    const targetWidth = width && availableWidths.find((step) => step >= width)
    if (!targetWidth || targetWidth >= picture.width) return readFile(picture.file)

    // Photos never change, so the names of their resized files contain no version. `removePhoto` relies on
    // this.
    const version = photoPath.test(path) ? '' : `-${picture.version}`
    const name = `${cacheName(path)}${version}-${targetWidth}.webp`
    const target = join(this.#cacheFolder, name)
    // The file may be empty after a power cut, because it is saved without waiting for the disk.
    const isReady = () => !!statSync(target, { throwIfNoEntry: false })?.size
    if (isReady()) return readFile(target)
    // Queues a task for each client, even if several clients request the same picture. Otherwise a client
    // could wait behind thousands of requests by another one.
    return this.#queue.run(sender, async () => {
      if (isDisconnected()) return undefined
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

  /**
   * Saves a photo of a user. The topic that calls this must select the photo in its `photosSql`, otherwise
   * the cleanup removes it.
   */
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

  /**
   * Called by `UserPhotos.cleanUp`. Moves unreferenced photos to the trash and deletes them there after a
   * month. Photos that are referenced again return from the trash. `referenced`: all photos in the database.
   * `gracePeriodMs`: minimum age of a photo that is moved, because the row of a newer one may not be saved
   * yet.
   */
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
        // An upload that was interrupted still contains where the photo was taken.
        else if (path.endsWith('.sent')) await rm(this.#fileOf(path))
        else await this.#moveToTrash(path, now)
      }
    }
    // Deletes resized versions that were created while their photo was being removed.
    for (const name of await readdir(this.#cacheFolder)) {
      const [photo] = /^(?:photos|scans)_\w+\.jpg/.exec(name) ?? []
      if (photo && !keptCacheNames.has(photo)) await rm(join(this.#cacheFolder, name), { force: true })
    }
  }

  async #moveToTrash(path: PicturePath, now: Date): Promise<void> {
    // The modification time tells how long the file has been in the trash.
    await utimes(this.#fileOf(path), now, now)
    await rename(this.#fileOf(path), join(this.#trashFolder, path))
    this.#fileCache.delete(path)
  }

  /** Saves an uploaded photo under a name that can't be guessed. */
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
    const cached = this.#fileCache.get(path) ?? this.#pendingFiles.get(path)
    if (cached) return cached
    const measuring = this.#measure(path)
    this.#pendingFiles.set(path, measuring)
    try {
      const pictureFile = await measuring
      if (this.#fileCache.size >= maxCachedFiles) this.#fileCache.clear()
      this.#fileCache.set(path, pictureFile)
      return pictureFile
    } finally {
      this.#pendingFiles.delete(path)
    }
  }

  /** Measures the newest picture first, so that a short list doesn't wait for one with thousands. */
  async #measure(path: PicturePath): Promise<PictureFile> {
    if (!validPath.test(path)) throw new Error(`Invalid picture path: ${path}`)
    if (this.#measuringCount < measureConcurrency) this.#measuringCount++
    else await new Promise<void>((start) => this.#waitingToMeasure.push(start))
    try {
      const file = this.#fileOf(path)
      const [{ width, height }, { mtimeMs, size }] = await Promise.all([sharp(file).metadata(), stat(file)])
      return { file, width, height, version: (Math.round(mtimeMs) + size).toString(36) }
    } finally {
      const startNext = this.#waitingToMeasure.pop()
      if (startNext) startNext()
      else this.#measuringCount--
    }
  }

  #fileOf(path: PicturePath): string {
    return join(photoPath.test(path) ? this.#photoFolder : appPictureFolder, path)
  }

  async #resize(file: string, width: number, target: string): Promise<Buffer> {
    const content = await sharp(file).resize({ width }).webp({ quality: 82 }).toBuffer()
    // Creates the folder again, because the operator may have deleted it to free disk space. On a nearly full
    // disk the picture isn't saved, so it is resized again for each request.
    await mkdir(this.#cacheFolder, { recursive: true })
      .then(() => statfs(this.#cacheFolder))
      .then(({ bavail, bsize }) =>
        bavail * bsize < minFreeBytes ? undefined : writeAtomically(target, content),
      )
      .catch((error: unknown) => console.error(error))
    return content
  }
}

/** Returns the beginning of the file name that all resized versions of a picture share. */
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

/**
 * Returns the photo of an operation: from its Base64 text, or from the separate file if the text is
 * `photoPlaceholder`.
 */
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
  const fileStats = await stat(file).catch(() => undefined)
  return !!fileStats && now.getTime() - fileStats.mtimeMs >= age
}

/**
 * Writes to a temporary file and renames it, so that the file is never incomplete. `flush`: whether the file
 * must be complete even after a power cut.
 */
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
