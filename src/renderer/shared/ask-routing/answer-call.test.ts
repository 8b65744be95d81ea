/*
 * Tests the answer call end to end: the page's call goes through the preload bridge and the main
 * process's answer handler to a local test service. A spy on the bridge shows what was sent, and a
 * mock in place of the tray shows when the attachments are cleared. The cases cover a good answer,
 * the classes of failure and a stopped request.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { serviceForTests } from '../../../../practice/service/service.testing.ts'
import { configOf } from '../../../main/account/client.testing.ts'
import { registerAnswerIpc } from '../../../main/backend/page-calls.ts'
import { createMessageLink } from '../../../main/ipc/message-link.testing.ts'
import { backendMembers } from '../../../preload/backend.ts'
import { createIpcClient } from '../../../preload/client.ts'
import { networkState } from '../backend/network-state.ts'
import { type AnswerCallDeps, createAnswerCall } from './answer-call.ts'

const service = serviceForTests()

// The network state is shared by the whole module and is asked before each paid call, so it is put
// back to success lest one test's failures decide the next test's calls.
afterEach(() => networkState.reportSuccess())

/**
 * The changes are spread last, so even an explicit undefined replaces a default, which is how a
 * page without a bridge is made.
 */
function openPage(changes: Partial<AnswerCallDeps> = {}) {
  const { messages, connectPage } = createMessageLink()
  const access = { ...configOf(service.port), getAccessToken: service.token }
  registerAnswerIpc(messages.handle, { ...access, takeStagingGrant: () => false })
  const { answer } = backendMembers(createIpcClient(connectPage().endpoint))
  // The spy still calls through to the real bridge until a test gives it a mocked result.
  const call = vi.spyOn(answer, 'call')
  const attached = { text: 'a note', images: [] }
  const clearAttachments = vi.fn()
  const page = createAnswerCall({
    answerBridge: answer,
    resolveIdentity: async () => ({ model: '' }),
    // Rejects by default, so each successful answer here also shows that a failing memory lookup
    // does not stop the ask.
    personalContextForAsk: () => Promise.reject(new Error('no memory')),
    legacyMemoryFields: async () => ({ memory: 'likes tea' }),
    fetchAttached: async () => attached,
    clearAttachments,
    ...changes,
  })
  return { ...page, call, clearAttachments }
}

test('requests an answer with the user’s attachments', async () => {
  const { callAnswerEdge, call, clearAttachments } = openPage()
  service.model.queue({
    kind: 'answer',
    json: { say: 'It is a note.', title: 'A note', answer: 'A note.', sections: [] },
  })
  expect(await callAnswerEdge({ ask: 'What is this?' })).toMatchObject({
    success: true,
    title: 'A note',
    say: 'It is a note.',
    status: 200,
  })
  const body = { ask: 'What is this?', surface: 'desktop', memory: 'likes tea', attached: { text: 'a note' } }
  // A partial match: the body also holds the current time, and the attachment its empty list of
  // images.
  expect(call.mock.lastCall?.[0]).toMatchObject({ body })
  expect(clearAttachments).toHaveBeenCalledOnce()

  // The first of these asks reads the tray but keeps it, and the second neither reads nor clears
  // it. The count of clearings therefore stays at the one from the ask above.
  await callAnswerEdge({ ask: 'Again', keepAttachedTray: true })
  await callAnswerEdge({ ask: 'Again', attachments: '' })
  expect(call.mock.lastCall?.[0].body.attached).toEqual({ text: '', images: [] })
  expect(clearAttachments).toHaveBeenCalledOnce()
})

test('reports why there is no answer, and keeps the attachments', async () => {
  const { callAnswerEdge, call, clearAttachments } = openPage()
  await service.control.begin({ path: '/functions/v1/*', answer: 403 })
  expect(await callAnswerEdge({ ask: 'Hello' })).toMatchObject({
    success: false,
    status: 403,
    errorClass: 'auth',
  })
  // Status 200 with success false is still a failure, and its class comes from the error in the
  // body.
  call.mockResolvedValue({ ok: true, status: 200, body: { success: false, error: 'rate_limited' } })
  expect(await callAnswerEdge({ ask: 'Hello' })).toMatchObject({ success: false, errorClass: 'rate-limit' })
  expect(await callAnswerEdge({ ask: 'Hello', signal: AbortSignal.abort() })).toMatchObject({
    errorClass: 'aborted',
  })
  expect(clearAttachments).not.toHaveBeenCalled()

  // Called directly, postAnswerEdge returns the raw response, so the made-up 503 can be read like
  // one from the backend.
  const { postAnswerEdge } = openPage({ answerBridge: undefined })
  const response = await postAnswerEdge({ model: '' }, { ask: 'Why?' }, new AbortController().signal)
  expect([response.status, await response.json()]).toEqual([
    503,
    { success: false, message: 'Answer bridge unavailable' },
  ])
})

test('fails as aborted, whatever the caller’s reason', async () => {
  await service.control.begin({ path: '/functions/v1/*', answer: 'nothing' })
  const { postAnswerEdge, call } = openPage()
  const caller = new AbortController()
  const post = () => postAnswerEdge({ model: '' }, { ask: 'Hello' }, caller.signal)
  // This call is pending when the caller aborts, while the second one, made in the loop's array,
  // starts with a signal that is already aborted. Both must reject with the same error and not
  // with the string given to abort.
  const stopped = post()
  caller.abort('a new ask')
  for (const answer of [stopped, post()])
    await expect(answer).rejects.toMatchObject({ name: 'AbortError', message: 'Stopped' })
  // An array must match in length too, so the single result shows that the second call never
  // reached the bridge. The bridge resolves with an error value, and the rejection is made on the
  // page's side.
  expect(await Promise.all(call.mock.results.map(({ value }) => value))).toMatchObject([{ error: 'aborted' }])
})
