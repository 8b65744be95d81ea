/*
 * Runs the installed mailbox against a message link and a fake character window, so that calls and
 * events pass through the real IPC handlers. One test checks which pages may answer, the other
 * follows a question from an ask to its acknowledged answer. Both need the areas started first, as
 * the handlers exist only from then on.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { MAILBOX_IPC } from '../../shared/ipc/mailbox.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { fakeWindow } from '../lifecycle/application.testing.ts'
import { createLifecycle } from '../lifecycle/lifecycle.ts'
import { installMailbox } from './install.ts'

const { background } = IPC_DOMAIN

async function setUp() {
  const link = createMessageLink()
  const character = fakeWindow({ link })
  const lifecycle = createLifecycle(mkdtempSync(join(tmpdir(), 'mailbox-')))
  const mailbox = installMailbox({
    platform: { messages: link.messages },
    lifecycle,
    surfaces: { getCharacterWindow: () => character.window },
  })
  // The mailbox loads its file, subscribes and adds its handlers in a start callback, so no page
  // call could be served before this.
  await lifecycle.startAreas()
  return { link, character: createIpcClient(character.endpoint), mailbox }
}

it('takes an answer from the character and the island only', async () => {
  const { link, mailbox } = await setUp()
  mailbox.route('connector', () => ({ delivered: true, detail: 'Going ahead.' }))
  mailbox.post({ taskId: 'connector:1', source: 'connector', kind: 'question', text: 'Send it?' })
  const sayYes = (page: 'sketch' | 'island') =>
    createIpcClient(link.connectPage(page).endpoint).invokeOp(
      background,
      MAILBOX_IPC.answer,
      'connector:1',
      'Yes',
    )
  // The refused call must not reach the mailbox. If it did, the question would count as answered
  // and the island's call below would find none open.
  await expect(sayYes('sketch')).rejects.toThrow('may not call')
  expect(await sayYes('island')).toEqual({ delivered: true, detail: 'Going ahead.' })
})

it('passes an answer to the paused ask of the character page', async () => {
  const { character, mailbox } = await setUp()
  const heard: string[] = []
  character.onDomainEvent(background, MAILBOX_IPC.message, ({ kind, text }) => heard.push(`${kind}: ${text}`))
  // The answer waits for this acknowledgement. Without it the route gives up after its time-out
  // and reports the answer as not delivered.
  character.onDomainEvent(background, MAILBOX_IPC.askAnswered, ({ ackId, runId }) => {
    void character.invokeOp(background, MAILBOX_IPC.ack, ackId, runId === '5')
  })
  await character.invokeOp(background, MAILBOX_IPC.postForAsk, {
    runId: '5',
    kind: 'question',
    text: 'Which one?',
  })
  expect(await mailbox.answer('engine:5', 'the first')).toMatchObject({ delivered: true })
  expect(heard).toEqual(['question: Which one?', 'answer: the first'])
})
