/*
 * Tests how the practice service signs people in: by a code with a verifier, by refresh tokens, by
 * access tokens and by a link from the web site. The helpers walk through the consent page as a
 * browser would, reading its hidden field and the redirect, and then exchange the code as the
 * application would. The tests share one service and sign up the accounts they need first.
 */
import { createHash } from 'node:crypto'
import { expect, it } from 'vitest'
import type { TokenReply } from '../../src/shared/backend/protocol/accounts.ts'
import type { ClaimReply } from '../../src/shared/backend/protocol/attribution.ts'
import { serviceForTests } from './service.testing.ts'

const service = serviceForTests()

const VERIFIER = 'a-verifier-that-only-the-application-knows-and-never-sends-ahead'
/**
 * The S256 method of PKCE: the challenge is the base64url form of the verifier's SHA-256 hash. It
 * is sent with the first request, and the verifier only with the exchange.
 */
const CHALLENGE = createHash('sha256').update(VERIFIER).digest('base64url')

const form = (fields: Record<string, string>) => new URLSearchParams(fields)
/**
 * Reads the body of the page, which can be done once for a response. A field that is not there
 * gives an empty string.
 */
const hidden = async (page: Response, name: string) =>
  new RegExp(`name="${name}" value="([^"]+)"`).exec(await page.text())?.[1] ?? ''

const authorize = (changes: Record<string, string> = {}) =>
  service.call(
    `/auth/v1/oauth/authorize?${form({
      client_id: 'jarn-desktop',
      redirect_uri: 'jarn://oauth/callback',
      response_type: 'code',
      scope: 'email profile',
      code_challenge: CHALLENGE,
      code_challenge_method: 'S256',
      state: 'attempt 1',
      ...changes,
    })}`,
  )

/**
 * Needs an account for this address, so a test signs it up first. The redirect is not followed:
 * its location header holds the code, and the state has to come back unchanged.
 */
async function consentAndGetCode(): Promise<string> {
  const request = await hidden(await authorize(), 'request')
  const answer = await service.call('/auth/v1/oauth/authorize', {
    body: form({ request, action: 'sign in', email: 'ada@example.com', password: 'a good secret' }),
  })
  const back = new URL(answer.headers.get('location')!)
  expect(`${back.protocol}//${back.host}${back.pathname}`).toBe('jarn://oauth/callback')
  expect(back.searchParams.get('state')).toBe('attempt 1')
  return back.searchParams.get('code')!
}

const exchange = (code: string, changes: Record<string, string> = {}) =>
  service.call('/auth/v1/oauth/token', {
    body: form({
      grant_type: 'authorization_code',
      code,
      redirect_uri: 'jarn://oauth/callback',
      code_verifier: VERIFIER,
      client_id: 'jarn-desktop',
      ...changes,
    }),
  })

it('exchanges a code for a session once, and only with its verifier', async () => {
  await service.signUp('ada@example.com')
  const session = await exchange(await consentAndGetCode())
  expect(await session.json()).toMatchObject({ expires_in: 3600, user: { email: 'ada@example.com' } })

  const code = await consentAndGetCode()
  // A wrong verifier uses the code up. The right one is refused afterwards, so a stolen code
  // allows a single guess.
  expect((await exchange(code, { code_verifier: 'a guess' })).status).toBe(400)
  expect((await exchange(code)).status).toBe(400)
  expect((await exchange(await consentAndGetCode(), { redirect_uri: 'http://127.0.0.1:1/' })).status).toBe(
    400,
  )
})

// The third address begins like the loopback address but belongs to another domain, and the last
// leaves the allowed path through "..". Comparing the beginning of the text would let both
// through.
it.each([
  ['jarn://oauth/success', 200],
  ['http://127.0.0.1:53211/callback', 200],
  ['https://127.0.0.1.example.com/callback', 400],
  ['http://example.com/callback', 400],
  ['jarn://oauth/callback/../elsewhere', 400],
])('asks for consent only when the code will go to the application: %s', async (redirect_uri, status) => {
  expect((await authorize({ redirect_uri })).status).toBe(status)
})

it('accepts a refresh token again until the latest one issued for it is used', async () => {
  const { refresh_token: first } = await service.signUp('ada@example.com')
  const other = await service.signUp('bob@example.com')
  const use = async (refresh_token: string) => {
    const reply = await service.call('/auth/v1/token?grant_type=refresh_token', { body: { refresh_token } })
    return { status: reply.status, ...((await reply.json()) as TokenReply) }
  }
  // The first reply stands for one that never arrived, so the same token is used again. That
  // second use makes the token in the lost reply worthless.
  const lost = await use(first)
  const second = await use(first)
  expect((await use(lost.refresh_token)).status).toBe(400)
  // Trying the replaced token has not ended the session.
  expect((await service.call('/auth/v1/user', { token: second.access_token })).status).toBe(200)
  // Another person's refresh must not count as the use that retires the first token.
  await use(other.refresh_token)
  // Using the latest token shows that it arrived. From here on the first one is refused, while the
  // newest goes on working.
  const third = await use(second.refresh_token)
  expect((await use(first)).status).toBe(400)
  expect((await use(third.refresh_token)).status).toBe(200)
})

it('refuses access tokens that are forged, expired or signed out', async () => {
  const userStatus = async (token: string) => (await service.call('/auth/v1/user', { token })).status
  const { access_token, refresh_token } = await service.signUp('ada@example.com')
  const [header, claims, signature] = access_token.split('.')
  // Changes the name inside the claims and keeps the old signature, which no longer fits them.
  const forged = Buffer.from(Buffer.from(claims!, 'base64url').toString().replace('ada', 'eve')).toString(
    'base64url',
  )
  expect(await userStatus(`${header}.${forged}.${signature}`)).toBe(401)
  expect(await userStatus(access_token)).toBe(200)

  // Only the access tokens run out. The refresh token still works and brings a new one.
  await service.control.expireAccessTokens()
  expect(await userStatus(access_token)).toBe(401)
  const refreshed = await service.call('/auth/v1/token?grant_type=refresh_token', { body: { refresh_token } })
  const { access_token: token } = (await refreshed.json()) as TokenReply
  expect(await userStatus(token)).toBe(200)
  await service.call('/auth/v1/logout', { method: 'POST', token })
  // The token has not expired, so the refusal comes from the sign-out.
  expect(await userStatus(token)).toBe(401)
})

it('hands a sign-in on the web site over to the application once', async () => {
  await service.signUp('ada@example.com')
  const page = await service.call('/site?utm_source=poster', {
    body: form({ action: 'sign in', email: 'ada@example.com', password: 'a good secret' }),
  })
  // The link is taken from HTML, where "&" is written as "&amp;". Left as it is, the parameters
  // after the first would have wrong names.
  const link = new URL(/jarn:[^"]+/.exec(await page.text())![0].replaceAll('&amp;', '&'))
  expect(Object.fromEntries(link.searchParams)).toMatchObject({
    utm_source: 'poster',
    marketing_consent: 'denied',
  })
  // Sends the same token at each call, so the second call shows that it works once: 410 instead of
  // a session.
  const claim = () =>
    service.call('/functions/v1/desktop-session-claim', { body: { token: link.searchParams.get('token') } })
  const reply = (await (await claim()).json()) as ClaimReply
  expect(reply).toMatchObject({ user: { email: 'ada@example.com' }, marketing_consent: 'denied' })
  expect((await service.call('/auth/v1/user', { token: reply.access_token })).status).toBe(200)
  expect((await claim()).status).toBe(410)
})
