import { statfsSync } from 'node:fs'
import { GraphQLError } from 'graphql'
import { readConfig } from './config'
import type { Sender } from './queue'
import type { Settings } from './settings'

const minute = 60_000
const hour = 60 * minute

/** In an hour: accounts from one address, photos and posts from one account. `config/limits.json` changes them. */
const usual = { accounts: 3000, photos: 500, posts: 200, freeMegabytes: 1000 }
const none = { accounts: Infinity, photos: Infinity, posts: Infinity, freeMegabytes: 0 }

/** So many times as much as one account may all those do who are behind the same address: it may be a whole school. */
const school = 10
/** In an hour, for one user. What else happens stands among their activities. */
const mostRings = 20

/** No visitor may fill the disk. */
export class Limits {
  readonly #counts = new Map<string, number>()
  #hour = 0

  constructor(
    private readonly settings: Settings,
    private readonly now: () => Date,
  ) {}

  newAccount(address: string): void {
    this.#count('accounts', address, this.#most.accounts, hour)
  }

  newPost(sender: Sender): void {
    this.#countBoth('posts', sender, this.#most.posts, hour)
  }

  newPhoto(sender: Sender): void {
    this.#countBoth('photos', sender, this.#most.photos, hour)
    this.findSpace()
  }

  /** For what takes some. The last of the disk is for names and accounts, without which nobody could do anything. */
  findSpace(share = 1): void {
    const { bavail, bsize } = statfsSync(this.settings.dataFolder)
    if ((bavail * bsize) / 1e6 < share * this.#most.freeMegabytes)
      throw refusal('NO_SPACE', 'There is no space for more at the moment')
  }

  /** For what takes so little that it goes on when photos don't. A million of them would still fill the disk. */
  findLittleSpace(): void {
    this.findSpace(0.2)
  }

  /** To name a single piece takes as long as a whole photo. No hand draws boxes faster. */
  newBox({ account }: Sender): void {
    this.#count('boxes', account, 60, minute)
  }

  /** Nobody may try passwords without end. `person`: whose. */
  newSignIn(address: string, person = ''): void {
    this.#countBoth('sign-ins', { address, account: person }, 60, minute)
  }

  /** Of events and crashes. The sender is a user, or an address before anybody has signed in. */
  newReport(sender: string): void {
    this.#count('reports', sender, 120, minute)
  }

  /** Who likes and dislikes a photo by turns lets its author's phone ring once, and any number of strangers not all day. */
  mayRing(user: string, activity: string): boolean {
    if (this.#add('rings', user, hour, 0) === mostRings || this.#add('news', activity, hour) > 1) return false
    this.#add('rings', user, hour)
    return true
  }

  get #most(): typeof usual {
    return { ...(this.settings.testSwitches ? none : usual), ...readConfig(this.settings, 'limits') }
  }

  /** An account may do so much, and those behind its address together more. */
  #countBoth(what: string, { address, account }: Sender, most: number, time: number): void {
    // Somebody may make up names without end: beyond its limit none of an address is remembered.
    this.#count(what, address, school * most, time, 0)
    if (account) this.#count(what, `${address} ${account}`, most, time)
    this.#count(what, address, school * most, time)
  }

  #count(what: string, who: string, most: number, time: number, times = 1): void {
    if (this.#add(what, who, time, times) > most)
      throw refusal('TOO_MANY_REQUESTS', 'That is too often. Please try again later')
  }

  /** Gives how often it has happened in this hour or minute. */
  #add(what: string, who: string, time: number, times = 1): number {
    const now = this.now().getTime()
    if (this.#hour !== Math.floor(now / hour)) this.#counts.clear()
    this.#hour = Math.floor(now / hour)
    const key = `${what} ${Math.floor(now / time)} ${who}`
    const count = (this.#counts.get(key) ?? 0) + times
    this.#counts.set(key, count)
    return count
  }
}

function refusal(code: string, message: string): GraphQLError {
  return new GraphQLError(message, { extensions: { code } })
}
