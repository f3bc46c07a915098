import { loadStatusOf, isForbidden, type RequestOptions, throwUnlessApiError } from '../../core/api/api'
import type { ToggleOutcome } from '../../core/optimistic-toggles'
import type { LoadStatus } from '../../core/models/load-status'
import { cameraDevice, PhotoCameraBloc, type PhotoCameraState } from '../../core/photo-camera'
import type { PickServices } from '../../core/services'
import { onChange } from '../../core/state-holder'
import type { PhotoOptions } from '../../platform/photo'
import type { SoundEffect } from '../../platform/sound-feedback'
import { type PageReference, postedPhotos, pendingPhotos } from './pending-photos'

/** What is photographed, and what becomes of the photo. */
interface PhotoPurpose<Saved> {
  /**
   * Names the photo while it waits to be saved: the user's, and of this very thing. To be asked each time: a sign-in that
   * ends meanwhile hands it to another user.
   */
  readonly key: string
  /** Where it goes on after a restart. */
  readonly page: PageReference
  readonly savedSound: SoundEffect
  /** Tells the server, and everybody who must know. Throws when it could not be saved. */
  readonly save: (photo: Blob, onUploadProgress: RequestOptions['onUploadProgress']) => Promise<Saved>
  /** What the server has made of it, for a page that was lost after that; null when it is gone meanwhile. */
  readonly findSaved: () => Promise<Saved | null>
  /** Takes it back. */
  readonly remove?: (saved: Saved) => Promise<void>
}

interface CraftPhotoState<Saved> {
  /** Square and ready to be sent, but not turned yet. */
  readonly photo: Blob | null
  /** To the left. */
  readonly quarterTurns: number
  readonly postStatus: LoadStatus
  /** How much of the photo has left, when that takes its time; null when there is nothing to wait for. */
  readonly sentPercent: number | null
  /** What the server made of it, with the photo that it got. */
  readonly posted: { readonly saved: Saved; readonly photo: Blob } | null
}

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

/** Photographs what the user has built, and posts it. */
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

  /** Goes on with the photo that was posted or could not be, else opens the camera. */
  async opened(): Promise<void> {
    if (await this.#restorePosted()) return
    const pendingPhoto = await this.dependencies.pendingPhotos.read(this.purpose.key)
    if (!pendingPhoto) return this.cameraStartRequested()
    await this.photoPicked(pendingPhoto)
    // As it was: made anew it would be another one for the server, which may have it already.
    if (this.state.photo) this.emit({ photo: pendingPhoto, postStatus: 'error' })
  }

  async #restorePosted(): Promise<boolean> {
    const photo = await this.dependencies.postedPhotos.read(this.purpose.key)
    if (!photo) return false
    try {
      const saved = await this.purpose.findSaved()
      if (!saved) return false
      await this.photoRestored(photo)
      this.emit({ postStatus: 'success', posted: { saved, photo } })
      return true
    } catch (error) {
      throwUnlessApiError(error)
      return false
    }
  }

  async photoTakeRequested(): Promise<void> {
    this.#sounds.playHapticFeedback('mediumImpact')
    const photo = await this.capture()
    if (photo) this.emit({ photo })
  }

  async photoPicked(file: Blob): Promise<void> {
    const photo = await this.choose(async () => file)
    if (photo) this.emit({ photo })
  }

  photoRotated(): void {
    this.#sounds.playSoundEffect('rotate-photo', 'lightImpact')
    this.emit({ quarterTurns: this.state.quarterTurns + 1 })
  }

  /** Throws the photo away for a new one. */
  async retakeRequested(): Promise<void> {
    if (this.state.postStatus === 'loading') return
    await this.dependencies.pendingPhotos.delete(this.purpose.key)
    await this.dependencies.postedPhotos.delete(this.purpose.key)
    await this.cameraStartRequested()
  }

  /** After an `error` it waits for the next try, also on a page that was left. */
  async photoSubmitted(): Promise<ToggleOutcome | 'forbidden'> {
    const { photo: taken, quarterTurns, postStatus } = this.state
    if (!taken || postStatus === 'loading' || postStatus === 'success') return 'saved'
    const { purpose } = this
    this.#sounds.playSoundEffect('post', 'lightImpact')
    this.emit({ postStatus: 'loading' })
    try {
      const turns = quarterTurns % 4
      const photo = turns ? await this.dependencies.preparePhoto(taken, { quarterTurns: -turns }) : taken
      await this.dependencies.pendingPhotos.save(purpose.key, photo, purpose.page)
      const saved = await purpose.save(photo, (sentPercent) => this.emit({ sentPercent }))
      await this.dependencies.pendingPhotos.delete(purpose.key)
      this.emit({ postStatus: 'success', posted: { saved, photo } })
      if (this.isClosed) return 'saved'
      void this.dependencies.postedPhotos.save(purpose.key, photo)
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

  /** The server has told how it stands with it. */
  updateSaved(change: (saved: Saved) => Saved): void {
    const { posted } = this.state
    if (posted) this.emit({ posted: { ...posted, saved: change(posted.saved) } })
  }

  /** For a new photo in its place. When it throws, the old one stays. */
  async deletePostedPhoto(): Promise<void> {
    const { posted } = this.state
    if (!posted) return
    await this.purpose.remove?.(posted.saved)
    await this.retakeRequested()
  }

  protected photoStarted(): void {
    this.emit(noPhoto)
  }

  protected cameraFailed(): void {}
}

/** From aiming until the photo is out; that hums. */
function isTakingPhoto({ camera, still, posted }: PhotoCameraState & CraftPhotoState<unknown>): boolean {
  return !posted && (camera ?? still) !== null
}
