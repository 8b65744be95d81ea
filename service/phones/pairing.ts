/*
 * Keeps the pairing records of one account: its computers in `desktops` and their phones in
 * `phones`, tied together by `desktop_id`. A computer registers and asks for a code, and a phone
 * signed in to the same account trades that code for a row that still waits for approval.
 * Approving and revoking then change two flags on that row. Nothing is held in memory between
 * calls, so the database alone decides what a code or an id is worth.
 */
import { randomInt, randomUUID } from 'node:crypto'
import type {
  ClaimCodeReply,
  DevicesReply,
  PairingCodeReply,
  PairingRequest,
} from '../../src/shared/backend/protocol/phone-pairing.ts'
import { sha256 } from '../accounts/tickets.ts'
import { Refusal } from '../http/refusal.ts'
import type { Sql } from '../tables/database.ts'

const CODE_DIGITS = 8
const CODE_LASTS_MS = 10 * 60_000

type Fields<Action extends PairingRequest['action']> = Omit<
  Extract<PairingRequest, { action: Action }>,
  'action'
>

/** The computers of one account and the phones that are paired with them. */
export function openPairing(sql: Sql, userId: string) {
  const ownsDesktop = (id: string) =>
    sql.get`SELECT 1 FROM desktops WHERE id = ${id} AND user_id = ${userId}` !== undefined

  function requireDesktop(id: string): void {
    if (!ownsDesktop(id)) throw new Refusal(404, 'unknown_computer', 'Your account has no such computer.')
  }

  // A phone row has no user of its own, so the join finds the account through its computer. An id
  // that does not exist and one of another account get the same 404.
  function requirePhone(id: string): void {
    const row = sql.get`SELECT 1 FROM phones JOIN desktops ON desktop_id = desktops.id
      WHERE phones.id = ${id} AND user_id = ${userId}`
    if (!row) throw new Refusal(404, 'unknown_phone', 'Your account has no such phone.')
  }

  return {
    ownsDesktop,

    /** Returns the same id for the same key. A computer whose key has changed keeps its id, too. */
    register({ desktopId, name, publicKey }: Fields<'desktop.register'>): string {
      // The key is looked up first and the id only if the key is new, both within this account. A
      // null `desktopId` matches no row, and an id of another account is not found either, so both
      // end in a fresh UUID.
      const known =
        sql.get`SELECT id FROM desktops WHERE user_id = ${userId} AND public_key = ${publicKey}` ??
        sql.get`SELECT id FROM desktops WHERE user_id = ${userId} AND id = ${desktopId}`
      const id = String(known?.id ?? randomUUID())
      sql.run`INSERT INTO desktops (id, user_id, name, public_key) VALUES (${id}, ${userId}, ${name}, ${publicKey})
        ON CONFLICT (id) DO UPDATE SET name = excluded.name, public_key = excluded.public_key`
      return id
    },

    devices(desktopId: string): DevicesReply['devices'] {
      requireDesktop(desktopId)
      return sql.all`SELECT * FROM phones WHERE desktop_id = ${desktopId} ORDER BY created_at`.map((row) => ({
        id: String(row.id),
        name: String(row.name),
        platform: String(row.platform),
        approved: row.approved === 1,
        revoked: row.revoked === 1,
        createdAt: String(row.created_at),
        lastSeenAt: String(row.last_seen_at),
        publicKey: String(row.public_key),
      }))
    },

    createCode(desktopId: string): PairingCodeReply {
      requireDesktop(desktopId)
      // The upper bound is exclusive, so the number runs from 0 to 99,999,999. Padding keeps the
      // leading zeros: 42 becomes '00000042'.
      const code = String(randomInt(10 ** CODE_DIGITS)).padStart(CODE_DIGITS, '0')
      const expiresAt = Date.now() + CODE_LASTS_MS
      // Only the hash is stored, so the code can be read nowhere but in this reply. Each computer
      // has one slot for it, and a new code ends the previous one at once.
      sql.run`UPDATE desktops SET code_hash = ${sha256(code)}, code_expires_at = ${expiresAt} WHERE id = ${desktopId}`
      return { code, lastsMs: CODE_LASTS_MS }
    },

    /** Lists the phone for the computer that showed the code. Its user then decides whether it may come in. */
    claimCode({ code, name, platform, publicKey }: Fields<'code.claim'>): ClaimCodeReply {
      // One statement checks the code and clears it, so a second claim of the same code finds no
      // row.
      const desktop = sql.get`UPDATE desktops SET code_hash = NULL
        WHERE user_id = ${userId} AND code_hash = ${sha256(code)} AND code_expires_at > ${Date.now()}
        RETURNING id, name, public_key`
      if (!desktop) throw new Refusal(404, 'unknown_code', 'The code is wrong, used before or too old.')
      const desktopId = String(desktop.id)
      const now = new Date().toISOString()
      // A phone that pairs again with the same key keeps its id but loses its flags: an approved
      // one must be approved anew, and a revoked one may be approved again.
      const phone = sql.get`INSERT INTO phones (id, desktop_id, name, platform, public_key, created_at, last_seen_at)
        VALUES (${randomUUID()}, ${desktopId}, ${name}, ${platform}, ${publicKey}, ${now}, ${now})
        ON CONFLICT (desktop_id, public_key) DO UPDATE SET name = excluded.name, platform = excluded.platform,
          approved = 0, revoked = 0, created_at = excluded.created_at, last_seen_at = excluded.last_seen_at
        RETURNING id`
      return {
        deviceId: String(phone!.id),
        desktopId,
        desktopName: String(desktop.name),
        publicKey: String(desktop.public_key),
      }
    },

    approve(deviceId: string): void {
      requirePhone(deviceId)
      // A revoked phone stays revoked: the update then matches no row, and the caller gets no
      // error. Only a new claim clears the flag.
      sql.run`UPDATE phones SET approved = 1 WHERE id = ${deviceId} AND revoked = 0`
    },
    revoke(deviceId: string): void {
      requirePhone(deviceId)
      sql.run`UPDATE phones SET approved = 0, revoked = 1 WHERE id = ${deviceId}`
    },
    // Both ids must belong together. Otherwise no row changes, and no refusal is thrown.
    noteSeen(desktopId: string, deviceId: string): void {
      sql.run`UPDATE phones SET last_seen_at = ${new Date().toISOString()}
        WHERE id = ${deviceId} AND desktop_id = ${desktopId}`
    },
  }
}
