import { operationOwner } from '../../../../shared/daily/operations.ts'
import type { OperationHub } from '../hub.ts'

/** The fields of a mailbox message that are used here. */
interface ReportedMessage {
  /** The owner, a colon and the owner's own id. */
  taskId: string
  kind: 'question' | 'answer' | 'result' | 'progress'
  text: string
}

const TITLES = { engine: 'A question from Jarn', connector: 'A connected service' }

/** Returns the listener for new mailbox messages. It reports the questions of paused runs and connected services. */
export function mailboxOperations(hub: Pick<OperationHub, 'publish' | 'get'>) {
  return ({ taskId: id, kind, text }: ReportedMessage): void => {
    const owner = operationOwner(id)
    if (owner !== 'engine' && owner !== 'connector') return
    const operation = { id, kind: 'mailbox-question', title: TITLES[owner], voice: 'external' } as const
    if (kind === 'question') {
      if (!hub.get(id)) hub.publish({ ...operation, status: 'running' })
      const spoken =
        owner === 'engine'
          ? `Jarn has a question. ${text}`
          : 'A connected service is waiting for your yes or no.'
      hub.publish({ ...operation, status: 'waiting_for_input', question: text, spoken })
    } else if (kind === 'answer' && hub.get(id)) {
      hub.publish({ ...operation, status: 'running' })
    } else if (kind === 'result') {
      hub.publish({ ...operation, status: 'completed', result: text, announce: false })
    }
  }
}
