/*
 * Lets the holder of a reset ticket choose a new password. GET puts the token from the link into a
 * hidden field without checking it, so a dead link shows up only when the form is sent.
 */
import { z } from 'zod'
import { refuseWeakPassword } from '../../accounts/accounts.ts'
import { noteLine } from '../../accounts/sign-in-form.ts'
import { open, readForm } from '../../http/endpoint.ts'
import { deadLink, html, message, page } from '../../http/page.ts'
import type { Refusal } from '../../http/refusal.ts'

const Form = z.object({ token: z.string(), password: z.string() })

const form = (token: string, alarm?: string) =>
  page(
    'Choose a new password',
    html`<form class="card" method="post">
      <h1>Choose a new password</h1>
      ${noteLine(alarm ? { text: alarm, alarm: true } : undefined)}
      <input type="hidden" name="token" value="${token}">
      <label>New password <input name="password" type="password" autocomplete="new-password" required></label>
      <button class="main">Save</button>
    </form>`,
  )

/** Where the link of a reset mail leads. */
export const GET = open(({ url }) => form(url.searchParams.get('token') ?? ''))

export const POST = open(async (call, { accounts, tickets }) => {
  const { token, password } = readForm(call, Form)
  // The password is judged before the ticket is taken. A weak one brings the form back with the
  // same token, which still works for the next try.
  try {
    refuseWeakPassword(password)
  } catch (error) {
    return form(token, (error as Refusal).message)
  }
  const ticket = tickets.take('reset password', token)
  if (!ticket) return deadLink()
  // Whoever has the token got it from the mail, which proves the address as well.
  accounts.confirm(ticket.userId)
  await accounts.changePassword(ticket.userId, password)
  return message('Your password is changed', 'Go back to Jarn and sign in with it.')
})
