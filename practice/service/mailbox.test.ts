/*
 * Tests the accounts through the mail they cause: confirming an address, resetting a password and
 * signing in through a provider. The tests read links from the kept mail or from redirects and
 * follow them by hand. They share one service object, yet the second expects an empty mailbox
 * after the first has sent mail, so each relies on starting with fresh state.
 */
import { expect, it } from 'vitest'
import { sha256 } from '../../service/accounts/tickets.ts'
import { serviceForTests } from './service.testing.ts'

/**
 * Without confirmation by mail, the steps that expect `email_not_confirmed` would have nothing to
 * test.
 */
const service = serviceForTests({ confirmMail: true })

/**
 * Gives "signed in" or the error code, so that one string tells both outcomes apart.
 */
const signIn = async (password: string) => {
  const body = { email: 'ada@example.com', password }
  const reply = await service.call('/auth/v1/token?grant_type=password', { body })
  return reply.ok ? 'signed in' : ((await reply.json()) as { error_code: string }).error_code
}
const openLink = (link: string) => service.call(link.slice(link.indexOf('/', 'http://'.length)))

it('lets an account in once its address is confirmed, and with a new password after a reset', async () => {
  // The address signs up twice before it is confirmed. The later sign-in with "a good secret"
  // shows that the second password counts.
  await service.call('/auth/v1/signup', { body: { email: 'ada@example.com', password: 'a mistyped secret' } })
  const user = await service.signUp('ada@example.com')
  expect(user).not.toHaveProperty('access_token')
  expect(await signIn('a good secret')).toBe('email_not_confirmed')
  // The newest mail comes first, so this is the one from the second sign-up.
  const [confirmation] = await service.control.mail()
  await openLink(confirmation!.link)
  expect(await signIn('a good secret')).toBe('signed in')
  // Opening a used link again still reports success.
  expect(await (await openLink(confirmation!.link)).text()).toContain('Your address is confirmed')

  await service.call('/auth/v1/recover', { body: { email: 'ada@example.com' } })
  const [reset] = await service.control.mail()
  const token = new URL(reset!.link).searchParams.get('token')!
  await service.call('/reset-password', { body: new URLSearchParams({ token, password: 'another secret' }) })
  expect(await signIn('a good secret')).toBe('invalid_credentials')
  expect(await signIn('another secret')).toBe('signed in')

  expect(service.log.join('\n')).toContain('mail to ada@example.com: "Choose a new password"')
  // The log may name the mail but must not hold the token that lets someone set a password.
  expect(service.log.join('\n')).not.toContain(token)
})

it('answers the same for addresses with and without an account', async () => {
  const reply = await service.call('/auth/v1/recover', { body: { email: 'nobody@example.com' } })
  expect([reply.status, await reply.json()]).toEqual([200, {}])
  expect(await service.control.mail()).toEqual([])
})

it('trusts the address that an outside provider names, and drops an earlier unconfirmed password', async () => {
  await service.signUp('ada@example.com')
  // The challenge is the hash of the verifier that `exchange` sends at the end.
  const start = await service.call(
    `/auth/v1/authorize?${new URLSearchParams({
      provider: 'google',
      redirect_to: 'http://127.0.0.1:53211/callback',
      code_challenge: sha256('a verifier'),
      code_challenge_method: 's256',
      scopes: 'openid email profile',
    })}`,
  )
  const request = new URL(start.headers.get('location')!).searchParams.get('request')!
  const consent = { request, action: 'continue', email: 'ada@example.com', name: 'Ada Byron' }
  const end = await service.call('/provider', { body: new URLSearchParams(consent) })
  const auth_code = new URL(end.headers.get('location')!).searchParams.get('code')
  const exchange = (code_verifier: string) =>
    service.call('/auth/v1/token?grant_type=pkce', { body: { auth_code, code_verifier } })
  const session = await exchange('a verifier')
  expect(await session.json()).toMatchObject({ user: { user_metadata: { given_name: 'Ada' } } })
  // The code works once; a second exchange fails even with the right verifier.
  expect((await exchange('a verifier')).status).toBe(400)
  expect(await signIn('a good secret')).toBe('invalid_credentials')
})
