import type { AccountUser } from '../../src/shared/backend/protocol/accounts.ts'
import { Refusal } from '../http/refusal.ts'
import type { ServiceSettings } from '../settings.ts'
import type { Tickets } from './tickets.ts'

export interface Mail {
  recipient: string
  subject: string
  link: string
}

interface AccountMailDeps extends Pick<ServiceSettings, 'openPage'> {
  tickets: Tickets
  address(): string
  /** Absent when the service cannot send mail. */
  deliver?(mail: Mail): void
}

export function createAccountMail({ tickets, address, deliver, openPage }: AccountMailDeps) {
  function requireDelivery() {
    if (!deliver) throw new Refusal(501, 'no_mail', 'This service cannot send mail.')
    return deliver
  }

  return {
    sendConfirmation(user: AccountUser) {
      const link = `${address()}/auth/v1/verify?token=${tickets.issue('confirm address', { userId: user.id })}`
      requireDelivery()({ recipient: user.email, subject: 'Confirm your address', link })
    },

    /** Whether a password reset opens a page in the browser in place of sending a mail. Throws if the service can do neither. */
    resetsInBrowser(): boolean {
      if (!openPage) requireDelivery()
      return !deliver
    },

    sendPasswordReset(user: AccountUser) {
      const link = `${address()}/reset-password?token=${tickets.issue('reset password', { userId: user.id })}`
      if (openPage && !deliver) openPage(link)
      else requireDelivery()({ recipient: user.email, subject: 'Choose a new password', link })
    },
  }
}

export type AccountMail = ReturnType<typeof createAccountMail>
