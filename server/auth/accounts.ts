import { createHash, randomBytes, randomInt, randomUUID } from 'node:crypto'
import type { Database } from '../store/database'
import type { Topic } from '../topics/topic'
import { AuthError } from './errors'
import { Tokens } from './tokens'

export interface Session {
  readonly uid: string
  readonly token: string
  readonly refresh_token: string
  /** In seconds. */
  readonly expires_in: number
}

/** Who may sign in, and as which user. An account outlives its user: the next request makes a new one. */
export class Accounts {
  readonly tokens: Tokens

  constructor(
    private readonly db: Database,
    folder: string,
    private readonly now: () => Date,
  ) {
    this.tokens = new Tokens(folder)
  }

  signInAnonymously(): Session {
    const account = randomUUID()
    const refreshToken = randomBytes(32).toString('base64url')
    this.db.run(
      'insert into accounts (id, refresh_hash, created_at) values (?, ?, ?)',
      account,
      hash(refreshToken),
      this.now().toISOString(),
    )
    return this.#session(account, refreshToken)
  }

  /** The refresh token stays the same: an answer lost on the way must not cost an anonymous user everything. */
  refresh(refreshToken: string): Session {
    const account = this.db.get<{ id: string }>(
      'select id from accounts where refresh_hash = ?',
      hash(refreshToken),
    )
    if (!account) throw new AuthError('UNRECOGNIZED_USER_IDENTIFIER')
    return this.#session(account.id, refreshToken)
  }

  /** The account that a request's "Authorization" header names; throws when it names none. */
  check(authorization: string | null): string {
    const token = /^Bearer (\S+)$/i.exec(authorization ?? '')?.[1]
    return this.checkToken(token ?? '')
  }

  checkToken(token: string): string {
    const found = this.tokens.check(token, this.now())
    if (found === 'expired') throw new AuthError('FIREBASE_TOKEN_EXPIRED')
    if (found === 'invalid' || !this.db.get('select 1 from accounts where id = ?', found.account))
      throw new AuthError('UNRECOGNIZED_USER_IDENTIFIER')
    return found.account
  }

  /** The account's user, made at the first call. */
  userOf(account: string): string {
    const row = this.db.get<{ user_id: string | null }>('select user_id from accounts where id = ?', account)
    if (row?.user_id) return row.user_id
    return this.db.transaction(() => {
      const user = createUser(this.db, this.now())
      this.db.run('update accounts set user_id = ? where id = ?', user, account)
      return user
    })
  }

  /** Deletes the account together with its user, unless another account signs in as the same one. */
  delete(account: string): void {
    this.db.transaction(() => {
      const user = this.db.get<{ user_id: string | null }>(
        'select user_id from accounts where id = ?',
        account,
      )
      this.db.run('delete from accounts where id = ?', account)
      if (user?.user_id && !this.db.get('select 1 from accounts where user_id = ?', user.user_id))
        this.db.run('delete from users where id = ?', user.user_id)
    })
  }

  #session(account: string, refreshToken: string): Session {
    return {
      uid: account,
      token: this.tokens.sign(account, this.now()),
      refresh_token: refreshToken,
      expires_in: this.tokens.lifetime,
    }
  }
}

function hash(refreshToken: string): string {
  return createHash('sha256').update(refreshToken).digest('base64url')
}

function createUser(db: Database, now: Date): string {
  for (;;) {
    const id = String(randomInt(1e9, 1e10))
    const added = db.run(
      'insert or ignore into users (id, username, created_at) values (?, ?, ?)',
      id,
      `builder${id.slice(-7)}`,
      now.toISOString(),
    )
    if (added) return id
  }
}

export const accountsTopic: Topic = {
  name: 'accounts',
  migrations: [
    `create table users (
      id text primary key,
      username text not null unique collate nocase,
      created_at text not null
    ) strict;
    create table accounts (
      id text primary key,
      user_id text references users on delete set null,
      refresh_hash text not null unique,
      created_at text not null
    ) strict;
    create index accounts_by_user on accounts (user_id);`,
  ],
}
