import type { LoopRequest, PageAnswer, PageOffer, PendingConfirm } from '../../../../shared/loop/request.ts'
import type { Situation, ThreadEntry } from '../../../../shared/loop/situation.ts'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { fitSituationBytes } from '../../loop/fitting/fit-situation.ts'
import { withShortTexts } from '../../loop/history/thread-entry.ts'
import { meansOf } from '../../loop/policy/means.ts'
import { routesOf } from '../../loop/policy/routes.ts'
import { DEFAULT_BUDGET } from '../../loop/turn/budget.ts'
import { ABORTED, unlessAborted } from '../../loop/turn/stops.ts'
import { bareSituation } from '../../situation/bare-situation.ts'
import { withTasks } from '../../tools/delegate/tasks-in-thread.ts'
import type { HostDeps } from './deps.ts'

/** Tells the planner about the card that is still open, which the action log may not show yet. */
function addPendingConfirm(situation: Situation, pending: PendingConfirm): void {
  const { askId, destination, preview, question } = pending
  situation.ask = { ...situation.ask, pending_confirm: pending, follows: situation.ask.follows ?? askId }
  if (situation.thread.some(({ ask_id }) => ask_id === askId)) return
  situation.thread.push({
    ask_id: askId,
    at: situation.now,
    said: '',
    status: 'running',
    steps: [
      {
        tool: 'computer',
        ...(destination && { target: destination }),
        state: 'awaiting_confirm',
        ...(preview && { sent: preview }),
      },
    ],
    outputs: [],
    ...(question && { question }),
  })
}

/** The action log holds only the loop's asks, and the user may refer to any. */
function addPageAnswers(
  { thread }: Situation,
  answers: readonly PageAnswer[],
  tasks: readonly BackgroundTask[],
): void {
  const entries = answers.map(
    ({ askId, said, answer, listed, at }): ThreadEntry => ({
      ask_id: askId,
      at: new Date(at).toISOString(),
      said,
      status: 'done',
      steps: listed ? [{ tool: 'service', state: 'verified', read: wrapUntrusted('service', listed) }] : [],
      outputs: [],
      answer,
    }),
  )
  thread.push(...withTasks(entries, tasks))
  thread.sort((a, b) => a.at.localeCompare(b.at))
}

/** The action log doesn't hold what the page offered below an answer. */
function addOffer({ thread }: Situation, { askId, line }: PageOffer): void {
  const answered = thread.find(({ ask_id }) => ask_id === askId)
  if (answered) answered.question = line
}

/** What was left undone may lie further back than the thread. */
function addUnfinished({ thread }: Situation, unfinished: readonly ThreadEntry[]): void {
  const isShown = (id: string) => thread.some(({ ask_id }) => ask_id === id)
  thread.unshift(...unfinished.filter(({ ask_id }) => !isShown(ask_id)).map(withShortTexts))
  thread.sort((a, b) => a.at.localeCompare(b.at))
}

/** Memory records the asks that the thread lists too, with fewer details. */
function dropThreadFromMemory(situation: Situation): void {
  const { thread, memory } = situation
  situation.memory = memory.filter(
    ({ text }) => !thread.some(({ said }) => text.startsWith(`Asked "${said}", `)),
  )
}

/** Builds the Situation that the planner receives. An ask that is stopped meanwhile gets an empty one at once. */
export async function askSituation(
  deps: HostDeps,
  request: LoopRequest,
  signal: AbortSignal,
): Promise<Situation> {
  const { ask_id, said, via, pending_confirm, page_answers, offer } = request
  const tools = Object.keys(deps.loop.tools)
  const situation = signal.aborted
    ? ABORTED
    : await unlessAborted(deps.buildSituation(request, tools), signal)
  if (situation === ABORTED) return bareSituation(ask_id, { said, via }, tools, '')
  if (page_answers) addPageAnswers(situation, deps.log.keptAnswers(page_answers), deps.tasks())
  if (offer) addOffer(situation, offer)
  if (request.style) situation.always = [...request.style, ...(situation.always ?? [])]
  if (request.unfinished) addUnfinished(situation, await deps.log.earlier(request.unfinished).catch(() => []))
  dropThreadFromMemory(situation)
  // The built-in row lists all its tools.
  if (situation.services.every(({ id }) => id === 'built_in'))
    situation.tools = situation.tools.filter((tool) => tool !== 'tools_search')
  if (pending_confirm) addPendingConfirm(situation, pending_confirm)
  situation.means = meansOf(routesOf(situation), deps.loop.budget?.maxMs ?? DEFAULT_BUDGET.maxMs)
  deps.debugDump?.({ ask_id, sessions: situation.sessions, windows: situation.windows })
  return fitSituationBytes(situation)
}
