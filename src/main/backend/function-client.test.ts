import { expect, it } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { soon } from '../../../tests/soon.testing.ts'
import { configOf } from '../account/client.testing.ts'
import { createEdgeJsonClient } from './function-client.ts'

const service = serviceForTests()
const PATH = '/functions/v1/desktop-intent'

function createClient() {
  const clock = { now: 0 }
  const deps = { ...configOf(service.port), getAccessToken: service.token, now: () => clock.now }
  const client = createEdgeJsonClient(deps, {
    fn: 'desktop-intent',
    timeoutMs: 60_000,
    maxReplyBytes: 100_000,
  })
  return { client, clock }
}

it('aborts a call by its id, and an older call when a newer one reuses the id', async () => {
  const { client } = createClient()
  await service.control.begin({ path: PATH, answer: 'nothing' })
  const call = (requestId: string) => client.call({ body: { ask: 'Hello' }, requestId })
  const older = call('a')
  await soon(service.control.requests).toContainEqual(expect.objectContaining({ path: PATH }))
  const stopped = call('b')
  expect([client.abort('b'), client.abort('c'), client.abort(undefined)]).toEqual([true, false, false])
  expect(await stopped).toMatchObject({ status: 0, error: 'aborted' })
  expect(client.abort('b')).toBe(false)

  await service.control.end()
  const newer = call('a')
  expect(await older).toMatchObject({ error: 'aborted' })
  expect(await newer).toMatchObject({ ok: true })
  const tooLong = 'x'.repeat(65)
  const nameless = call(tooLong)
  expect(client.abort(tooLong)).toBe(false)
  expect(await nameless).toMatchObject({ ok: true })
})

it('rate-limits warm-up calls', async () => {
  const { client, clock } = createClient()
  expect(await Promise.all([client.warm(), client.warm()])).toEqual([true, false])
  clock.now += 5 * 60_000
  expect(await client.warm()).toBe(true)
  expect(await service.control.requests()).toMatchObject([{ method: 'OPTIONS' }, { method: 'OPTIONS' }])
})
