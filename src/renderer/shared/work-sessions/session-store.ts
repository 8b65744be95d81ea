import { TITLE_FALLBACK, taskDisplayTitle } from '../../../shared/asks/display-title.ts'
import { PAGE_KEYS } from '../../../shared/kept/page-keys.ts'
import type { SavedNote } from '../../../shared/loop/outcome.ts'
import { MEMORY_LOCAL_SCOPE } from '../../../shared/memory/scope.ts'
import type { PageStorage } from '../memory/store/backing.ts'
import { withoutNotes } from './forgotten-notes.ts'
import { askIdsOf, type SessionTurn, type WorkSession } from './session.ts'
import { memorableTitle, splitMismatchedSessions } from './split.ts'
import { readSessions, writeSessions } from './stored-list.ts'
import {
  ledgerComplete,
  ledgersAfter,
  sameLedger,
  type TaskLedger,
  validateTaskLedger,
  withoutAsks,
} from './task-ledger.ts'
import { cleanNotes, cleanTurn, withTurn } from './turns.ts'

const SESSIONS_KEY = PAGE_KEYS.sessions.at
const ACTIVE_KEY = PAGE_KEYS.activeSession.at
/** "0" switches work sessions off. */
export const SESSIONS_ENABLED_KEY = PAGE_KEYS.sessionsOn.at

/**
 * Each account's work sessions in page storage. It caches nothing, so that several pages can share the list.
 * Nothing is recorded while sessions are switched off or the account is not known yet.
 */
export class SessionStore {
  readonly #storage: PageStorage
  readonly #account: () => string | null | undefined

  /** `account` returns null while nobody is signed in, and undefined until that is known. */
  constructor(storage: PageStorage, account: () => string | null | undefined) {
    this.#storage = storage
    this.#account = account
  }

  /** The newest first. */
  listSessions(): WorkSession[] {
    return this.#account() === undefined ? [] : readSessions(this.#storage, this.#key(SESSIONS_KEY))
  }

  get(id: string | null): WorkSession | null {
    return this.listSessions().find((session) => session.id === id) ?? null
  }

  /** The session that was last made active. It may have been paused since. */
  getActive(): WorkSession | null {
    return this.#sessionsEnabled() ? this.get(this.#readActiveId()) : null
  }

  setActive(id: string): WorkSession | null {
    const session = this.#writable(id)
    return session && this.#activate(session)
  }

  pauseActive(): void {
    const active = this.getActive()
    if (active?.status === 'active') this.#replace({ ...active, status: 'paused' })
  }

  create(firstAsk: string): WorkSession | null {
    if (!this.#sessionsEnabled()) return null
    const [title, now] = [memorableTitle(firstAsk), Date.now()]
    return this.#activate({
      id: crypto.randomUUID(),
      title,
      status: 'active',
      createdAt: now,
      updatedAt: now,
      turns: [],
      summary: '',
      turnCount: 0,
      subject: title,
      lastError: '',
      lastTarget: '',
      urls: [],
      roadmapRef: null,
    })
  }

  /** Works also while sessions are switched off. */
  remove(id: string): void {
    if (this.#account() === undefined) return
    const all = this.listSessions()
    const askIds = all.filter((session) => session.id === id).flatMap(askIdsOf)
    // The parts of a split session all have its tasks.
    this.#writeAll(all.filter((session) => session.id !== id).map((session) => withoutAsks(session, askIds)))
  }

  /** Removes every session of the account, also while sessions are switched off. */
  clear(): void {
    if (this.#account() !== undefined) this.#writeAll([])
  }

  /** Removes the notes, and the asks that did nothing but save them. */
  forgetNotes(notes: readonly SavedNote[]): void {
    const sessions = this.listSessions()
    const kept = sessions.flatMap((session) => withoutNotes(session, notes) ?? [])
    if (kept.some((session, at) => session !== sessions[at]) || kept.length < sessions.length)
      this.#writeAll(kept)
  }

  appendTurn(id: string, turn: Partial<SessionTurn>): WorkSession | null {
    const session = this.#writable(id)
    const updated = session && withTurn(session, cleanTurn(turn))
    return updated && this.#replace(updated) ? updated : null
  }

  /** Returns whether the turn of that ask gained a memory. */
  attachTurnMemories(askId: string, memories: readonly SavedNote[]): boolean {
    const sessions = this.#sessionsEnabled() ? this.listSessions() : []
    const turn = sessions.flatMap(({ turns }) => turns.toReversed()).find((t) => t.askId === askId.trim())
    if (!turn) return false
    const before = turn.memories ?? []
    turn.memories = cleanNotes([...before, ...memories])
    return turn.memories.length > before.length && this.#writeAll(sessions)
  }

  retitle(id: string, text: string): void {
    const session = this.#writable(id)
    const title = taskDisplayTitle(text)
    if (session && title !== TITLE_FALLBACK)
      this.#replace({ ...session, title, subject: title, updatedAt: Date.now() })
  }

  /** Returns whether the active session now holds the ledger. */
  updateTaskLedger(sessionId: string, value: unknown): boolean {
    const ledger = validateTaskLedger(value)
    const session = sessionId === this.#readActiveId() && this.#writable(sessionId)
    const ledgers = ledger && session && ledgersAfter(session, ledger)
    if (!ledger || !session || !ledgers) return false
    this.#replace({ ...session, ...ledgers, updatedAt: Date.now() })
    return sameLedger(this.get(sessionId)?.taskLedger, ledger)
  }

  /** The tasks that were left undone, the latest first. A later session may have gone on with one. */
  unfinishedTasks(): TaskLedger[] {
    const latest = new Map<string, TaskLedger>()
    for (const { taskLedger, parkedTaskLedgers = [], completedTaskLedgers = [] } of this.listSessions())
      for (const ledger of [taskLedger, ...parkedTaskLedgers.toReversed(), ...completedTaskLedgers])
        if (ledger && ledger.revision > (latest.get(ledger.taskId)?.revision ?? -1))
          latest.set(ledger.taskId, ledger)
    return [...latest.values()].filter((ledger) => !ledgerComplete(ledger))
  }

  /** Drops the empty sessions that interrupted asks left behind, and splits those whose turns don't belong together. */
  repairMismatchedSessions(): WorkSession[] {
    if (!this.#sessionsEnabled()) return []
    const [all, activeId] = [this.listSessions(), this.#readActiveId()]
    const used = all.filter(({ id, turns, summary }) => turns.length > 0 || summary.trim() || id === activeId)
    const { sessions, changed } = splitMismatchedSessions(used)
    if (changed || used.length < all.length) this.#writeAll(sessions)
    return sessions
  }

  #key(name: string): string {
    return `${name}.${this.#account() ?? MEMORY_LOCAL_SCOPE}`
  }

  #sessionsEnabled(): boolean {
    return this.#account() !== undefined && this.#storage.getItem(SESSIONS_ENABLED_KEY) !== '0'
  }

  #readActiveId(): string | null {
    return this.#storage.getItem(this.#key(ACTIVE_KEY))
  }

  #writable(id: string): WorkSession | null {
    const session = this.#sessionsEnabled() ? this.get(id) : null
    return session?.status === 'archived' ? null : session
  }

  #activate(session: WorkSession): WorkSession {
    const active = { ...session, status: 'active' as const }
    if (this.#readActiveId() !== session.id) this.pauseActive()
    this.#replace(active)
    try {
      this.#storage.setItem(this.#key(ACTIVE_KEY), session.id)
    } catch {
      // The storage is full. The next ask opens a session of its own.
    }
    return active
  }

  #replace(session: WorkSession): boolean {
    return this.#writeAll([session, ...this.listSessions().filter(({ id }) => id !== session.id)])
  }

  #writeAll(sessions: readonly WorkSession[]): boolean {
    return writeSessions(this.#storage, this.#key(SESSIONS_KEY), sessions)
  }
}
