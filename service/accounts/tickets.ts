import { createHash, randomBytes } from 'node:crypto'
import type { Sql } from '../tables/database.ts'

export interface TicketBodies {
  /** An application waits for the user's consent. */
  consent: { redirect: string; challenge: string; state: string | null }
  /** The user was sent on to an outside provider. */
  provider: { provider: string; redirect: string; challenge: string }
  'oauth code': { userId: string; redirect: string; challenge: string }
  'provider code': { userId: string; challenge: string }
  'confirm address': { userId: string }
  'reset password': { userId: string }
  /** A sign-in on the web site that goes on in the application. */
  'hand-off': { userId: string; marketingConsent: 'granted' | 'denied' }
}

const MINUTE_MS = 60_000
const LIFETIME_MS: Record<keyof TicketBodies, number> = {
  consent: 10 * MINUTE_MS,
  provider: 10 * MINUTE_MS,
  'oauth code': 5 * MINUTE_MS,
  'provider code': 5 * MINUTE_MS,
  'confirm address': 24 * 60 * MINUTE_MS,
  'reset password': 60 * MINUTE_MS,
  'hand-off': 5 * MINUTE_MS,
}

export const sha256 = (text: string) => createHash('sha256').update(text).digest('base64url')

/** Secrets that are sent through a browser or a mail, each for one purpose. */
export function createTickets(sql: Sql) {
  return {
    issue<P extends keyof TicketBodies>(purpose: P, body: TicketBodies[P]): string {
      const ticket = randomBytes(32).toString('base64url')
      sql.run`DELETE FROM tickets WHERE expires_at < ${Date.now()}`
      sql.run`INSERT INTO tickets VALUES (${sha256(ticket)}, ${purpose}, ${JSON.stringify(body)},
        ${Date.now() + LIFETIME_MS[purpose]})`
      return ticket
    },

    /** For a link that may be opened more than once. */
    read<P extends keyof TicketBodies>(purpose: P, ticket: string): TicketBodies[P] | undefined {
      const row = sql.get`SELECT body FROM tickets
        WHERE hash = ${sha256(ticket)} AND purpose = ${purpose} AND expires_at > ${Date.now()}`
      return row && JSON.parse(String(row.body))
    },

    take<P extends keyof TicketBodies>(purpose: P, ticket: string): TicketBodies[P] | undefined {
      const row = sql.get`DELETE FROM tickets
        WHERE hash = ${sha256(ticket)} AND purpose = ${purpose} AND expires_at > ${Date.now()} RETURNING body`
      return row && JSON.parse(String(row.body))
    },
  }
}

export type Tickets = ReturnType<typeof createTickets>
