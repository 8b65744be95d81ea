/*
 * Plays the provider's part of a sign-in over two requests. GET shows a form that carries the
 * ticket of the pending sign-in in a hidden field. POST trades that ticket for the provider,
 * redirect and challenge stored with it, then sends the browser back with a code or an error.
 */
import { z } from 'zod'
import { sendBack } from '../../../../service/accounts/redirects.ts'
import { open, readForm, readQuery } from '../../../../service/http/endpoint.ts'
import { html, message, page } from '../../../../service/http/page.ts'

/**
 * The values of `name` must match the keys of `NAMES`, which the page title looks up.
 */
const Query = z.object({ request: z.string(), name: z.enum(['google', 'apple']) })
const Form = z.object({
  request: z.string(),
  action: z.enum(['continue', 'cancel']),
  email: z.string().trim().default(''),
  name: z.string().trim().default(''),
})

const NAMES = { google: 'Google', apple: 'Apple' }

/** Simulates an outside provider's sign-in page, which accepts any identity. */
export const GET = open((call) => {
  const { request, name } = readQuery(call, Query)
  return page(
    `Sign in with ${NAMES[name]}`,
    html`<form class="card" method="post">
      <h1>Sign in with ${NAMES[name]}</h1>
      <p>This page plays ${NAMES[name]}. Choose who you are; Jarn will see your name and your email address.</p>
      <input type="hidden" name="request" value="${request}">
      <label>Name <input name="name" value="Robin Hale"></label>
      <label>Email <input name="email" type="email" required value="robin.hale@example.com"></label>
      <button class="main" name="action" value="continue">Continue</button>
      <button name="action" value="cancel" formnovalidate>Cancel</button>
    </form>`,
  )
})

export const POST = open((call, { accounts, tickets }) => {
  const { request, action, email, name } = readForm(call, Form)
  // The ticket comes before the action, so an unknown one gets the 410 page even on a cancel.
  const started = tickets.take('provider', request)
  if (!started) return message('This page is too old', 'Start the sign-in again in Jarn.', 410)
  const { provider, redirect, challenge } = started
  // An invalid address ends like a cancel, because the browser's own check of the field cannot be
  // relied on here.
  if (action === 'cancel' || !z.email().safeParse(email).success)
    return sendBack(redirect, { error: 'access_denied', error_description: 'The user did not sign in' })
  const user = accounts.signInFromProvider(provider, email, name)
  // The challenge travels with the code, so that the later exchange can hold the caller's verifier
  // against it.
  return sendBack(redirect, { code: tickets.issue('provider code', { userId: user.id, challenge }) })
})
