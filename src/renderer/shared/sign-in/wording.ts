import type { MailResult } from '../../../shared/ipc/account.ts'

// Only a release that has a support address names one.
const build: Record<string, string | undefined> = (import.meta as { env?: Record<string, string> }).env ?? {}
const supportEmail = build.RENDERER_VITE_SUPPORT_EMAIL

const SOMETHING_WRONG = `Something went wrong on our end. Try again${supportEmail ? `, and if it keeps happening, email ${supportEmail}` : ''}.`

/** Maps the main process's messages to the form's wording. */
const FRIENDLIER = new Map([
  ['Enter your email above first.', 'Type your email above first.'],
  ['Could not send the email. Please try again.', "Couldn't send the email. Check your Wi-Fi and try again."],
  [
    'Could not reach Jarn. Check your connection and try again.',
    "Can't connect to Jarn. Check your Wi-Fi, then try again.",
  ],
  [
    'Too many attempts. Wait a moment and try again.',
    'Too many tries in a row. Wait a minute, then try again.',
  ],
  [
    'Confirm your email first. Check your inbox for the link.',
    'Almost there. Click the link we emailed you first.',
  ],
  [
    'You already have an account. Try signing in instead.',
    'You already have an account with this email. Type your password to sign in.',
  ],
  ['Something went wrong. Please try again.', SOMETHING_WRONG],
  ['Sign-in did not complete. Please try again.', "Sign-in didn't finish. Try again."],
  ['That sign-in option is unavailable.', "That option isn't working right now. Try another way to sign in."],
])

export function formatAuthError(raw?: string, fallback = SOMETHING_WRONG): string {
  const text = raw?.trim()
  return text ? (FRIENDLIER.get(text) ?? text) : fallback
}

/** After "Forgot password". Without a mail, the page for a new password opens in the browser of an account's owner. */
export const resetNote = (email: string, { inBrowser }: Pick<MailResult, 'inBrowser'>): string =>
  inBrowser
    ? `If ${email} has an account on this computer, your browser opens a page where you choose a new password.`
    : `We sent a reset link to ${email}. Open it, then come back here.`

/** For an account that waits for the link in its e-mail; `created` when it was made just now. */
export function confirmWaitingNote(email: string, created: boolean): string {
  const to = email.trim()
  const begin = created ? 'Your account is made.' : 'One more step.'
  return to
    ? `${begin} We sent a link to ${to}. Click it, then come back and press Continue.`
    : `${begin} Click the link we emailed you, then come back and press Continue.`
}
