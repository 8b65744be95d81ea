/*
 * Runs the real page client and the real handlers over an in-memory message link, with the backend
 * call and the clipboard replaced by mocks. It cancels a prompt while the backend's reply is still
 * held back, then lets a good reply arrive.
 */
import { expect, it, vi } from 'vitest'
import type { Platform } from '../../platform/platform.ts'
import { appLearningMembers } from '../../preload/app-learning.ts'
import { createIpcClient } from '../../preload/client.ts'
import type { CallAsUser } from '../backend/call-as-user.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { registerLearningIpc } from './learning-ipc.ts'

it('copies no prompt that the page has cancelled', async () => {
  const { messages, connectPage } = createMessageLink()
  // The reply is settled by hand, which keeps the request open until the test has cancelled it.
  const reply = Promise.withResolvers<Awaited<ReturnType<CallAsUser>>>()
  const callAsUser = vi.fn<CallAsUser>(() => reply.promise)
  const writeText = vi.fn(async () => {})
  const clipboard = { writeText } as unknown as Platform['clipboard']
  registerLearningIpc({ messages, clipboard }, callAsUser, () => true)
  const page = appLearningMembers(createIpcClient(connectPage('character').endpoint))

  const session = { subject: 'Codex in shop', history: 'The cart is ready.' }
  const request = { ask: 'Write the next prompt', target: 'codex', memory: '', skills: [], session }
  const outcome = page.writePrompt({ ...request, recentConversation: [] })
  await page.cancelPrompt()
  // The late reply is a success, so only the cancellation can account for the failed outcome and
  // the untouched clipboard.
  reply.resolve({ ok: true, status: 200, body: { prompt: 'Add a checkout.' }, ms: 1 })
  expect(await outcome).toMatchObject({ ok: false })
  expect(writeText).not.toHaveBeenCalled()
  // Shows that the request did reach the backend with its session. Otherwise the empty clipboard
  // could also mean that nothing was ever sent.
  expect(callAsUser.mock.calls[0]![1]).toMatchObject({ target: 'codex', session })
})
