import type { ConnectorWriteCard } from '../../../shared/island/records.ts'

const CONNECTOR_PREFIX = 'connector:'

/** The fields of a task mailbox message that are read here. */
export interface WriteMessage {
  taskId: string
  source: string
  kind: string
  text: string
  data?: {
    card?: ConnectorWriteCard
    replaces?: string
    replacedBy?: string
    edited?: boolean
    decision?: string
  }
}

interface OpenWrite {
  taskId: string
  text: string
  card?: ConnectorWriteCard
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
      this.#put({ taskId, text, card: data.card }, known ?? this.#find(connectorTaskId(data.replaces)))
      return !known && !data.edited
    }
    if (kind !== 'result' || !known) return false
    const successor = data.decision === 'edited' && connectorTaskId(data.replacedBy)
    if (successor && !this.#find(successor))
      this.#put({ taskId: successor, text: known.text, awaitingQuestion: true }, known)
    else this.#open = this.#open.filter((write) => write !== known)
    return false
  }

  /** The write that is on show, once its question has been asked. */
  get shown(): string | undefined {
    const [oldest] = this.#open
    return oldest?.awaitingQuestion ? undefined : oldest?.taskId
  }

  /** The question of the write that is on show. */
  get question(): string | undefined {
    return this.#find(this.shown)?.text
  }

  get card(): ConnectorWriteCard | undefined {
    return this.#find(this.shown)?.card
  }

  #find(taskId: string | undefined): OpenWrite | undefined {
    return this.#open.find((write) => write.taskId === taskId)
  }

  #put(write: OpenWrite, inPlaceOf: OpenWrite | undefined): void {
    if (inPlaceOf) this.#open[this.#open.indexOf(inPlaceOf)] = write
    else this.#open.push(write)
  }
}
