/*
 * Checks how a page's call to the answer function gets to the service and back: the headers that
 * are added, the refusal without a session, and the end of the connection when the page aborts.
 * The requests are observed on Node's HTTP server channel, so the service has to run in this
 * process. No test signs in, and the first one relies on that.
 */
import { subscribe } from 'node:diagnostics_channel'
import { once } from 'node:events'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const ANSWER = '/functions/v1/desktop-answer'

type Call = { request: IncomingMessage; response: ServerResponse }

/** What has arrived at the service's answer function. */
const calls: Call[] = []
subscribe('http.server.request.start', (message) => {
  if ((message as Call).request.url === ANSWER) calls.push(message as Call)
})

const ask = (requestId: string) =>
  jarn.run(
    'index.html',
    `jarn.answer.call({ body: { ask: 'What is on today?' }, model: 'fast', requestId: '${requestId}' })`,
  )

it('forwards the ask of a page, and shows the sign-in when nobody is signed in', async () => {
  expect(await jarn.island()).not.toContain('Sign in to Jarn')
  expect(await ask('first')).toMatchObject({ ok: false, status: 401, body: { error: 'no_session' } })
  expect(calls.at(-1)?.request.headers).toMatchObject({
    'x-jarn-model': 'fast',
    'x-jarn-client-version': expect.stringMatching(/^\d+\.\d+\.\d+/),
    'x-jarn-device': expect.stringMatching(/^\S{16,}$/),
  })
  await soon(jarn.island).toContain('Sign in to Jarn')
})

it('closes the connection when the page stops its call', async () => {
  // The service leaves the call without an answer, so it is still open when the page stops it.
  await jarn.service.begin({ path: ANSWER, answer: 'nothing' })
  // Removes the call of the test before, so that calls[0] is the one to stop.
  calls.length = 0
  const answer = ask('second')
  await soon(() => calls).toHaveLength(1)
  // Listens before the abort, because 'close' could otherwise pass unnoticed and the last line
  // would wait forever.
  const closed = once(calls[0]!.response, 'close')
  expect(await jarn.run('index.html', `jarn.answer.abort('second')`)).toBe(true)
  expect(await answer).toMatchObject({ ok: false, status: 0, error: 'aborted' })
  await closed
})
