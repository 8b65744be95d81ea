import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { WriteDecision } from '../../../shared/connectors/writes.ts'
import type { ConnectorWriteCard } from '../../../shared/island/records.ts'
import { type MailboxMessage, mailboxTaskId, mailboxTaskRef } from '../../../shared/mailbox/messages.ts'
import { choiceNamed } from '../../../shared/replies/choices.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { listOf } from '../../../shared/util/present.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'
import { countOf } from '../../../shared/util/words.ts'
import type { MailboxRoute, TaskMailbox } from '../../mailbox/task-mailbox.ts'
import { standingApprovesWrite } from '../../safety/gate/services/standing-approval.ts'
import type { ConnectorWriteRequest, WriteGate } from '../contract/write-gate.ts'
import { MAX_WRITE_FIELDS, setAt, WRITE_EDIT_MAX_CHARS } from './card-fields.ts'
import type { ConnectorSafetyStore } from './safety-store.ts'
import { buildCard } from './write-card.ts'

export const WRITE_CONFIRM_TIMEOUT_MS = 180_000
export const WRITE_EDIT_MAX = 10
const WRITE_CONFIRM_OPTIONS = ['Yes', 'No']
const MAX_REPLACED = 64

const CLOSED = 'That request already closed. Nothing was written.'
const TIMED_OUT = 'That request timed out. Nothing was written.'
const RESULT_LINES: Partial<Record<WriteDecision, string>> = {
  approved: 'Approved.',
  declined: 'Declined. Nothing was written.',
  timeout: 'No answer in time. Nothing was written.',
}

export interface WriteConfirmationsOptions {
  mailbox: Pick<TaskMailbox, 'post' | 'closeTask' | 'route'>
  store: Pick<ConnectorSafetyStore, 'writesEnabled'>
  /** Shows the card on the island, or clears it with null. Throws when it can't. */
  present(card: ConnectorWriteCard | null): void
  /** The spoken name of the tool's service. */
  serviceName(service: string, toolName: string): string
  timeoutMs?: number
  now?: () => number
}

interface Decided {
  decision: WriteDecision
  args: JsonObject
}

interface PendingWrite {
  card: ConnectorWriteCard
  request: ConnectorWriteRequest
  resolve(decided: Decided): void
  timer: NodeJS.Timeout
  edits: number
}

export type EditResult = { ok: true; card: ConnectorWriteCard } | { ok: false; error: string }

const refused = (error: string): EditResult => ({ ok: false, error })

/**
 * Asks the user before anything is written to a connected service. One card is on screen at a time, and only a yes
 * to that card sends its write. Everything else, also every failure, sends nothing.
 */
export class WriteConfirmations implements WriteGate {
  readonly #options: WriteConfirmationsOptions
  readonly #timeoutMs: number
  readonly #now: () => number
  readonly #removeRoute: () => void
  /** The waiting writes by card id, oldest first. The first one is on screen. */
  #pending = new Map<string, PendingWrite>()
  /** The ids of cards that an edit replaced. */
  readonly #replaced = new Map<string, true>()
  #disposed = false

  constructor(options: WriteConfirmationsOptions) {
    this.#options = options
    this.#timeoutMs = Math.max(1, options.timeoutMs ?? WRITE_CONFIRM_TIMEOUT_MS)
    this.#now = options.now ?? Date.now
    this.#removeRoute = options.mailbox.route('connector', this.#answer)
  }

  async confirmWriteArgs(request: ConnectorWriteRequest): Promise<Decided & { approved: boolean }> {
    try {
      const { decision, args } = await this.#decide(request)
      return { approved: decision === 'approved', args, decision }
    } catch {
      return { approved: false, args: request.args, decision: 'no_surface' }
    }
  }

  /**
   * Changes texts of a waiting write, by a list of `WriteFieldEdit`. The changed version gets a card of its own, which
   * waits for a new yes.
   */
  edit(cardId: string, edits: unknown): EditResult {
    const write = this.#pending.get(cardId)
    if (!write)
      return refused(
        this.#replaced.has(cardId) ? 'That version already changed. Answer the new one.' : CLOSED,
      )
    if (this.#hasExpired(write)) return refused(TIMED_OUT)
    if (write.edits >= WRITE_EDIT_MAX)
      return refused('That is a lot of changes. Say no, then ask again with what you want.')
    const changes = listOf(edits)
    if (changes.length === 0 || changes.length > MAX_WRITE_FIELDS) return refused('Nothing to change.')

    let { args } = write.request
    for (const change of changes) {
      try {
        args = applyEdit(args, write.card, change)
      } catch (error) {
        return refused(messageOf(error))
      }
    }
    if (isDeepStrictEqual(args, write.request.args)) return { ok: true, card: structuredClone(write.card) }
    return this.#replace(write, { ...write.request, args }, changes.length)
  }

  /** Closes every waiting write. Nothing is written afterwards. */
  dispose(): void {
    this.#disposed = true
    for (const id of [...this.#pending.keys()]) this.#settle(id, 'closed')
    this.#removeRoute()
  }

  #decide(request: ConnectorWriteRequest): Promise<Decided> {
    const { args, signal } = request
    if (this.#disposed || signal?.aborted) return Promise.resolve({ decision: 'closed', args })
    if (!this.#options.store.writesEnabled(request.connectionId))
      return Promise.resolve({ decision: 'writes_off', args })
    if (standingApprovesWrite(request)) return Promise.resolve({ decision: 'approved', args })

    const own = { ...request, args: structuredClone(args) }
    return new Promise((resolve) => {
      const finish = (decided: Decided) => {
        signal?.removeEventListener('abort', stop)
        resolve(decided)
      }
      const stop = () => {
        // An edit may have given the write another card.
        const write = [...this.#pending.values()].find((each) => each.resolve === finish)
        if (write) this.#settle(write.card.id, 'closed')
      }
      signal?.addEventListener('abort', stop, { once: true })

      const card = this.#cardOf(own)
      const timer = this.#startTimer(card.id)
      this.#pending.set(card.id, { card, request: own, resolve: finish, timer, edits: 0 })
      if (this.#postQuestion(card)) this.#presentFirst(card.id)
      else this.#settle(card.id, 'no_surface')
    })
  }

  /** The route of the mailbox, and the only way in which a card is approved. */
  readonly #answer: MailboxRoute = ({ taskId }, answer: MailboxMessage) => {
    const { id } = mailboxTaskRef(taskId)
    const write = this.#pending.get(id)
    const not = (detail: string) => ({ delivered: false, detail })
    if (!write) return not(CLOSED)
    if (answer.source !== 'user') return not('Only you can approve a write.')
    if (!this.#isFirst(id)) return not('That request is not the one on screen. Nothing was written.')
    // The page has read the user's words.
    const reply = choiceNamed(answer.text, WRITE_CONFIRM_OPTIONS)
    if (!reply) return not('Say yes or no.')
    if (this.#hasExpired(write)) return not(TIMED_OUT)
    this.#settle(id, reply === 'Yes' ? 'approved' : 'declined')
    return { delivered: true, detail: reply === 'Yes' ? 'Going ahead.' : "Okay, I won't." }
  }

  #cardOf(request: ConnectorWriteRequest, edited = false): ConnectorWriteCard {
    return buildCard({
      id: randomUUID(),
      request,
      service: this.#options.serviceName(request.service, request.toolName),
      edited,
      expiresAt: this.#now() + this.#timeoutMs,
    })
  }

  #startTimer(id: string): NodeJS.Timeout {
    return setTimeout(() => this.#settle(id, 'timeout'), this.#timeoutMs).unref()
  }

  /** Returns true after closing a write whose time is over. Timers stand still while the computer sleeps. */
  #hasExpired({ card }: PendingWrite): boolean {
    if (this.#now() < card.expiresAt) return false
    this.#settle(card.id, 'timeout')
    return true
  }

  #isFirst(id: string): boolean {
    return this.#pending.keys().next().value === id
  }

  #postQuestion(card: ConnectorWriteCard, replaces?: string): boolean {
    try {
      this.#options.mailbox.post({
        taskId: card.taskId,
        source: 'connector',
        kind: 'question',
        text: `${card.action} in ${card.service}? ${card.summary}`,
        options: WRITE_CONFIRM_OPTIONS,
        data: { card, ...(replaces && { edited: true, replaces }) },
      })
      return true
    } catch {
      return false
    }
  }

  /** Shows the card if it is the first in line. */
  #presentFirst(id: string): void {
    const write = this.#pending.get(id)
    if (!write || !this.#isFirst(id)) return
    try {
      this.#options.present(structuredClone(write.card))
    } catch {
      this.#settle(id, 'no_surface')
    }
  }

  #presentNext(): void {
    const next = this.#pending.keys().next().value
    if (next !== undefined) {
      this.#presentFirst(next)
      return
    }
    try {
      this.#options.present(null)
    } catch {
      // The island is gone, and the card with it.
    }
  }

  #settle(id: string, decision: WriteDecision): void {
    const write = this.#pending.get(id)
    if (!write) return
    const wasOnScreen = this.#isFirst(id)
    this.#pending.delete(id)
    clearTimeout(write.timer)
    this.#closeTask(id, RESULT_LINES[decision] ?? 'Closed. Nothing was written.', { decision })
    if (wasOnScreen) this.#presentNext()
    write.resolve({ decision, args: write.request.args })
  }

  /** A mailbox that fails never changes what was decided. */
  #closeTask(id: string, line: string, data: JsonObject): void {
    try {
      this.#options.mailbox.closeTask(mailboxTaskId('connector', id), line, { data })
    } catch {}
  }

  #replace(write: PendingWrite, request: ConnectorWriteRequest, changed: number): EditResult {
    const old = write.card
    const card = this.#cardOf(request, true)
    const next = { ...write, card, request, timer: this.#startTimer(card.id), edits: write.edits + 1 }
    clearTimeout(write.timer)
    setNewest(this.#replaced, old.id, true, MAX_REPLACED)
    // The new card takes the old one's place in line.
    this.#pending = new Map(
      [...this.#pending].map(([id, each]) => (each === write ? [card.id, next] : [id, each])),
    )
    this.#closeTask(old.id, 'Changed. Nothing was written yet; the new version waits for your yes.', {
      decision: 'edited',
      replacedBy: card.id,
      lateAnswer: 'That version changed. Say yes or no to the new one.',
    })
    if (!this.#postQuestion(card, old.id)) {
      this.#settle(card.id, 'no_surface')
      return refused('Jarn could not show the changed version. Nothing was written.')
    }
    this.#presentFirst(card.id)
    console.log(
      `[jarn-connectors] write edited: ${card.service} ${card.action} (${countOf(changed, 'field')}, edit ${next.edits})`,
    )
    return { ok: true, card: structuredClone(card) }
  }
}

/** Returns the arguments with one change of the user. Throws with a sentence for the user. */
function applyEdit(args: JsonObject, card: ConnectorWriteCard, change: unknown): JsonObject {
  const { path, value } = asObject(change) ?? {}
  const field = card.fields.find((each) => each.editable && isDeepStrictEqual(each.path, path))
  if (!field) throw new Error('That field cannot be changed here.')
  if (typeof value !== 'string') throw new Error('Only text can go in that field.')
  const text = value.replaceAll('\0', '')
  if (text.length > WRITE_EDIT_MAX_CHARS) throw new Error('That text is too long for this card.')
  if (!text.trim()) throw new Error('That field cannot be empty. Say no to skip the change.')
  return setAt(args, field.path, text)
}
