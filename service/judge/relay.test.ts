/*
 * Checks how `relayToJudge` turns the outcomes of a scripted judge into answers or refusals. The
 * tests share one judge, so a test that depends on a certain reply sets it with `answerWith`
 * before it calls `relay`.
 */
import { afterAll, expect, it } from 'vitest'
import { startScriptedJudge } from '../../practice/judge/server.ts'
import { relayToJudge } from './relay.ts'

const judge = await startScriptedJudge()
afterAll(judge.close)

const REQUEST = {
  model: 'm',
  state: {},
  questions: { done: { type: 'noul', instructions: 'Is it done?' } },
} as const
const relay = (key = judge.settings.key) =>
  relayToJudge(REQUEST, { ...judge.settings, key }, () => {}, new AbortController().signal)

it('returns the provider’s answers', async () => {
  judge.answerWith({ done: 0.9 })
  expect(await relay()).toEqual({ model: 'm', answers: { done: { type: 'noul', noul: 0.9 } } })
})

it('reports a refused key as unconfigured, never as a 401', async () => {
  await expect(relay('wrong')).rejects.toMatchObject({ status: 503, reason: 'unconfigured' })
})

// The last row is a success without content: parsing the empty text throws, and `refusalFor(200)`
// reaches its final case, 502.
it.each([
  [429, 429],
  [500, 502],
  [200, 502],
])('turns an empty reply with the status %i into %i', async (given, status) => {
  judge.answerWith(given)
  await expect(relay()).rejects.toMatchObject({ status })
})
