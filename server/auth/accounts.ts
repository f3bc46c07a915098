import { randomInt, randomUUID } from 'node:crypto'
import type { Database } from '../store/database'
import type { Topic } from '../topics/topic'
import { sha256, randomSecret } from './secrets'
import { AuthError } from './errors'
import type { Identity } from './identity'
import { Tokens } from './tokens'

export interface Session {
  readonly uid: string
  readonly token: string
  readonly refresh_token: string
  /** Lifetime of `token` in seconds. */
  readonly expires_in: number
  /** The provider with which the user has signed in; undefined for anonymous users. */
  readonly provider?: string
}

/**
 * Manages accounts, their users and their sessions. Each phone has its own account; signing in gives the
 * accounts of several phones the same user.
 */
export class Accounts {
  readonly tokens: Tokens

  constructor(
    private readonly db: Database,
    folder: string,
    private readonly now: () => Date,
  ) {
    this.tokens = new Tokens(folder)
  }

  /**
   * Signs in with an identity that a provider has confirmed. A new identity is linked to the current user of
   * `account`. If that user already has another identity, a new user is created instead.
   */
  signIn({ provider, subject }: Identity, account: string): Session {
    return this.db.transaction(() => {
      const linked = this.db.get<{ user_id: string }>(
        'select user_id from identities where provider = ? and subject = ?',
        provider,
        subject,
      )
      if (linked) return this.#createLinkedAccount(account, linked.user_id)
      const currentUser = this.getOrCreateUser(account)
      const user = hasIdentity(this.db, currentUser) ? createUser(this.db, this.now()) : currentUser
      this.db.run(
        'insert into identities (provider, subject, user_id) values (?, ?, ?)',
        provider,
        subject,
        user,
      )
      return this.#createLinkedAccount(account, user)
    })
  }

  /**
   * Returns the session of the account with this refresh token, or creates an account for an unknown token.
   * The token never changes: anonymous users would lose everything if the response with a new one got lost.
   */
  resumeSession(refreshToken: string): Session {
    const account = this.findAccount(refreshToken)
    // The new account gets the refresh token that the phone already has. If the operator has started the
    // server with the wrong data folder by mistake, the phone finds its old account again once the right
    // folder is back.
    if (!account) return this.#createAccount(null, refreshToken)
    const identity = this.db.get<{ provider: string }>(
      'select provider from identities join accounts using (user_id) where accounts.id = ?',
      account,
    )
    return { ...this.#session(account, refreshToken), provider: identity?.provider }
  }

  findAccount(refreshToken: string): string | undefined {
    return this.db.get<{ id: string }>('select id from accounts where refresh_hash = ?', sha256(refreshToken))
      ?.id
  }

  /** Returns the account from the "Authorization" header. Throws if its token is invalid. */
  authenticate(authorization: string | null): string {
    const token = /^Bearer (\S+)$/i.exec(authorization ?? '')?.[1]
    return this.verifyToken(token ?? '')
  }

  verifyToken(token: string): string {
    const verification = this.tokens.verify(token, this.now())
    if (verification === 'expired') throw new AuthError('FIREBASE_TOKEN_EXPIRED')
    if (
      verification === 'invalid' ||
      !this.db.get('select 1 from accounts where id = ?', verification.account)
    )
      throw new AuthError('UNRECOGNIZED_USER_IDENTIFIER')
    return verification.account
  }

  /** Returns the user of the account. Creates one at the first call, or if the user was deleted. */
  getOrCreateUser(account: string): string {
    const existing = this.findUser(account)
    if (existing) return existing
    return this.db.transaction(() => {
      const user = createUser(this.db, this.now())
      this.db.run('update accounts set user_id = ? where id = ?', user, account)
      return user
    })
  }

  /** Returns undefined if the user was not created yet, or was deleted. */
  findUser(account: string): string | undefined {
    const row = this.db.get<{ user_id: string | null }>('select user_id from accounts where id = ?', account)
    return row?.user_id ?? undefined
  }

  /**
   * Deletes the account of a phone. Its user is deleted too, unless they can sign in again with a provider or
   * still have an account on another phone.
   */
  delete(account: string): void {
    this.db.transaction(() => {
      const user = this.findUser(account)
      this.db.run(
        `delete from accounts where id = ?1 or user_id is ?2
           and (moved_to = ?1 or id = (select moved_to from accounts where id = ?1))`,
        account,
        user ?? null,
      )
      if (!user || hasIdentity(this.db, user)) return
      if (!this.db.get('select 1 from accounts where user_id = ?', user))
        this.db.run('delete from users where id = ?', user)
    })
  }

  /**
   * Creates an account for the user who has signed in, and links the phone's previous account to it, so that
   * `delete` deletes both.
   */
  #createLinkedAccount(account: string, user: string): Session {
    const session = this.#createAccount(user)
    this.db.run('update accounts set moved_to = ? where id = ?', session.uid, account)
    return session
  }

  #createAccount(user: string | null, refreshToken = randomSecret()): Session {
    const account = randomUUID()
    this.db.run(
      'insert into accounts (id, user_id, refresh_hash, created_at) values (?, ?, ?, ?)',
      account,
      user,
      sha256(refreshToken),
      this.now().toISOString(),
    )
    return this.#session(account, refreshToken)
  }

  #session(account: string, refreshToken: string): Session {
    return {
      uid: account,
      token: this.tokens.sign(account, this.now()),
      refresh_token: refreshToken,
      expires_in: this.tokens.lifetimeSeconds,
    }
  }
}

/** Whether the user has signed in with a provider. */
export function hasIdentity(db: Database, user: string): boolean {
  return !!db.get('select 1 from identities where user_id = ?', user)
}

function createUser(db: Database, now: Date): string {
  for (;;) {
    const id = String(randomInt(1e9, 1e10))
    const insertedRows = db.run(
      'insert or ignore into users (id, username, created_at) values (?, ?, ?)',
      id,
      `builder${id.slice(-7)}`,
      now.toISOString(),
    )
    if (insertedRows) return id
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
    `create table identities (
      provider text not null,
      subject text not null,
      user_id text not null references users on delete cascade,
      primary key (provider, subject)
    ) strict, without rowid;
    create index identities_by_user on identities (user_id);
    create table sign_ins (
      state text primary key,
      provider text not null,
      challenge text not null,
      verifier text not null,
      in_window integer not null,
      started_at integer not null
    ) strict;
    create table sign_in_codes (
      hash text primary key,
      challenge text not null,
      provider text not null,
      subject text not null,
      email text not null,
      made_at integer not null
    ) strict;
    create table played_people (
      provider text not null,
      email text not null collate nocase,
      subject text not null unique,
      salt text not null,
      password_hash text not null,
      primary key (provider, email)
    ) strict;
    create table played_codes (
      hash text primary key,
      subject text not null,
      challenge text not null,
      redirect_uri text not null,
      made_at integer not null
    ) strict;`,
    {
      // Deletes the e-mail addresses and passwords of deleted accounts.
      day: '2027-01-01',
      sql: `delete from played_people where subject not in (select subject from identities);
        create trigger forget_played_people after delete on identities begin
          delete from played_people where subject = old.subject;
        end;`,
    },
  ],
}
