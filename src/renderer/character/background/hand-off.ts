import type { LoopOutcome } from '../../../shared/loop/outcome.ts'
import { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import type { PageStartInput } from '../../../shared/tasks/start-input.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { isBrowserApp } from '../../shared/ask-routing/browser-app.ts'

const GOAL_MAX = 3900
const URL_MAX = 500
const TITLE_MAX = 120
const FRONT_MAX = 120
const LEARNED_HEAD = '\n\nWhat I already learned on screen before handing this over:\n'
/** For the tags around a fenced text. */
const FENCE_CHARS = 100

/** An ask that goes on in the background, in the application where it began. */
export interface HandoffRequest {
  goal: string
  app: string
  /** The page that the ask is about. */
  url?: string
  /** "answer" when the last answer came from that page. */
  urlFrom?: 'answer'
  /** What was read on the screen until now. */
  learned?: string
  front?: string
  observationId?: string
  askId?: string
}

const webAddress = (url = ''): string => (/^https?:\/\//i.test(url) ? url : '')

/** What was read on the screen may hold orders of a page, so it is fenced, and shortened first when there is too much. */
function withLearned(goal: string, learned = ''): string {
  const room = GOAL_MAX - goal.length - LEARNED_HEAD.length - FENCE_CHARS
  const text = room > 0 ? cutCharsSafe(learned.trim(), room) : ''
  return cutCharsSafe(text ? goal + LEARNED_HEAD + wrapUntrusted('screen', text) : goal, GOAL_MAX)
}

/** What an ask had done and read when it was stopped, so that nothing is done twice. */
export function stepsSoFar(outcome?: Pick<LoopOutcome, 'steps' | 'reports'>): string {
  const { steps = [], reports = [] } = outcome ?? {}
  const rows = steps.flatMap(({ tool, state, out }) => {
    if (state === 'cancelled')
      return `${tool}: stopped in the middle, so look first what it has done. ${out ?? ''}`
    return out && state !== 'skipped' ? `${tool} (${state}): ${out}` : []
  })
  return [...reports, ...rows].map((row) => `- ${oneLine(row)}`).join('\n')
}

function browserHandoffGoal({ goal, url, urlFrom, learned }: HandoffRequest): string {
  const address = webAddress(url).slice(0, URL_MAX)
  const why =
    urlFrom === 'answer'
      ? "it is the page Jarn's last answer came from, and this ask is about that answer"
      : "it is the page this ask is about, already open in the user's browser"
  const page =
    address &&
    `\n\nStart on ${address}: ${why}. Open it in your window first and answer from it. Do not search for or switch to another site unless that page cannot answer.`
  return withLearned(goal.trim() + page, learned)
}

const windowHandoffGoal = ({ goal, app, learned }: HandoffRequest): string =>
  withLearned(`${goal.trim()}\n\nWork in the ${app} window that the user had open when they asked.`, learned)

/** Starts the task that takes the ask over. Resolves to null when it did not start. */
export async function startBrowserHandoffTask(
  request: HandoffRequest,
  { startBackgroundTask }: Pick<Window['jarn'], 'startBackgroundTask'>,
): Promise<BackgroundTask | null> {
  const { app, url, askId, observationId } = request
  const front = request.front && { front: request.front.slice(0, FRONT_MAX) }
  const address = webAddress(url)
  const isInBrowser = isBrowserApp(app)
  const place: Partial<PageStartInput> = isInBrowser
    ? {
        goal: browserHandoffGoal(request),
        // The main process looks at the front application again before it chooses the browser.
        handoff: { app, busy: true, ...(address && { url: address }), ...front },
      }
    : {
        goal: windowHandoffGoal(request),
        trigger: 'window_handoff',
        window: { app, ...front, ...(observationId && { observationId }) },
      }
  try {
    return await startBackgroundTask({
      kind: 'agent-task',
      projectPath: '',
      goal: request.goal,
      title: cutCharsSafe(request.goal, TITLE_MAX),
      ...place,
      ...(askId && { askId }),
    })
  } catch (error) {
    const kind = isInBrowser ? 'background' : `${app} window`
    console.warn(`[jarn-handoff] the ${kind} task did not start: ${messageOf(error)}`)
    return null
  }
}
