/*
 * Keeps user accounts, their sessions and their tokens in SQL tables, and hands out users in the
 * form that the protocol expects. A sign-in first yields a user, by password or through a
 * provider; startSession then stores a session and issues an access token and a refresh token for
 * it. The access token is signed, but it counts only while its session row exists, so deleting
 * that row ends access at once. The signing key is shared state, held both in a variable and in a
 * table, and the two must change together.
 */
import { randomBytes, randomUUID, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { AccountUser, TokenReply } from '../../src/shared/backend/protocol/accounts.ts'
import { Refusal } from '../http/refusal.ts'
import type { ServiceSettings } from '../settings.ts'
import type { Sql } from '../tables/database.ts'
import { readAccessToken, signAccessToken } from './access-token.ts'
import { sha256 } from './tickets.ts'

/**
 * What a valid access token leads to: the id of a stored session, and its user as the table has
 * them now.
 */
export interface Session {
  id: string
  user: AccountUser
}

const PASSWORD_MIN = 8
/**
 * Entries must be in lower case, because the password is lowered before it is compared with them.
 */
const EASY_PASSWORDS = ['password', 'password1', '12345678', '123456789', 'qwertyuiop']

/**
 * The type arguments pick the form of scrypt that takes password, salt and key length. Stored
 * hashes do not record any cost settings, so hashing and checking must both go through this
 * function.
 */
const derive = promisify<string, Buffer, number, Buffer>(scrypt)

/**
 * Gives salt and hash as Base64 joined by a dot, which Base64 itself does not contain, so
 * passwordMatches can split the text again. 16 and 32 bytes become 24 + 1 + 44 = 69 characters.
 */
async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('base64')}.${(await derive(password, salt, 32)).toString('base64')}`
}

async function passwordMatches(password: string, stored: string): Promise<boolean> {
  const [salt = '', hash = ''] = stored.split('.')
  // timingSafeEqual throws when the lengths differ, so the 32 here must equal the length used in
  // hashPassword.
  return timingSafeEqual(await derive(password, Buffer.from(salt, 'base64'), 32), Buffer.from(hash, 'base64'))
}

export function refuseWeakPassword(password: string) {
  if (password.length < PASSWORD_MIN)
    throw new Refusal(422, 'weak_password', `Password should be at least ${PASSWORD_MIN} characters.`)
  // "PASSWORD1" has nine characters and passes the length check, but is refused here once lowered.
  if (EASY_PASSWORDS.includes(password.toLowerCase()))
    throw new Refusal(422, 'weak_password', 'Password is known to be weak and easy to guess.')
}

type Row = Record<string, unknown>

/**
 * Leaves out the password column. An unconfirmed user has no email_confirmed_at key at all, which
 * is how callers tell the two states apart. The name "Ada Lovelace" gives the given_name "Ada";
 * without a name, user_metadata is empty.
 */
function toUser(row: Row): AccountUser {
  const name = row.full_name as string | null
  return {
    id: String(row.id),
    aud: 'authenticated',
    email: String(row.email),
    created_at: String(row.created_at),
    ...(row.confirmed_at ? { email_confirmed_at: String(row.confirmed_at) } : {}),
    app_metadata: { provider: String(row.provider) },
    user_metadata: name ? { full_name: name, name, given_name: name.split(' ')[0] } : {},
  }
}

export function createAccounts(sql: Sql, settings: ServiceSettings) {
  // The row is written under the fixed number 1, so a new key replaces the old one and the table
  // holds a single current key.
  function newSigningKey(): string {
    const key = randomBytes(32).toString('hex')
    sql.run`INSERT INTO signing_key VALUES (1, ${key}) ON CONFLICT DO UPDATE SET value = excluded.value`
    return key
  }
  // Reading the stored key first lets access tokens outlive a restart; a key is made only when the
  // table has none. The variable is read at each signing and each check, so expireAccessTokens
  // takes effect at once.
  let signingKey = (sql.get`SELECT value FROM signing_key`?.value as string | undefined) ?? newSigningKey()

  const byEmail = (email: string) => sql.get`SELECT * FROM users WHERE email = ${email}` as Row | undefined

  // Needs a session row that already exists. It adds a refresh token without removing earlier
  // ones; that is left to refresh.
  function issueTokens(sessionId: string, user: AccountUser): TokenReply {
    const refreshToken = randomBytes(32).toString('base64url')
    // Only the hash is stored. The token itself exists nowhere but in the reply, so it cannot be
    // read back later.
    sql.run`INSERT INTO refresh_tokens (hash, session_id) VALUES (${sha256(refreshToken)}, ${sessionId})`
    const iat = Math.floor(Date.now() / 1000)
    // Both times are in whole seconds: issued at 1000 with a lifetime of 3600, the token expires
    // at 4600.
    const exp = iat + settings.accessTokenSeconds
    const claims = {
      jti: randomUUID(),
      sub: user.id,
      session_id: sessionId,
      email: user.email,
      role: 'authenticated',
      iat,
      exp,
    } as const
    return {
      access_token: signAccessToken(claims, signingKey),
      token_type: 'bearer',
      expires_in: settings.accessTokenSeconds,
      expires_at: exp,
      refresh_token: refreshToken,
      user,
    }
  }

  return {
    /** Until the address is confirmed, signing up again replaces the password. */
    async signUp(email: string, password: string): Promise<AccountUser> {
      refuseWeakPassword(password)
      const hash = await hashPassword(password)
      const now = new Date().toISOString()
      // On a conflict the WHERE lets the update through only for an unconfirmed row; for a
      // confirmed one nothing changes and the count is 0. The existing row keeps its id, so the
      // user is read back by address and not built from the values given here.
      const { changes } = sql.run`INSERT INTO users (id, email, password, provider, created_at, confirmed_at)
        VALUES (${randomUUID()}, ${email}, ${hash}, 'email', ${now}, ${settings.confirmMail ? null : now})
        ON CONFLICT (email) DO UPDATE SET password = excluded.password WHERE confirmed_at IS NULL`
      if (changes === 0) throw new Refusal(422, 'user_already_exists', 'User already registered')
      return toUser(byEmail(email)!)
    },

    /** Creates a confirmed account, or sets its password. Its sessions stay valid. */
    async provision(email: string, password: string): Promise<void> {
      const now = new Date().toISOString()
      const hash = await hashPassword(password)
      // COALESCE keeps the first confirmation time of an account that was confirmed before.
      sql.run`INSERT INTO users (id, email, password, provider, created_at, confirmed_at)
        VALUES (${randomUUID()}, ${email}, ${hash}, 'email', ${now}, ${now})
        ON CONFLICT (email) DO UPDATE SET password = excluded.password, confirmed_at = COALESCE(confirmed_at, ${now})`
    },

    async checkPassword(email: string, password: string): Promise<AccountUser> {
      const row = byEmail(email)
      // An unknown address, an account without a password (as a provider sign-in creates) and a
      // wrong password all get the same refusal. That the address is unconfirmed is told only
      // after the password has matched.
      if (!row?.password || !(await passwordMatches(password, String(row.password))))
        throw new Refusal(400, 'invalid_credentials', 'Invalid login credentials')
      if (!row.confirmed_at) throw new Refusal(400, 'email_not_confirmed', 'Email not confirmed')
      return toUser(row)
    },

    /** The provider has verified the address. A password set by someone who never confirmed it is removed. */
    signInFromProvider(provider: string, email: string, fullName: string): AccountUser {
      const now = new Date().toISOString()
      // The expressions in SET see the row as it was before the update, so the CASE still finds
      // the old confirmed_at although the same statement fills it. An empty name is stored as
      // NULL, which lets COALESCE keep the earlier name.
      sql.run`INSERT INTO users (id, email, provider, full_name, created_at, confirmed_at)
        VALUES (${randomUUID()}, ${email}, ${provider}, ${fullName || null}, ${now}, ${now})
        ON CONFLICT (email) DO UPDATE SET
          password = CASE WHEN confirmed_at IS NULL THEN NULL ELSE password END,
          full_name = COALESCE(excluded.full_name, full_name),
          confirmed_at = COALESCE(confirmed_at, excluded.confirmed_at)`
      return toUser(byEmail(email)!)
    },

    find(email: string): AccountUser | undefined {
      const row = byEmail(email)
      return row && toUser(row)
    },

    confirm(userId: string) {
      // Opening a confirmation link twice keeps the first time.
      sql.run`UPDATE users SET confirmed_at = COALESCE(confirmed_at, ${new Date().toISOString()}) WHERE id = ${userId}`
    },

    /** Also ends every session, which locks out anyone who knew the old password. */
    async changePassword(userId: string, password: string) {
      // The slow hashing comes first, so that the two statements after it run with no await
      // between them.
      const hash = await hashPassword(password)
      sql.run`UPDATE users SET password = ${hash} WHERE id = ${userId}`
      sql.run`DELETE FROM sessions WHERE user_id = ${userId}`
    },

    // Checks no credentials: the caller must have established who the user is, and the user's row
    // must exist.
    startSession(userId: string): TokenReply {
      const id = randomUUID()
      sql.run`INSERT INTO sessions VALUES (${id}, ${userId})`
      return issueTokens(id, toUser(sql.get`SELECT * FROM users WHERE id = ${userId}`!))
    },

    /**
     * A token may be used again until the one issued for it is used. Otherwise a lost reply would sign the user
     * out. All other tokens of the session end.
     */
    refresh(refreshToken: string): TokenReply {
      const hash = sha256(refreshToken)
      const used = sql.get`SELECT session_id FROM refresh_tokens WHERE hash = ${hash}`
      if (!used)
        throw new Refusal(400, 'refresh_token_not_found', 'Invalid refresh token: unknown or used before')
      const sessionId = String(used.session_id)
      // This must run before issueTokens, or it would delete the new token too. Say A was
      // exchanged for B and the reply was lost: using A again deletes B and issues C. Had B been
      // used instead, A would be deleted here.
      sql.run`DELETE FROM refresh_tokens WHERE session_id = ${sessionId} AND hash <> ${hash}`
      const user = sql.get`SELECT users.* FROM users JOIN sessions ON user_id = users.id WHERE sessions.id = ${sessionId}`
      return issueTokens(sessionId, toUser(user!))
    },

    sessionOf(accessToken: string): Session | undefined {
      const claims = readAccessToken(accessToken, signingKey)
      if (!claims) return undefined
      // The join finds nothing once the session is deleted, even if the token has not expired yet.
      const row = sql.get`SELECT users.* FROM users JOIN sessions ON user_id = users.id
        WHERE sessions.id = ${claims.session_id}`
      return row && { id: claims.session_id, user: toUser(row) }
    },

    endSession(sessionId: string) {
      sql.run`DELETE FROM sessions WHERE id = ${sessionId}`
    },

    /** Refresh tokens stay valid, as if the access tokens had expired. */
    expireAccessTokens() {
      signingKey = newSigningKey()
    },
  }
}

export type Accounts = ReturnType<typeof createAccounts>
