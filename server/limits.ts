import { statfsSync } from 'node:fs'
import { GraphQLError } from 'graphql'
import { readConfig } from './config'
import type { Sender } from './queue'
import type { Settings } from './settings'

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour

/** The operator can change these limits in `config/limits.json`. */
const defaultLimits = {
  /** New accounts per address and hour. */
  accounts: 3000,
  /** Photos per account and hour. */
  photos: 500,
  /** Posts per account and hour. */
  posts: 200,
  /** Megabytes of photos per address and day. */
  photoMegabytes: 5000,
  /** Disk space that stays reserved for essential data, see `assertDiskSpace`. */
  freeMegabytes: 1000,
}
const unlimited: typeof defaultLimits = {
  accounts: Infinity,
  photos: Infinity,
  posts: Infinity,
  photoMegabytes: Infinity,
  freeMegabytes: 0,
}

/**
 * Factor by which a limit is higher for all accounts of an address together, because a whole school may share
 * one address.
 */
const addressFactor = 10
/** How often an account may block or report others. */
const maxComplaintsPerDay = 500
/**
 * Maximum number of push messages to one user. Further activities only appear in the app's list of
 * notifications.
 */
const maxNotificationsPerHour = 20
const maxBoxesPerMinute = 60
const maxSignInsPerMinute = 60
/**
 * How many passwords a network address may try for an e-mail address. With `maxSignInsPerMinute` alone, it
 * could try all common passwords within a day.
 */
const maxPasswordsPerHour = 100
const maxLogEntriesPerMinute = 120

interface TimeWindow {
  /** Number of the window, counted since 1970. */
  readonly index: number
  readonly counts: Map<string, number>
}

/** Rate limits, and protection against a full disk. */
export class Limits {
  /** The current minute, hour and day, by their length in milliseconds. */
  readonly #windows = new Map<number, TimeWindow>()

  constructor(
    private readonly settings: Settings,
    private readonly now: () => Date,
  ) {}

  limitAccounts(address: string): void {
    this.#count('accounts', address, this.#limits.accounts, hour)
  }

  limitPosts(sender: Sender): void {
    this.#countBoth('posts', sender, this.#limits.posts, hour)
  }

  limitPhotos(sender: Sender): void {
    this.#countBoth('photos', sender, this.#limits.photos, hour)
    this.#count('megabytes', sender.address, this.#limits.photoMegabytes, day, 0)
    this.assertDiskSpace()
  }

  /** Call this after saving a photo: only then its size on the disk is known. */
  countPhotoSize({ address }: Sender, bytes: number): void {
    this.#add('megabytes', address, day, bytes / 1e6)
  }

  /**
   * Throws if the disk is nearly full. The remaining space is reserved for essential data, such as accounts.
   * `share`: the part of the reserved space that must be free.
   */
  assertDiskSpace(share = 1): void {
    const { bavail, bsize } = statfsSync(this.settings.dataFolder)
    if ((bavail * bsize) / 1e6 < share * this.#limits.freeMegabytes)
      throw limitError('NO_SPACE', 'There is no space for more at the moment')
  }

  /**
   * Limits how often a user blocks or reports others. Blocking and reporting protect people, so they work on
   * a full disk too.
   */
  limitComplaints(sender: Sender): void {
    this.#countBoth('complaints', sender, maxComplaintsPerDay, day)
  }

  /**
   * Like `assertDiskSpace`, but allows using most of the reserved space. Called before saving tiny rows,
   * because a client may send millions of them.
   */
  assertMinimalDiskSpace(): void {
    this.assertDiskSpace(0.2)
  }

  /**
   * Limits how often a user draws a box around a brick in the photo. Recognising this single brick takes as
   * long as a whole photo.
   */
  limitBoxes({ account }: Sender): void {
    this.#count('boxes', account, maxBoxesPerMinute, minute)
  }

  /** Prevents guessing of passwords. `email`: the address that the user has entered. */
  limitSignIns(address: string, email = ''): void {
    this.#countBoth('sign-ins', { address, account: email }, maxSignInsPerMinute, minute)
    if (email) this.#count('passwords', `${address} ${email}`, maxPasswordsPerHour, hour)
  }

  /**
   * Limits events, crash reports and survey answers. `sender`: a user, or a network address if nobody is
   * signed in.
   */
  limitLogEntries(sender: string): void {
    this.#count('log entries', sender, maxLogEntriesPerMinute, minute)
  }

  /**
   * Whether to send `user` a push message. If another user repeats an activity, such as liking a photo again
   * and again, `user` is notified only once an hour.
   */
  mayNotify(user: string, activity: string): boolean {
    if (
      this.#add('notifications', user, hour, 0) === maxNotificationsPerHour ||
      this.#add('activities', activity, hour) > 1
    )
      return false
    this.#add('notifications', user, hour)
    return true
  }

  get #limits(): typeof defaultLimits {
    return {
      ...(this.settings.testSwitches ? unlimited : defaultLimits),
      ...readConfig(this.settings, 'limits'),
    }
  }

  /** Applies the limit to the account, and a higher one to all accounts of the address. */
  #countBoth(action: string, { address, account }: Sender, max: number, windowMs: number): void {
    // Checks the address first, without counting. Otherwise a client could fill the memory with invented
    // account names.
    this.#count(action, address, addressFactor * max, windowMs, 0)
    if (account) this.#count(action, `${address} ${account}`, max, windowMs)
    this.#count(action, address, addressFactor * max, windowMs)
  }

  #count(action: string, client: string, max: number, windowMs: number, amount = 1): void {
    if (this.#add(action, client, windowMs, amount) > max)
      throw limitError('TOO_MANY_REQUESTS', 'That is too often. Please try again later')
  }

  /**
   * Adds to the counter of the current time window and returns the new total. `windowMs`: length of the
   * window.
   */
  #add(action: string, client: string, windowMs: number, amount = 1): number {
    const index = Math.floor(this.now().getTime() / windowMs)
    let window = this.#windows.get(windowMs)
    if (window?.index !== index) this.#windows.set(windowMs, (window = { index, counts: new Map() }))
    const key = `${action} ${client}`
    const total = (window.counts.get(key) ?? 0) + amount
    window.counts.set(key, total)
    return total
  }
}

function limitError(code: string, message: string): GraphQLError {
  return new GraphQLError(message, { extensions: { code } })
}
