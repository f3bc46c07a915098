import { loadStatusOf, isForbidden, type RequestOptions, throwUnlessApiError } from '../../core/api/api'
import type { ToggleOutcome } from '../../core/optimistic-toggles'
import type { LoadStatus } from '../../core/models/load-status'
import { cameraDevice, PhotoCameraBloc, type PhotoCameraState } from '../../core/photo-camera'
import type { PickServices } from '../../core/services'
import { onChange } from '../../core/state-holder'
import type { PhotoOptions } from '../../platform/photo'
import type { SoundEffect } from '../../platform/sound-feedback'
import { type PageReference, postedPhotos, pendingPhotos } from './pending-photos'

/** Purpose of the photo, such as an idea or a puzzle, and how to save the photo on the server. */
interface PhotoPurpose<Saved> {
  /**
   * Key under which the pending photo is saved. It consists of the user's id and the subject. A getter,
   * because the id changes if a pending sign-in completes while the page is open.
   */
  readonly key: string
  /** If the app is closed before the photo is posted, its next start offers to open this page. */
  readonly page: PageReference
  readonly savedSound: SoundEffect
  /** Uploads the photo and sends the events about it. Throws if the upload fails. */
  readonly save: (photo: Blob, onUploadProgress: RequestOptions['onUploadProgress']) => Promise<Saved>
  /**
   * Loads the result of `save` again after the browser has discarded the page. Returns null if the photo was
   * deleted.
   */
  readonly findSaved: () => Promise<Saved | null>
  /** Deletes a photo that could not be posted. By default, this only deletes it from the device. */
  readonly discard?: (key: string) => Promise<void>
  /** Deletes the posted photo from the server. */
  readonly remove?: (saved: Saved) => Promise<void>
}

interface CraftPhotoState<Saved> {
  /** The cropped photo, not rotated yet. */
  readonly photo: Blob | null
  /** Number of rotations to the left, by 90 degrees each. */
  readonly quarterTurns: number
  readonly postStatus: LoadStatus
  /** Percentage of the photo that is uploaded; null unless the upload is slow. */
  readonly sentPercent: number | null
  /**
   * Result of `save`, with the photo as it was uploaded. `saved`: undefined if the browser has discarded the
   * page and the result can't be loaded again. `postStatus` is `error` then.
   */
  readonly posted: { readonly saved: Saved | undefined; readonly photo: Blob } | null
}

type Posted<Saved> = NonNullable<CraftPhotoState<Saved>['posted']>

/**
 * Running uploads, by the key of their photo. They continue when the page is closed, and the page shows them
 * when it is opened again.
 */
const runningUploads = new Map<
  string,
  { readonly photo: Blob; readonly quarterTurns: number; readonly posted: Promise<Posted<unknown>> }
>()

const defaultDependencies = { ...cameraDevice, pendingPhotos, postedPhotos }
const photoOptions = { ratio: 1, maxWidth: 2024, stillWidth: 1170 } satisfies PhotoOptions & {
  stillWidth: number
}
const noPhoto = {
  photo: null,
  quarterTurns: 0,
  postStatus: 'initial',
  sentPercent: null,
  posted: null,
} as const

/** Takes a photo of something that the user has built, and posts it. */
export class CraftPhotoBloc<Saved> extends PhotoCameraBloc<CraftPhotoState<Saved>> {
  readonly #sounds: PickServices<'sounds'>['sounds']

  constructor(
    { sounds }: PickServices<'sounds'>,
    private readonly purpose: PhotoPurpose<Saved>,
    private readonly dependencies = defaultDependencies,
  ) {
    super(noPhoto, photoOptions, dependencies)
    this.#sounds = sounds
    sounds.preload('camera-layer-1', 'rotate-photo', 'post', purpose.savedSound)
    onChange(this, isTakingPhoto, (isTaking) =>
      isTaking ? sounds.startAmbienceLoop('camera-layer-1') : sounds.stopAmbienceLoop(),
    )
    this.onClose(() => sounds.stopAmbienceLoop())
    this.onClose(() => void dependencies.postedPhotos.delete(purpose.key))
  }

  /**
   * Shows the photo that is being posted, was just posted, or could not be posted. If there is none, starts
   * the camera.
   */
  async opened(): Promise<void> {
    const upload = runningUploads.get(this.purpose.key)
    if (upload) {
      const { photo, quarterTurns, posted } = upload
      void this.photoRestored(photo)
      this.emit({ photo, quarterTurns })
      await this.#showUpload(posted as Promise<Posted<Saved>>)
      return
    }
    if (await this.#restorePosted()) return
    const pendingPhoto = await this.dependencies.pendingPhotos.read(this.purpose.key)
    if (!pendingPhoto) return this.cameraStartRequested()
    await this.photoPicked(pendingPhoto)
    // `photoPicked` has encoded the photo anew. This restores the original bytes, because the server compares
    // them to detect a photo that it has already received.
    if (this.state.photo) this.emit({ photo: pendingPhoto, postStatus: 'error' })
  }

  async #restorePosted(): Promise<boolean> {
    const photo = await this.dependencies.postedPhotos.read(this.purpose.key)
    if (!photo) return false
    const saved = await this.purpose.findSaved().catch((error: unknown) => {
      throwUnlessApiError(error)
      return undefined
    })
    if (saved === null) return false
    await this.photoRestored(photo)
    this.emit({ photo, postStatus: saved ? 'success' : 'error', posted: { saved, photo } })
    return true
  }

  async photoTakeRequested(): Promise<void> {
    this.#sounds.playHapticFeedback('mediumImpact')
    const photo = await this.capture()
    if (photo) this.emit({ photo })
  }

  async photoPicked(file: Blob): Promise<void> {
    const photo = await this.importPhoto(async () => file)
    if (photo) this.emit({ photo })
  }

  photoRotated(): void {
    this.#sounds.playSoundEffect('rotate-photo', 'lightImpact')
    this.emit({ quarterTurns: this.state.quarterTurns + 1 })
  }

  /** Discards the photo and starts the camera again. */
  async retakeRequested(): Promise<void> {
    if (this.state.postStatus === 'loading') return
    const { key, discard = this.dependencies.pendingPhotos.delete } = this.purpose
    await discard(key)
    await this.dependencies.postedPhotos.delete(key)
    await this.cameraStartRequested()
  }

  /** Posts the photo. After an `error` it stays saved on the device, even if the page is closed. */
  async photoSubmitted(): Promise<ToggleOutcome | 'forbidden'> {
    const { photo: taken, quarterTurns, postStatus } = this.state
    if (!taken || postStatus === 'loading' || postStatus === 'success') return 'saved'
    const { key } = this.purpose
    this.#sounds.playSoundEffect('post', 'lightImpact')
    const posted = this.#upload(taken, quarterTurns).finally(() => runningUploads.delete(key))
    runningUploads.set(key, { photo: taken, quarterTurns, posted })
    return this.#showUpload(posted)
  }

  async #upload(taken: Blob, quarterTurns: number): Promise<Posted<Saved>> {
    const { purpose } = this
    const turns = quarterTurns % 4
    const { preparePhoto, pendingPhotos } = this.dependencies
    const photo = turns ? await preparePhoto(taken, { quarterTurns: -turns }) : taken
    // If only the response to the previous upload was lost, the photo would be posted in both directions.
    if (quarterTurns) await purpose.discard?.(purpose.key)
    await pendingPhotos.save(purpose.key, photo, purpose.page)
    const saved = await purpose.save(photo, (sentPercent) => this.emit({ sentPercent }))
    await pendingPhotos.delete(purpose.key)
    return { saved, photo }
  }

  async #showUpload(upload: Promise<Posted<Saved>>): Promise<ToggleOutcome | 'forbidden'> {
    const { purpose } = this
    this.emit({ postStatus: 'loading' })
    try {
      const posted = await upload
      // Must end before the photo appears as posted: from then on, the browser may discard the page.
      if (!this.isClosed) await this.dependencies.postedPhotos.save(purpose.key, posted.photo)
      this.emit({ postStatus: 'success', posted })
      if (this.isClosed) return 'saved'
      this.#sounds.playSoundEffect(purpose.savedSound, 'lightImpact')
      return 'saved'
    } catch (error) {
      const outcome = isForbidden(error) ? 'forbidden' : loadStatusOf(error)
      const isFinal = outcome !== 'error'
      this.emit({ postStatus: isFinal ? 'gone' : 'error', sentPercent: null })
      throwUnlessApiError(error)
      if (isFinal) await this.dependencies.pendingPhotos.delete(purpose.key)
      return outcome
    }
  }

  /** Called when the posted photo has changed on the server, such as after its review. */
  updateSaved(change: (saved: Saved) => Saved): void {
    const { posted } = this.state
    if (posted?.saved) this.emit({ posted: { ...posted, saved: change(posted.saved) } })
  }

  /** Deletes the posted photo and starts the camera for a new one. Throws if deleting fails. */
  async deletePostedPhoto(): Promise<void> {
    const { posted } = this.state
    if (!posted) return
    const saved = posted.saved ?? (await this.purpose.findSaved())
    if (saved) await this.purpose.remove?.(saved)
    await this.retakeRequested()
  }

  protected resetPhotoState(): void {
    this.emit(noPhoto)
  }

  protected captureFailed(): void {}
}

/** Whether to play the ambience sound: from the start of the camera until the photo is posted. */
function isTakingPhoto({ camera, still, posted }: PhotoCameraState & CraftPhotoState<unknown>): boolean {
  return !posted && (camera ?? still) !== null
}
