import type { MailResult } from '../../../shared/ipc/account.ts'

const NOT_SENT = 'Could not send the email. Please try again.'

export interface ResendBridge {
  resendConfirmation?(email: string): Promise<MailResult>
}

/** Resends a new account's confirmation link. Returns a note or an error to show. */
export async function resendConfirmationEmail(
  email: string,
  bridge: ResendBridge,
): Promise<{ note: string } | { error: string }> {
  const to = email.trim()
  if (!to) return { error: 'Enter your email above first.' }
  const answer = await bridge.resendConfirmation?.(to).catch(() => undefined)
  if (answer?.ok) return { note: "Sent again. If it's not in your inbox, check Spam or Promotions." }
  return { error: answer?.error || NOT_SENT }
}
