/*
 * Checks the round trip of a question: it is posted under the run of its ask, answered from the
 * mailbox, acknowledged, and closed there with a result. Two answers with different run ids show
 * that the run decides which one counts.
 */
import { expect, it } from 'vitest'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { MAILBOX_IPC } from '../../../../shared/ipc/mailbox.ts'
import { openWindow } from '../app.testing.ts'

const { background } = IPC_DOMAIN

it("takes an answer from the mailbox for the question on show, and for no other ask's", async () => {
  const page = await openWindow()
  const runId = await page.ask('delete the report')
  page.showCard({ question: 'Delete the report?' })
  await page.wait()
  const posts = () => page.main.calls(background, MAILBOX_IPC.postForAsk).flat()
  expect(posts()).toMatchObject([{ runId, kind: 'question', text: expect.stringContaining('Delete') }])

  const answer = (of: string, ackId: string) =>
    page.main.emit(background, MAILBOX_IPC.askAnswered, {
      taskId: `engine:${of}`,
      runId: of,
      text: 'Yes',
      ackId,
    })
  // This run has no posted question, so the answer is acknowledged with false and the card stays
  // up for the next one.
  answer('other', 'a1')
  answer(runId, 'a2')
  await page.wait()
  expect(page.main.calls(background, MAILBOX_IPC.ack)).toEqual([
    ['a1', false],
    ['a2', true],
  ])
  expect(page.verdicts()).toMatchObject([{ yes: true }])
  // Answering takes the question off the island, and that change posts the closing result for the
  // same run.
  expect(posts().at(-1)).toMatchObject({ runId, kind: 'result' })
})
