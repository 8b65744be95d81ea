/*
 * Ties the controller's asks to stored work sessions. `ridesRunningTask` may first note that an
 * ask continues the running task, then `ensureTaskSession` joins the open session or creates one,
 * and `sessionRecordTurn` appends the finished ask to it. Without a session nothing is recorded.
 * Recording also feeds the task ledger, the user model, the recent task and the page's memory, in
 * that order. The current session is held here as well as in the store, so a live voice
 * conversation can return to one that the store has paused.
 */
import { stripLeadFiller } from '../../../../shared/asks/lead-ins.ts'
import { scanKnownAlias } from '../../../../shared/asks/mentions/apps.ts'
import { maskToldSecretsForUser } from '../../../../shared/memory/looks-secret.ts'
import { plainReply } from '../../../../shared/replies/plain-reply.ts'
import { BARE_DEIXIS_RE } from '../../../../shared/replies/short-lines.ts'
import { extractUrlsFromText } from '../../../../shared/speech/urls.ts'
import { MODEL_MEMORY_LABEL } from '../../../shared/memory/recall/blocks.ts'
import { classifyAsk } from '../../../shared/memory/recall/lanes.ts'
import { dashboardOf } from '../../../shared/projects/dashboards.ts'
import type { ProjectRef } from '../../../shared/projects/names.ts'
import { isFollowOn, joinsOpenSession } from '../../../shared/work-sessions/follow-on.ts'
import { repliedFromModelMemory } from '../../../shared/work-sessions/reply-source.ts'
import type { SessionTurn, TurnDetails, WorkSession } from '../../../shared/work-sessions/session.ts'
import type { SessionStore } from '../../../shared/work-sessions/session-store.ts'
import { lastAskOf, progressAfter } from '../../../shared/work-sessions/task-progress.ts'
import type { CurrentTask } from '../current-task.ts'
import type { TurnMemory } from './memory-interfaces.ts'
import { type RecentTaskRecord, recentTaskOf } from './recent-task.ts'

const PROMPT_MAX = 200
const OUTCOME_MAX = 250
/**
 * Shortens an outcome that the turn has already cut to `OUTCOME_MAX`.
 */
const REMEMBERED_OUTCOME_MAX = 140
const UNFINISHED_ASKS_MAX = 3
/**
 * Needs a mark after the "yes": "Yes, go ahead and send it" matches, "yes go ahead" doesn't.
 */
const GO_AHEAD_RE = /^yes\s*[.,—-]\s*go ahead\b/i

/** Empty for a reply that names no subject; the session then keeps the one it has. */
function deriveTurnSubject(prompt: string): string {
  const text = prompt.trim()
  if (GO_AHEAD_RE.test(text) || plainReply(text) === 'yes' || BARE_DEIXIS_RE.test(text)) return ''
  // An ask that is nothing but filler keeps its full text, so the subject doesn't end up empty.
  return (stripLeadFiller(text) || text).slice(0, PROMPT_MAX)
}

const mentionsIn = (ask: string) => ({
  app: scanKnownAlias(ask)?.alias ?? '',
  url: extractUrlsFromText(ask, 1)[0]?.url ?? '',
})

/**
 * Caps apps, links and actions, but passes memories whole. Empty lists are left out, so spreading
 * the result adds no empty fields to the turn.
 */
function boundedDetails(details: TurnDetails): TurnDetails {
  const apps = details.apps?.filter(Boolean).slice(0, 6)
  const links = details.links?.slice(0, 5)
  const actions = details.actions?.slice(0, 8)
  return Object.fromEntries(
    Object.entries({ apps, links, actions, memories: details.memories }).filter(([, list]) => list?.length),
  )
}

/** Decides which work session an ask belongs to, and records the finished ask as a turn of it. */
export class TaskSessions {
  session: WorkSession | null = null
  recentTask: RecentTaskRecord | null = null
  /** The project of the freshest coding-agent session. */
  sessionProject: ProjectRef | null = null
  /** Identifies the live voice conversation that the next voice ask comes from. */
  conversationKey: string | null = null

  readonly #task: CurrentTask
  readonly #store: SessionStore
  readonly #memory: TurnMemory
  #lastVoiceConversationKey: string | null = null
  #askRidesRunningTask = false
  #follows = false
  /**
   * Run and prompt of the turn recorded last, which keeps a second report of the same ask out of
   * the session.
   */
  #sessionTurnKey = ''
  /** False once the account has changed or memory was wiped since the ask began. */
  #ownsMemory = () => true

  constructor(task: CurrentTask, store: SessionStore, memory: TurnMemory) {
    this.#task = task
    this.#store = store
    this.#memory = memory
  }

  /** Whether a new ask continues the running task. The next `ensureTaskSession` takes the result into account. */
  ridesRunningTask(ask: string): boolean {
    // The store may still have an active session when none is held here.
    const open = this.session ?? this.#store.getActive()
    this.#askRidesRunningTask =
      this.#task.active && open !== null && isFollowOn(ask, open, { ...mentionsIn(ask), liveTurn: true })
    return this.#askRidesRunningTask
  }

  /** An ask that `follows` another is a part of the open session, whatever it says. */
  ensureTaskSession({ chipTap = false, follows = false } = {}): void {
    const { ask, source } = this.#task
    const store = this.#store
    // Taken as the ask starts, so that the check at recording time covers everything that happened
    // in between.
    this.#ownsMemory = this.#memory.memoryMutationOwnership()
    this.#follows = follows
    const liveTurn = this.#askRidesRunningTask
    // Used up by this ask; otherwise the next one would also count as riding the running task.
    this.#askRidesRunningTask = false
    const liveConversation =
      source === 'voice' &&
      this.conversationKey !== null &&
      this.conversationKey === this.#lastVoiceConversationKey &&
      this.session !== null &&
      this.session.status !== 'archived'
    // Must come after the comparison above. Set earlier, the key would equal itself and a new
    // conversation would pass for the live one.
    if (source === 'voice') this.#lastVoiceConversationKey = this.conversationKey

    const active = store.getActive()
    // Within a live conversation a paused session can be taken up again. Otherwise only the
    // store's active session is open to join.
    const open = liveConversation ? this.session : active?.status === 'active' ? active : null
    const context = { ...mentionsIn(ask), liveTurn, liveConversation, chipTap, follows }
    // Null, whether from a refused join or from `setActive`, leads on to a new session below.
    this.session = open && joinsOpenSession(ask, open, context) ? store.setActive(open.id) : null
    if (this.session) return
    if (open && open.id === active?.id) store.pauseActive()
    this.session = store.create(maskToldSecretsForUser(this.#task.shownAsk))
  }

  /** The ids of the asks that were left undone, the latest first. */
  unfinishedAsks(): string[] {
    return this.#store.unfinishedTasks().slice(0, UNFINISHED_ASKS_MAX).map(lastAskOf)
  }

  /** Records one turn for each run and prompt. An ask whose question is still open has not failed, but isn't done. */
  sessionRecordTurn(
    outcome: string,
    ok: boolean,
    { isOpen = !ok, ...details }: TurnDetails & { isOpen?: boolean } = {},
  ): void {
    const { runId, userAsk, taskAskId, earlierAskIds } = this.#task
    // Masked before it is cut, since a secret clipped at the limit might no longer be recognised.
    const prompt = maskToldSecretsForUser(userAsk).slice(0, PROMPT_MAX)
    const key = `${runId}::${prompt}`
    // Run 7 with "book a table" gives "7::book a table". A second report of it is ignored, while
    // the same words in run 8 make a new turn.
    if (!this.session || !prompt || key === this.#sessionTurnKey) return
    this.#sessionTurnKey = key

    const bounded = boundedDetails(details)
    const route = this.#task.routeOf() || (details.askId ? 'loop' : '')
    // Only a route of "loop", or one that starts with "loop:", gets an `askId`; the id the caller
    // gave goes before the task's own.
    const turn: SessionTurn = {
      id: taskAskId || crypto.randomUUID(),
      at: Date.now(),
      prompt,
      outcome: outcome.slice(0, OUTCOME_MAX),
      ok,
      subject: deriveTurnSubject(prompt),
      urls: [...new Set(bounded.links?.map(({ url }) => url))],
      app: bounded.apps?.[0] ?? '',
      route,
      ...(earlierAskIds.length > 0 && { earlierAskIds: [...earlierAskIds] }),
      ...(this.#follows && { follows: true }),
      ...(/^loop(?::|$)/.test(route) && { askId: details.askId ?? taskAskId }),
      ...bounded,
    }
    const sessionId = this.session.id
    this.session = this.#store.appendTurn(sessionId, turn) ?? this.session
    // `isOpen` defaults to the opposite of `ok`, so a failed turn stays unfinished. A caller can
    // pass `ok` and `isOpen` both true for an ask that awaits an answer.
    this.#noteProgress(sessionId, turn, !isOpen)
    this.#memory.reflection.noteUserModelTurn({
      sessionId,
      prompt,
      outcome: turn.outcome,
      ok,
      app: turn.app,
      route,
      at: turn.at,
    })
    // Such an ask leaves `recentTask` as it was and writes no outcome to memory, though its turn
    // is already in the session.
    if (classifyAsk(prompt) === 'recent') return
    this.recentTask = recentTaskOf({
      runId,
      ask: prompt,
      outcome,
      ok,
      at: turn.at,
      url: turn.urls.at(-1),
      app: turn.app,
    })
    if (this.#ownsMemory()) this.#rememberOutcome(turn, sessionId)
  }

  /** Removes the session that was opened for an ask which leaves no record. Its title quotes the ask. */
  discardIfEmpty(): void {
    // Without a session the count is undefined, which also returns here. A session that has turns
    // is kept.
    if (this.session?.turnCount !== 0) return
    this.#store.remove(this.session.id)
    this.session = null
  }

  retitle(summary: string | undefined): void {
    // Falls back to the session's own summary. A blank title changes nothing.
    const title = (summary ?? this.session?.summary)?.trim()
    if (this.session && title) this.#store.retitle(this.session.id, title)
  }

  noteStopped(): void {
    // The record may belong to an earlier run, which this stop must not mark. A marked record
    // gives an empty voice line.
    if (this.recentTask?.runId === this.#task.runId) this.recentTask.stoppedByUser = true
    this.#store.pauseActive()
  }

  leaveSession(): void {
    this.#memory.reflection.endThread('task replaced')
    this.#store.pauseActive()
    this.session = null
  }

  resetForAccount(): void {
    // Needs the session's id, so it runs before the session is cleared.
    this.#memory.reflection.resetUserModelForAccount(this.session ? [this.session.id] : [])
    this.#store.pauseActive()
    this.session = null
    this.recentTask = null
    this.sessionProject = null
    this.conversationKey = null
    this.#lastVoiceConversationKey = null
    this.#sessionTurnKey = ''
  }

  #noteProgress(sessionId: string, { prompt, outcome }: SessionTurn, isDone: boolean): void {
    const { taskAskId: askId, sentToLoop } = this.#task
    // An ask that never reached the loop leaves the ledger alone.
    if (!sentToLoop) return
    const ended = { askId, continues: sentToLoop.continues, prompt, outcome, isDone }
    const ledger = progressAfter(ended, this.#store.unfinishedTasks())
    if (ledger) this.#store.updateTaskLedger(sessionId, ledger)
  }

  #rememberOutcome({ prompt, outcome, ok, urls, route }: SessionTurn, threadId: string): void {
    const memory = this.#memory
    // Prefers the latest dashboard address with a project over a later ordinary page: for a
    // dashboard followed by a help page, the dashboard is taken. Without one, the last address
    // serves.
    const url = urls.findLast((address) => dashboardOf(address)?.project) ?? urls.at(-1)
    const project = memory.projects.resolveProject({ url, session: this.sessionProject })?.name
    if (url && project) memory.projects.noteVisited(url, project)
    // A failure reads: Asked "book a table", did not finish: no free slot. A reply that came from
    // the model's own memory is labelled as such.
    memory.remember({
      kind: ok ? 'outcome' : 'failure',
      text: `Asked "${prompt}", ${ok ? '' : 'did not finish: '}${outcome.slice(0, REMEMBERED_OUTCOME_MAX)}`,
      entities: { url, project },
      outcome: ok ? 'ok' : 'fail',
      source: 'task',
      sourceLabel: repliedFromModelMemory(route) ? MODEL_MEMORY_LABEL : undefined,
      threadId,
    })
  }
}
