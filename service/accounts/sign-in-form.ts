/*
 * Draws the fields of the sign-in form and handles what is sent back. Both buttons submit the same
 * form and differ only in the value of "action". signInFromForm then gives either a user, with
 * whom the caller can go on, or a note that noteLine and signInFields show with the form again.
 */
import { z } from 'zod'
import { type AccountUser, Credentials } from '../../src/shared/backend/protocol/accounts.ts'
import type { Call, Service } from '../http/endpoint.ts'
import { readForm } from '../http/endpoint.ts'
import { type Html, html } from '../http/page.ts'
import { Refusal } from '../http/refusal.ts'

/** Why the form is shown again. */
export interface FormNote {
  text: string
  alarm: boolean
  /**
   * Put back into the email field, so that it need not be typed again.
   */
  email: string
}

export const noteLine = (note?: Omit<FormNote, 'email'>): Html =>
  note ? html`<p role="status" class="${note.alarm ? 'alarm' : 'note'}">${note.text}</p>` : html``

export const signInFields = (note?: FormNote, more = html``) => html`
  ${noteLine(note)}
  <label>Email <input name="email" type="email" autocomplete="username" required value="${note?.email}"></label>
  <label>Password <input name="password" type="password" autocomplete="current-password" required></label>
  ${more}
  <button class="main" name="action" value="sign in">Continue</button>
  <button name="action" value="create">Create an account</button>`

/**
 * Spaces around the address are dropped, but those in a password count. Missing fields become
 * empty text and fail later with a note.
 */
const Form = z.object({
  email: z.string().trim().default(''),
  password: z.string().default(''),
  action: z.string(),
})

/** Returns the user who signed in, or the note to show with the form again. */
export async function signInFromForm(call: Call, service: Service): Promise<AccountUser | FormNote> {
  const { email, password, action } = readForm(call, Form)
  const { accounts, mail } = service
  try {
    if (action === 'create') {
      const { success, error } = Credentials.safeParse({ email, password })
      if (!success) return { text: error.issues[0]!.message, alarm: true, email }
      const user = await accounts.signUp(email, password)
      // Without mail confirmation the new account is confirmed already, so control falls through
      // to checkPassword and the user is signed in at once.
      if (!user.email_confirmed_at) {
        mail.sendConfirmation(user)
        return { text: `We sent a link to ${email}. Open it, then continue here.`, alarm: false, email }
      }
    }
    return await accounts.checkPassword(email, password)
  } catch (error) {
    // Refusals, such as a wrong password or an address already registered, become notes. Other
    // errors are passed on.
    if (error instanceof Refusal) return { text: error.message, alarm: true, email }
    throw error
  }
}
