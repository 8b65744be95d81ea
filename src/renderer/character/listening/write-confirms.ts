import { parseConfirmReply } from '../../../shared/replies/confirm-reply.ts'

const CONNECTOR_PREFIX = 'connector:'
/** "Send it" is meant for a draft, and no yes to such a question. */
const REMOVES_RE = /^(?:delete|remove|archive|trash|cancel|revoke)\b/i

/** The fields of a task mailbox message that are read here. */
export interface WriteMessage {
  taskId: string
  source: string
  kind: string
  text: string
  data?: { replaces?: string; replacedBy?: string; edited?: boolean; decision?: string }
}

interface OpenWrite {
  taskId: string
  text: string
  /** Holds the place of an edited write whose new question has not arrived yet. */
  awaitingQuestion?: true
}

const connectorTaskId = (writeId: string | undefined) => writeId && CONNECTOR_PREFIX + writeId

/** The connector writes that wait for a spoken yes or no, oldest first. An edited write keeps its place. */
export class WriteConfirms {
  #open: OpenWrite[] = []

  /** Returns true for the question of a new write that is not an edited version. */
  trackWriteConfirm({ taskId, source, kind, text, data = {} }: WriteMessage): boolean {
    if (!taskId.startsWith(CONNECTOR_PREFIX) || taskId === CONNECTOR_PREFIX) return false
    const known = this.#find(taskId)
    if (kind === 'question' && source === 'connector') {
      if (known && !known.awaitingQuestion) return false
      this.#put({ taskId, text }, known ?? this.#find(connectorTaskId(data.replaces)))
      return !known && !data.edited
    }
    if (kind !== 'result' || !known) return false
    const successor = data.decision === 'edited' && connectorTaskId(data.replacedBy)
    if (successor && !this.#find(successor))
      this.#put({ taskId: successor, text: known.text, awaitingQuestion: true }, known)
    else this.#open = this.#open.filter((write) => write !== known)
    return false
  }

  /** A reply is for the oldest write, which is the one on show, and only once its question has been asked. */
  spokenWriteReply(text: string): { taskId: string; answer: 'yes' | 'no' } | null {
    const [oldest] = this.#open
    const answer = parseConfirmReply(text)
    if (!oldest || oldest.awaitingQuestion || !answer) return null
    const isForAnother = answer === 'yes' && /\bsend\b/i.test(text) && REMOVES_RE.test(oldest.text)
    return isForAnother ? null : { taskId: oldest.taskId, answer }
  }

  #find(taskId: string | undefined): OpenWrite | undefined {
    return this.#open.find((write) => write.taskId === taskId)
  }

  #put(write: OpenWrite, inPlaceOf: OpenWrite | undefined): void {
    if (inPlaceOf) this.#open[this.#open.indexOf(inPlaceOf)] = write
    else this.#open.push(write)
  }
}
