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

/** Under the viewfinder, and under the camera for a finished build. */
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

/** In milliseconds. A sound that comes later than this no longer belongs to its tap. */
const maxDelayMs = 500
/** In seconds. A sound that breaks off at once clicks. */
const fadeSeconds = 0.05

type Stop = () => void

/** Answers the user's taps with short sounds and a touch that can be felt, and hums while a scan runs. */
export class SoundFeedbackService {
  #context: AudioContext | undefined
  #isMuted = false
  /** Each is fetched and decoded once, when it is first needed. */
  readonly #sounds = new Map<Sound, Promise<AudioBuffer | undefined>>()
  #stopEffect: Stop | undefined
  /** When the newest effect was asked for: one that had to be fetched first doesn't come after it. */
  #lastRequestedAt = 0
  readonly #loops = new Map<LoopKind, { readonly sound: Sound; stop?: Stop }>()

  /** What can be felt stays. */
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
    // Browsers complain when a page vibrates before it was touched.
    if (navigator.userActivation?.hasBeenActive) navigator.vibrate?.(vibrations[kind])
  }

  /** A sound that still plays gives way. */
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

  /** Fetches sounds ahead, or the first ones would come too late. */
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

  /** The app went to the background. What plays goes on from there once it is back. */
  pause(): void {
    void this.#context?.suspend()
  }

  resume(): void {
    void this.#context?.resume()
  }

  /** A muted loop is remembered, and heard as soon as it may be. */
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

  /** A sound that can't be had disturbs nobody; the next time it is asked for anew. */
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

/** Browsers keep pages silent until they were touched, and phones silence them again for a call. */
function createContext(): AudioContext {
  const context = new AudioContext()
  addEventListener('pointerup', () => void context.resume())
  return context
}

export const soundFeedback = new SoundFeedbackService()
