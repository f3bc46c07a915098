export type SoundEffect =
  | 'scanning-started'
  | 'scanning-finished'
  | 'scanning-result-good'
  | 'scanning-result-bad'
  | 'rotate-photo'
  | 'post'
  | 'posted'
  | 'puzzle-answer-revealed'
  | 'follow'
  | 'like'
  | 'bookmark'

/** Background sounds of the viewfinder, and of the camera for photos of finished builds. */
type AmbienceLoop = 'viewfinder-layer-1' | 'camera-layer-1'

type LoopKind = 'ambience' | 'processing'
type Sound = SoundEffect | AmbienceLoop | 'scanning-process'

export type HapticKind = 'vibrate' | 'lightImpact' | 'mediumImpact' | 'heavyImpact' | 'selectionClick'

const vibrations: Record<HapticKind, number> = {
  vibrate: 400,
  heavyImpact: 25,
  mediumImpact: 18,
  lightImpact: 12,
  selectionClick: 8,
}

/** Maximum delay of a sound effect. Later ones are skipped, as they no longer seem to belong to the tap. */
const maxDelayMs = 500
/** Time constant of the fade-out. Without it, stopping a sound would cause an audible click. */
const fadeSeconds = 0.05

type Stop = () => void

/** Plays sound effects, background loops and vibrations. */
export class SoundFeedbackService {
  #context: AudioContext | undefined
  #isMuted = false
  /** Sounds are fetched and decoded only once, when they are first needed. */
  readonly #sounds = new Map<Sound, Promise<AudioBuffer | undefined>>()
  #stopEffect: Stop | undefined
  /** Time of the latest call of `playSoundEffect`. Earlier effects that are still loading are skipped. */
  #lastRequestedAt = 0
  readonly #loops = new Map<LoopKind, { readonly sound: Sound; stop?: Stop }>()

  /** Doesn't affect vibrations. */
  get isMuted(): boolean {
    return this.#isMuted
  }

  set isMuted(isMuted: boolean) {
    if (isMuted === this.#isMuted) return
    this.#isMuted = isMuted
    if (isMuted) this.#stopEffect?.()
    for (const [kind, { sound, stop }] of this.#loops) {
      stop?.()
      this.#startLoop(kind, sound)
    }
  }

  playHapticFeedback(kind: HapticKind): void {
    // Browsers block vibrations before the first touch, and log a warning.
    if (navigator.userActivation?.hasBeenActive) navigator.vibrate?.(vibrations[kind])
  }

  /** Stops the previous effect if it is still playing. */
  playSoundEffect(sound: SoundEffect, haptic?: HapticKind): void {
    if (haptic) this.playHapticFeedback(haptic)
    if (this.#isMuted) return
    const requestedAt = (this.#lastRequestedAt = performance.now())
    void this.#load(sound).then((buffer) => {
      if (
        !buffer ||
        this.#isMuted ||
        requestedAt < this.#lastRequestedAt ||
        performance.now() - requestedAt > maxDelayMs
      )
        return
      this.#stopEffect?.()
      this.#stopEffect = this.#play(buffer, false)
    })
  }

  /**
   * Loads sounds in advance. Otherwise, each sound would come too late when it is played for the first time.
   */
  preload(...sounds: readonly Sound[]): void {
    if (!this.#isMuted) for (const sound of sounds) void this.#load(sound)
  }

  startAmbienceLoop(sound: AmbienceLoop): void {
    if (this.#loops.get('ambience')?.sound === sound) return
    this.stopAmbienceLoop()
    this.#startLoop('ambience', sound)
  }

  startProcessingLoop(): void {
    if (!this.#loops.has('processing')) this.#startLoop('processing', 'scanning-process')
  }

  stopAmbienceLoop(): void {
    this.#stopLoop('ambience')
  }

  stopProcessingLoop(): void {
    this.#stopLoop('processing')
  }

  /**
   * Call this when the app goes to the background. After `resume`, the sounds continue where they stopped.
   */
  pause(): void {
    void this.#context?.suspend()
  }

  resume(): void {
    void this.#context?.resume()
  }

  /** While sounds are muted, the loop is only registered. It starts when they are turned on again. */
  #startLoop(kind: LoopKind, sound: Sound): void {
    const newLoop: { readonly sound: Sound; stop?: Stop } = { sound }
    this.#loops.set(kind, newLoop)
    if (this.#isMuted) return
    void this.#load(sound).then((buffer) => {
      if (buffer && this.#loops.get(kind) === newLoop) newLoop.stop = this.#play(buffer, true)
    })
  }

  #stopLoop(kind: LoopKind): void {
    this.#loops.get(kind)?.stop?.()
    this.#loops.delete(kind)
  }

  #play(buffer: AudioBuffer, isLoop: boolean): Stop {
    const context = this.#openContext()
    const source = new AudioBufferSourceNode(context, { buffer, loop: isLoop })
    const volume = new GainNode(context)
    source.connect(volume).connect(context.destination)
    source.start()
    return () => {
      volume.gain.setTargetAtTime(0, context.currentTime, fadeSeconds)
      source.stop(context.currentTime + fadeSeconds * 5)
    }
  }

  /** Returns undefined if the sound can't be loaded. The next call tries again. */
  #load(sound: Sound): Promise<AudioBuffer | undefined> {
    const cached = this.#sounds.get(sound)
    if (cached) return cached
    const loading = fetch(new URL(`./sounds/${sound}.flac`, import.meta.url))
      .then((response) => response.arrayBuffer())
      .then((content) => this.#openContext().decodeAudioData(content))
      .catch(() => {
        this.#sounds.delete(sound)
        return undefined
      })
    this.#sounds.set(sound, loading)
    return loading
  }

  #openContext(): AudioContext {
    this.#context ??= createContext()
    return this.#context
  }
}

/**
 * Browsers allow sounds only after the first touch, and phones suspend them during a call. Every touch
 * resumes them.
 */
function createContext(): AudioContext {
  const context = new AudioContext()
  addEventListener('pointerup', () => void context.resume())
  return context
}

export const soundFeedback = new SoundFeedbackService()
