import type { AccountUser } from '../../src/shared/backend/protocol.ts'
import type { Mail } from './control-protocol.ts'
import type { Sql } from './database.ts'
import type { Tickets } from './tickets.ts'

interface MailboxDeps {
  sql: Sql
  tickets: Tickets
  address(): string
  log(line: string): void
}

/** The mail that would go out. It is read on the page of mail; the log names it without its secret link. */
export function createMailbox({ sql, tickets, address, log }: MailboxDeps) {
  function send(recipient: string, subject: string, link: string) {
    sql.run`INSERT INTO mail (at, recipient, subject, link)
      VALUES (${new Date().toISOString()}, ${recipient}, ${subject}, ${link})`
    log(`mail to ${recipient}: "${subject}", to be read at ${address()}/mail`)
  }

  return {
    sendConfirmation(user: AccountUser) {
      const ticket = tickets.issue('confirm address', { userId: user.id })
      send(user.email, 'Confirm your address', `${address()}/auth/v1/verify?token=${ticket}`)
    },

    sendPasswordReset(user: AccountUser) {
      const ticket = tickets.issue('reset password', { userId: user.id })
      send(user.email, 'Choose a new password', `${address()}/reset-password?token=${ticket}`)
    },

    /** Newest first. */
    list: () =>
      sql.all`SELECT at, recipient, subject, link FROM mail ORDER BY id DESC LIMIT 100` as unknown as Mail[],
  }
}

export type Mailbox = ReturnType<typeof createMailbox>
