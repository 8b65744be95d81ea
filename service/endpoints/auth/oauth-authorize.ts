/*
 * Signs a user in on a web page for the OAuth client and returns a one-time code to it. GET checks
 * the client and the redirect address and shows the form. What the request asked for travels
 * through the form as a consent ticket, so POST relies on the ticket and not on query values.
 */
import { z } from 'zod'
import { checkRedirect, sendBack } from '../../accounts/redirects.ts'
import { type FormNote, signInFields, signInFromForm } from '../../accounts/sign-in-form.ts'
import type { TicketBodies } from '../../accounts/tickets.ts'
import { open, readForm, readQuery, type Service } from '../../http/endpoint.ts'
import { html, message, page } from '../../http/page.ts'
import { Refusal } from '../../http/refusal.ts'

/**
 * The challenge is a SHA-256 digest in unpadded base64url: 32 bytes make 43 characters.
 */
const Query = z.object({
  client_id: z.string(),
  redirect_uri: z.string(),
  response_type: z.literal('code'),
  scope: z.string(),
  code_challenge: z.string().length(43),
  code_challenge_method: z.literal('S256'),
  state: z.string().nullable().default(null),
})

const Form = z.object({ request: z.string(), action: z.string() })

function consentPage({ tickets }: Service, consent: TicketBodies['consent'], note?: FormNote) {
  return page(
    'Sign in to Jarn',
    html`<form class="card" method="post">
      <h1>Sign in to Jarn</h1>
      <p>Jarn on this computer will see your name and your email address.</p>
      <input type="hidden" name="request" value="${tickets.issue('consent', consent)}">
      ${signInFields(note)}
      <button name="action" value="deny" formnovalidate>Cancel</button>
    </form>`,
  )
}

export const GET = open((call, service) => {
  const query = readQuery(call, Query)
  // The client and its address are checked before anything is sent back, so a failure here is
  // answered directly and not by a redirect.
  if (query.client_id !== service.settings.oauthClientId)
    throw new Refusal(400, 'invalid_client', `No application is registered as "${query.client_id}".`)
  checkRedirect(query.redirect_uri, service.settings)
  return consentPage(service, {
    redirect: query.redirect_uri,
    challenge: query.code_challenge,
    state: query.state,
  })
})

export const POST = open(async (call, service) => {
  const { request, action } = readForm(call, Form)
  // Taking the ticket uses it up, so sending the same page twice ends at the 410.
  const consent = service.tickets.take('consent', request)
  if (!consent) return message('This page is too old', 'Start the sign-in again in Jarn.', 410)
  const { redirect, challenge, state } = consent
  if (action === 'deny') return sendBack(redirect, { error: 'access_denied', state })
  const user = await signInFromForm(call, service)
  // A result with a text is a note about a failed sign-in. The page is built anew with a fresh
  // ticket, as the old one is spent.
  if ('text' in user) return consentPage(service, consent, user)
  return sendBack(redirect, {
    code: service.tickets.issue('oauth code', { userId: user.id, redirect, challenge }),
    state,
  })
})
