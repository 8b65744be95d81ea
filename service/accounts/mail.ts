import type { AccountUser } from '../../src/shared/backend/protocol/accounts.ts'
import { Refusal } from '../http/refusal.ts'
import type { Tickets } from './tickets.ts'

export interface Mail {
  recipient: string
  subject: string
  link: string
}

interface AccountMailDeps {
  tickets: Tickets
  address(): string
  /** Absent when the service cannot send mail. */
  deliver?(mail: Mail): void
}

export function createAccountMail({ tickets, address, deliver }: AccountMailDeps) {
  function requireDelivery() {
    if (!deliver) throw new Refusal(501, 'no_mail', 'This service cannot send mail.')
    return deliver
  }

  return {
    requireDelivery,

    sendConfirmation(user: AccountUser) {
      const link = `${address()}/auth/v1/verify?token=${tickets.issue('confirm address', { userId: user.id })}`
      requireDelivery()({ recipient: user.email, subject: 'Confirm your address', link })
    },

    sendPasswordReset(user: AccountUser) {
      const link = `${address()}/reset-password?token=${tickets.issue('reset password', { userId: user.id })}`
      requireDelivery()({ recipient: user.email, subject: 'Choose a new password', link })
    },
  }
}

export type AccountMail = ReturnType<typeof createAccountMail>
