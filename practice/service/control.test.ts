/*
 * Checks the outages, the request log and the guard on the control path by calling a running
 * service as a client would. A harmless call, made by answer(), serves as the probe that shows
 * which outage applies, if any.
 */
import { expect, it } from 'vitest'
import { serviceForTests } from './service.testing.ts'

const service = serviceForTests()
const answer = () =>
  service.call('/functions/v1/desktop-vibe-memory', { body: { op: 'prefs', distinctId: 'a-device' } })

it('applies outages in order, each the given number of times, then recovers', async () => {
  const path = '/functions/v1/*'
  await service.control.begin({ path, answer: 401, times: 2 })
  // The body keeps the exact 1500 ms, while the header, which counts whole seconds, says 2.
  await service.control.begin({ path, answer: 429, retryAfterMs: 1500, times: 1 })
  await service.control.begin({ path, answer: 'cut', times: 1 })
  expect((await answer()).status).toBe(401)
  expect((await answer()).status).toBe(401)
  const busy = await answer()
  expect([busy.status, busy.headers.get('retry-after')]).toEqual([429, '2'])
  expect(await busy.json()).toMatchObject({ retryAfterMs: 1500 })
  const cut = await answer()
  // The status has left before the connection breaks, so only reading the body fails.
  expect(cut.status).toBe(200)
  await expect(cut.text()).rejects.toThrow()
  // The outages cover 2 + 1 + 1 calls, so the fifth is the first to get the usual reply.
  expect((await answer()).status).toBe(200)
})

it('gives no answer until the outage is ended', async () => {
  await service.control.begin({ path: '/auth/v1/token?grant_type=refresh_token', answer: 'nothing' })
  const refresh = (signal?: AbortSignal) =>
    service.call('/auth/v1/token?grant_type=refresh_token', { body: { refresh_token: 'x' }, signal })
  await expect(refresh(AbortSignal.timeout(100))).rejects.toThrow('timeout')
  expect((await answer()).status).toBe(200)
  await service.control.end()
  // The made-up token is refused by the endpoint itself, which shows that the request got through
  // again.
  expect((await refresh()).status).toBe(400)
})

it('lists the requests and whether they were signed in, without secrets', async () => {
  const { access_token, refresh_token } = await service.signUp('ada@example.com')
  await service.call('/auth/v1/user?token=secret', { token: access_token })
  await service.call('/auth/v1/token?grant_type=refresh_token', { body: { refresh_token } })
  const requests = await service.control.requests()
  // The lengths must match too, so the control request that reads the list may not appear in it.
  expect(requests).toMatchObject([
    { method: 'POST', path: '/auth/v1/signup', status: 200, user: false },
    { method: 'GET', path: '/auth/v1/user', status: 200, user: true },
    { method: 'POST', path: '/auth/v1/token?grant_type=refresh_token', status: 200, user: false },
  ])
  for (const secret of [access_token, refresh_token, 'secret'])
    expect(JSON.stringify([requests, service.log])).not.toContain(secret)
})

it('refuses control requests from web pages', async () => {
  const headers = { origin: 'https://example.com' }
  expect((await service.call('/control/reset', { method: 'POST', headers })).status).toBe(403)
})
