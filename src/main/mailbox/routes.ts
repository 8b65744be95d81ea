import { randomUUID } from 'node:crypto'
import type { AskAnswer } from '../../shared/ipc/mailbox.ts'
import { type MailboxDelivery, mailboxTaskRef } from '../../shared/mailbox/messages.ts'
import { unrefTimer } from '../../shared/util/unref-timer.ts'
import type { MailboxRoute } from './task-mailbox.ts'

export const ENGINE_ACK_MS = 5000

const notDelivered = (detail: string): MailboxDelivery => ({ delivered: false, detail })

/** The route to the asks that the character page runs. */
export function createEngineRoute({
  send,
  timeoutMs = ENGINE_ACK_MS,
}: {
  /** Returns false when the page is not there. */
  send(answer: AskAnswer): boolean
  timeoutMs?: number
}) {
  const waiting = new Map<string, (woke: boolean) => void>()

  const route: MailboxRoute = ({ taskId }, { text }) => {
    const { owner, id: runId } = mailboxTaskRef(taskId)
    if (owner !== 'engine' || !runId) return notDelivered('That task id does not name a run.')
    const ackId = randomUUID()
    return new Promise((resolve) => {
      const settle = (outcome: MailboxDelivery) => {
        clearTimeout(timer)
        waiting.delete(ackId)
        resolve(outcome)
      }
      const timer = setTimeout(
        () => settle(notDelivered('Jarn did not confirm the answer in time.')),
        timeoutMs,
      )
      unrefTimer(timer)
      waiting.set(ackId, (woke) =>
        settle(
          woke
            ? { delivered: true, detail: 'The paused task is picking up your answer.' }
            : notDelivered('No task is paused under that id any more.'),
        ),
      )
      let sent = false
      try {
        sent = send({ taskId, runId, text, ackId })
      } catch {
        // The window closed during the send.
      }
      if (!sent) settle(notDelivered('Jarn is not open to take the answer.'))
    })
  }

  return {
    route,
    /** Takes the page's reply. Returns false when nothing waits for it any more. */
    ack(ackId: string, woke: boolean): boolean {
      const settle = waiting.get(ackId)
      settle?.(woke)
      return settle !== undefined
    },
  }
}

/** The route to the background tasks. `answer` rejects with a sentence for the user. */
export function createBackgroundRoute(answer: (id: string, text: string) => Promise<unknown>): MailboxRoute {
  return async ({ taskId }, { text }) => {
    await answer(mailboxTaskRef(taskId).id, text)
    return { delivered: true, detail: 'The task goes on with your answer.' }
  }
}
