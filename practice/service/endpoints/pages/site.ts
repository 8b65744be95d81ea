/*
 * Plays the web site where a user signs in before opening the application. GET stores campaign
 * parameters and shows the form; POST signs the user in, issues a hand-off ticket and shows a link
 * that takes it to the application. The form names no action, so it posts to the address it was
 * opened at and the query string survives until the link is built.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { type FormNote, signInFields, signInFromForm } from '../../../../service/accounts/sign-in-form.ts'
import { open, readForm } from '../../../../service/http/endpoint.ts'
import { html, page } from '../../../../service/http/page.ts'

/**
 * A browser leaves an unticked box out of the form, so absence means that consent is denied.
 */
const Consent = z.object({ news: z.string().optional() })

const NEWS = html`<label class="tick"><input type="checkbox" name="news" checked> Send me news about Jarn</label>`

const signInPage = (note?: FormNote) =>
  page(
    'Jarn',
    html`<form class="card" method="post">
      <h1>Welcome to Jarn</h1>
      <p>This page plays Jarn's web site. Sign in here, then go on in the application.</p>
      ${signInFields(note, NEWS)}
    </form>`,
  )

/** A visit that came from a campaign is kept, so that an install can be traced back to it. */
export const GET = open(({ url }, { sql }) => {
  const attribution = Object.fromEntries(
    [...url.searchParams].filter(([name]) => /^(utm_[a-z]+|gclid|fbclid|ph_did)$/.test(name)),
  )
  // `?utm_source=x&page=2` stores only `{"utm_source":"x"}`; a visit with no campaign parameter
  // adds no row.
  if (Object.keys(attribution).length > 0)
    sql.run`INSERT INTO visits (id, at, attribution) VALUES (${randomUUID()}, ${Date.now()}, ${JSON.stringify(attribution)})`
  return signInPage()
})

export const POST = open(async (call, service) => {
  const user = await signInFromForm(call, service)
  // `signInFromForm` gives a user or a note, and only the note has `text`. The form is then shown
  // again with it.
  if ('text' in user) return signInPage(user)
  const marketingConsent = readForm(call, Consent).news ? 'granted' : 'denied'
  const token = service.tickets.issue('hand-off', { userId: user.id, marketingConsent })
  const link = new URL('jarn://auth/handoff')
  // The page's own parameters go in first, so that the issued token and the consent replace any of
  // the same name.
  for (const [name, value] of call.url.searchParams) link.searchParams.set(name, value)
  link.searchParams.set('token', token)
  link.searchParams.set('marketing_consent', marketingConsent)
  return page(
    'Signed in to Jarn',
    html`<div class="card">
      <h1>You're signed in</h1>
      <p>Go on in the application as ${user.email}.</p>
      <a class="button" href="${link.href}">Open Jarn</a>
    </div>`,
  )
})
