import { randomUUID } from 'node:crypto'
import {
  MAILBOX_KINDS,
  type MailboxDelivery,
  type MailboxKind,
  type MailboxMessage,
  type MailboxPost,
  type MailboxSource,
  mailboxTaskRef,
} from '../../shared/mailbox/messages.ts'
import { clamp } from '../../shared/util/clamp.ts'
import { cutCharsSafe } from '../../shared/util/cut-text.ts'
import { numberOr, textOr } from '../../shared/util/json.ts'
import { createListeners } from '../../shared/util/listeners.ts'
import { messageOf } from '../../shared/util/message-of.ts'
import { inReadingOrder } from '../../shared/util/reading-order.ts'
import { MailboxFile } from './mailbox-file.ts'
import { persistable, shapeText, validate } from './message-rows.ts'

export const MAILBOX_TASK_CAP = 100
export const MAILBOX_TASK_LIMIT = 200
export const MAILBOX_TTL_MS = 14 * 86_400_000
const LONGEST_WAIT_MS = 86_400_000
const MAX_LATE_ANSWER_CHARS = 300
const MAX_ERROR_CHARS = 300
const MAX_DETAIL_CHARS = 400

/** Passes the user's answer to the side that asked. Resolves when it was taken or refused. */
export type MailboxRoute = (
  question: MailboxMessage,
  answer: MailboxMessage,
) => MailboxDelivery | Promise<MailboxDelivery>

export interface MailboxAnswer extends MailboxDelivery {
  /** The stored answer, or null when nothing was stored. */
  message: MailboxMessage | null
}

export interface MailboxWait {
  /** Also returns a message that is stored already, if its `seq` is higher. */
  afterSeq?: number
  /** Without it the wait ends at the next timer turn. */
  timeoutMs?: number
  signal?: AbortSignal
}

export interface TaskMailboxOptions {
  /** Without it nothing is saved. */
  storagePath?: string
  /** The account that is signed in. */
  account?: () => string | undefined
  now?: () => number
  /** The messages kept for each task. */
  cap?: number
  taskLimit?: number
  ttlMs?: number
}

interface Waiter {
  taskId: string
  kinds: readonly MailboxKind[]
  settle(message: MailboxMessage | null): void
}

/**
 * The questions, answers, notes and results that pass between work out of the user's sight and the user. Only a
 * task's owner asks and ends it; `answer` passes the user's reply on. Callers get copies of the stored messages.
 */
export class TaskMailbox {
  readonly #file: MailboxFile | undefined
  readonly #account: () => string | undefined
  readonly #now: () => number
  readonly #cap: number
  readonly #taskLimit: number
  readonly #ttlMs: number
  readonly #routes = new Map<MailboxSource, MailboxRoute>()
  readonly #waiters = new Set<Waiter>()
  readonly #listeners = createListeners<[MailboxMessage]>('task mailbox')
  /** In the order of `seq`. */
  #messages: MailboxMessage[] = []
  #nextSeq = 1
  #disposed = false

  constructor({
    storagePath,
    account = () => undefined,
    now = Date.now,
    cap = MAILBOX_TASK_CAP,
    taskLimit = MAILBOX_TASK_LIMIT,
    ttlMs = MAILBOX_TTL_MS,
  }: TaskMailboxOptions = {}) {
    this.#file = storagePath === undefined ? undefined : new MailboxFile(storagePath)
    this.#account = account
    this.#now = now
    this.#cap = cap
    this.#taskLimit = taskLimit
    this.#ttlMs = ttlMs
  }

  /** Reads the stored messages, and closes the questions of asks that ended with the last run. Call it first. */
  load(): void {
    this.#messages = this.#file?.read() ?? []
    this.#nextSeq = (this.#messages.at(-1)?.seq ?? 0) + 1
    this.#pruneExpired()
    for (const { id, taskId } of this.#openLive()) {
      if (mailboxTaskRef(taskId).owner !== 'engine') continue
      const text = 'Jarn restarted before this question was answered.'
      this.#messages.push(
        this.#stamp({ taskId, source: 'system', kind: 'result', text, data: { questionId: id } }),
      )
    }
    if (this.#messages.length > 0) this.#persist()
  }

  /** Throws when the mailbox is closed, the message is malformed, or its source may not post it. */
  post(input: MailboxPost): MailboxMessage {
    if (this.#disposed) throw new Error('The task mailbox is closed.')
    const message = this.#stamp(input)
    const { taskId, source, kind } = message
    const { owner } = mailboxTaskRef(taskId)
    if (!owner)
      throw new Error('A mailbox task id names its owner: engine:, background:, delegated: or connector:.')
    if ((kind === 'question' || kind === 'result') && source !== owner)
      throw new Error(`Only the ${owner} side may post a ${kind} for a ${owner} task.`)
    const mayAnswer = source === owner || source === 'system' || (source === 'user' && owner === 'engine')
    if (kind === 'answer' && !mayAnswer) throw new Error('Answer a task through answer(), which delivers it.')
    return this.#insert(message)
  }

  /** Returns the task's messages, oldest first; with `limit`, only the last ones. */
  list(
    taskId: string,
    {
      kinds = [],
      afterSeq = 0,
      limit,
    }: { kinds?: readonly MailboxKind[]; afterSeq?: number; limit?: number } = {},
  ): MailboxMessage[] {
    const found = this.#messages.filter(
      (message) =>
        message.taskId === taskId &&
        message.seq > afterSeq &&
        (kinds.length === 0 || kinds.includes(message.kind)),
    )
    const count = Math.trunc(limit ?? 0)
    return structuredClone(count > 0 ? found.slice(-count) : found)
  }

  /** Resolves with the task's first new message of one of these kinds, or with null. */
  waitFor(
    taskId: string,
    kinds: readonly MailboxKind[],
    { afterSeq, timeoutMs, signal }: MailboxWait = {},
  ): Promise<MailboxMessage | null> {
    const wanted = MAILBOX_KINDS.filter((kind) => kinds.includes(kind))
    if (wanted.length === 0 || this.#disposed || signal?.aborted) return Promise.resolve(null)
    const [stored] = afterSeq === undefined ? [] : this.list(taskId, { kinds: wanted, afterSeq })
    if (stored) return Promise.resolve(stored)

    return new Promise((resolve) => {
      const abort = () => waiter.settle(null)
      const waiter: Waiter = {
        taskId,
        kinds: wanted,
        settle: (message) => {
          clearTimeout(timer)
          signal?.removeEventListener('abort', abort)
          this.#waiters.delete(waiter)
          resolve(message)
        },
      }
      const timer = setTimeout(abort, clamp(numberOr(timeoutMs, 0), 0, LONGEST_WAIT_MS))
      timer.unref()
      signal?.addEventListener('abort', abort, { once: true })
      this.#waiters.add(waiter)
    })
  }

  /** Stores the reply to the task's newest open question and passes it to the side that asked. */
  async answer(taskId: string, text: string, source: MailboxSource = 'user'): Promise<MailboxAnswer> {
    const reply = shapeText(text)
    if (!reply) return { delivered: false, detail: 'Enter an answer.', message: null }
    if (this.#disposed) return { delivered: false, detail: 'The task mailbox is closed.', message: null }
    const question = this.#openLive(taskId).at(-1)
    if (!question) return { delivered: false, detail: this.#whyClosed(taskId), message: null }

    const answer = this.#insert(this.#stamp({ taskId, source, kind: 'answer', text: reply }))
    const route = this.#routes.get(question.source)
    if (!route) {
      const detail =
        question.source === 'delegated'
          ? 'Recorded, but a Claude Code or Codex session cannot take an answer from Jarn yet. Answer it in its terminal.'
          : `Recorded, but ${question.source} tasks cannot take answers yet.`
      return { delivered: false, detail, message: answer }
    }

    let { delivered, detail } = await deliver(route, structuredClone(question), answer)
    const row = this.#messages.find(({ id }) => id === answer.id)
    if (row) row.data = { ...row.data, delivered }
    if (!delivered && question.answeredBy === source && (this.#lastResult(taskId)?.seq ?? 0) < question.seq) {
      delete question.answeredBy
      detail += ' The question is still open.'
    }
    this.#persist()
    return { delivered, detail, message: structuredClone(row ?? answer) }
  }

  /** Posts the task's result as its owner, which closes its questions. */
  closeTask(
    taskId: string,
    result = 'Finished.',
    more: Pick<MailboxPost, 'account' | 'data'> = {},
  ): MailboxMessage {
    const source = mailboxTaskRef(taskId).owner ?? 'system'
    return this.post({ taskId, source, kind: 'result', text: result, ...more })
  }

  /** Whether the account that is signed in may see the message. */
  isOwn({ account }: MailboxMessage): boolean {
    return account === undefined || account === this.#account()
  }

  /** The account's questions without an answer or a later result, of one task or of all. */
  openQuestions(taskId?: string): MailboxMessage[] {
    return structuredClone(this.#openLive(taskId).filter((message) => this.isOwn(message)))
  }

  /** Deletes what the account has there, or only what these tasks have posted, except for open questions. */
  erase(taskIds?: readonly string[]): void {
    const open = new Set(this.#openLive())
    this.#messages = this.#messages.filter(
      (message) =>
        open.has(message) || !this.isOwn(message) || (taskIds && !taskIds.includes(message.taskId)),
    )
    this.#persist()
  }

  /** Sets the one route for answers to this source's questions. Returns a function that removes it. */
  route(source: MailboxSource, route: MailboxRoute): () => void {
    this.#routes.set(source, route)
    return () => {
      if (this.#routes.get(source) === route) this.#routes.delete(source)
    }
  }

  /** Calls the listener with every message that is stored from now on. Returns an unsubscribe function. */
  subscribe(listener: (message: MailboxMessage) => void): () => void {
    return this.#listeners.add((message) => listener(structuredClone(message)))
  }

  dispose(): void {
    this.#disposed = true
    for (const waiter of [...this.#waiters]) waiter.settle(null)
  }

  #stamp(input: MailboxPost): MailboxMessage {
    const message = validate({
      ...input,
      // A result stays as it is, since its owner compares it with the next one.
      text: input.kind === 'question' ? inReadingOrder(input.text) : input.text,
      // A coding agent in a terminal belongs to no account.
      account:
        input.account ?? (mailboxTaskRef(input.taskId).owner === 'delegated' ? undefined : this.#account()),
      id: randomUUID(),
      at: this.#now(),
      seq: this.#nextSeq,
    })
    if (!message) throw new Error('A mailbox message needs a task id, a source, a kind and a text.')
    this.#nextSeq += 1
    return message
  }

  #insert(message: MailboxMessage): MailboxMessage {
    if (message.kind === 'answer') {
      const question = this.#openLive(message.taskId).at(-1)
      if (question) {
        question.answeredBy = message.source
        message.data = { ...message.data, questionId: question.id }
      }
    }
    this.#messages.push(message)
    this.#pruneExpired()
    this.#trimTask(message.taskId)
    const kept = new Set(this.#tasksByActivity().slice(0, this.#taskLimit))
    this.#messages = this.#messages.filter(({ taskId }) => kept.has(taskId))
    this.#persist()

    const copy = structuredClone(message)
    for (const waiter of [...this.#waiters]) {
      if (waiter.taskId === copy.taskId && waiter.kinds.includes(copy.kind))
        waiter.settle(structuredClone(copy))
    }
    this.#listeners.emit(copy)
    return copy
  }

  /** The stored rows of the open questions. */
  #openLive(taskId?: string): MailboxMessage[] {
    const closedAt = new Map<string, number>()
    for (const message of this.#messages)
      if (message.kind === 'result') closedAt.set(message.taskId, message.seq)
    return this.#messages.filter(
      (message) =>
        message.kind === 'question' &&
        !message.answeredBy &&
        (taskId === undefined || message.taskId === taskId) &&
        message.seq > (closedAt.get(message.taskId) ?? 0),
    )
  }

  #lastResult(taskId: string): MailboxMessage | undefined {
    return this.#messages.findLast((message) => message.taskId === taskId && message.kind === 'result')
  }

  #whyClosed(taskId: string): string {
    const result = this.#lastResult(taskId)
    if (!result) return 'That task has no open question.'
    const line = cutCharsSafe(textOr(result.data?.lateAnswer, ''), MAX_LATE_ANSWER_CHARS)
    return line || 'That task already finished.'
  }

  /** The ids of all tasks, the most recently active first. */
  #tasksByActivity(): string[] {
    return [...new Set(this.#messages.map(({ taskId }) => taskId).reverse())]
  }

  /** Drops the tasks whose last message has expired. */
  #pruneExpired(): void {
    const last = new Map(this.#messages.map(({ taskId, at }) => [taskId, at]))
    const oldest = this.#now() - this.#ttlMs
    this.#messages = this.#messages.filter(({ taskId }) => last.get(taskId)! >= oldest)
  }

  /** Drops the task's oldest progress notes first, and then its oldest messages. */
  #trimTask(taskId: string): void {
    const messages = this.#messages.filter((message) => message.taskId === taskId)
    const isNote = ({ kind }: MailboxMessage) => kind === 'progress'
    const leastNeeded = [...messages.filter(isNote), ...messages.filter((message) => !isNote(message))]
    const dropped = new Set(leastNeeded.slice(0, Math.max(0, messages.length - this.#cap)))
    if (dropped.size > 0) this.#messages = this.#messages.filter((message) => !dropped.has(message))
  }

  #persist(): void {
    while (this.#file && !this.#file.save(this.#messages.filter(persistable))) {
      const stored = new Set(this.#messages.filter(persistable).map(({ taskId }) => taskId))
      const leastActive = this.#tasksByActivity().findLast((taskId) => stored.has(taskId))
      this.#messages = this.#messages.filter(({ taskId }) => taskId !== leastActive)
    }
  }
}

async function deliver(
  route: MailboxRoute,
  question: MailboxMessage,
  answer: MailboxMessage,
): Promise<MailboxDelivery> {
  try {
    const { delivered, detail } = await route(question, structuredClone(answer))
    const line = cutCharsSafe(detail ?? '', MAX_DETAIL_CHARS)
    return { delivered: !!delivered, detail: line || (delivered ? 'Delivered.' : 'Not delivered.') }
  } catch (error) {
    return { delivered: false, detail: cutCharsSafe(messageOf(error), MAX_ERROR_CHARS) || 'Not delivered.' }
  }
}
