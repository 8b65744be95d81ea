import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { Effect } from '../../../../shared/loop/plan/vocabulary.ts'
import type { StepResult, StepState } from '../../../../shared/loop/steps.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { UNCLEAR_CHANGE } from '../tool-contract.ts'
import { detectComputerGateDeny, handsSawOutcome, mayHaveCommitted, NEEDS_SIGN_IN } from './hands-output.ts'
import { attemptKey, type Route, routeOf } from './routes.ts'

/** What one step that ran leaves behind for the route policy. */
export interface RouteTry {
  id: string
  route: Route
  key: string
  read: boolean
  state: StepState
  effect?: Effect
  error?: string
  target?: string
  /** The step's work is still going. */
  pending?: true
  /** The hands saw the outcome although a text check of the plan missed. */
  seen?: true
  /** A send or a payment that may have gone through, so another route could repeat it. */
  committed?: true
}

const PENDING_ERRORS = ['still_running', 'still_working', 'session_busy', 'pending']
const SESSION_PENDING_RE = /\bstill (?:running|working|starting|building|installing)\b/i
const GATE_OR_DECLINE =
  /^(?:gate[_-]|blocked|declined|user_declined|service_declined|held|no_answer|needs_confirm|not_asked|capture_off|unread_text)/
/** The ask was interrupted or waits for the user; the route itself did not fail. */
const INTERRUPTIONS = [
  'cancelled',
  'stopped',
  'needs_user',
  'awaiting_choice',
  'ambiguous',
  'needs_name',
  'user_writing',
  'asks_to_close',
  NEEDS_SIGN_IN,
]
const TARGET_ERRORS = [
  'not_found',
  'no_target',
  'stale_id',
  'not_front',
  'focus_failed',
  'no_window',
  'no_session',
]
const ARG_ERRORS = [
  'bad_input',
  'bad_args',
  'bad_action',
  'bad_ref',
  'bad_name',
  'no_path',
  'no_text',
  'empty_text',
]

const LOOKS: readonly Route[] = ['screen', 'screen_picture', 'page']
/** The routes that bring their target to the front. */
const RAISES: readonly Route[] = ['app_open', 'user_browser', 'app_keys', 'app_gui', 'app_skill']

const codeOf = ({ error = '' }: { error?: string }): string => error.split(':', 1)[0]!
const placeOf = (step: LoopStep): string => trimmedText(step.target).toLowerCase()

export function routeTry(step: LoopStep, result: StepResult): RouteTry {
  const out = result.out ?? ''
  const gateDenied = step.tool === 'computer' && result.state === 'failed' && detectComputerGateDeny(out)
  const error = result.error || (gateDenied ? 'gate_denied' : undefined)
  const sessionBusy = step.tool === 'session' && SESSION_PENDING_RE.test(out.split('\n', 1)[0]!)
  return {
    id: step.id,
    route: routeOf(step),
    key: attemptKey(step),
    read: step.effect === 'read',
    state: result.state,
    ...presentFields({
      effect: step.effect,
      error,
      target: placeOf(step),
      pending: sessionBusy || PENDING_ERRORS.includes(codeOf({ error })),
      seen: handsSawOutcome(step, result),
      committed: error === UNCLEAR_CHANGE || mayHaveCommitted(step, result),
    }),
  }
}

export const isPending = (tried: RouteTry): boolean =>
  !!tried.pending || PENDING_ERRORS.includes(codeOf(tried))

export const wasRefused = (tried: RouteTry): boolean =>
  tried.state === 'blocked' || tried.state === 'declined' || GATE_OR_DECLINE.test(codeOf(tried))

/** The step would have replaced a text that the planner hasn't read. Nobody refused it: it may be planned again. */
export const wasUnread = (tried: RouteTry): boolean => codeOf(tried) === 'unread_text'

/** The search itself worked, and "There is no such file" is its answer. */
export const foundNothing = (tried: RouteTry): boolean => codeOf(tried) === 'no_match'

const JOB_ERRORS = ['not_a_schedule', 'no_job']
/** Only an answer step can answer, only a memory step can write to memory, and only `delegate` keeps scheduled jobs. */
const hasNoOtherRoute = (tried: RouteTry): boolean =>
  tried.route === 'own_words' ||
  (tried.route === 'memory' && !tried.read) ||
  JOB_ERRORS.includes(codeOf(tried))

/** A refusal by the gate, the user or a setting is not a failure: the planner must never be sent around it. */
export const failedOnWorld = (tried: RouteTry): boolean =>
  tried.state === 'failed' &&
  !hasNoOtherRoute(tried) &&
  !isPending(tried) &&
  !wasRefused(tried) &&
  !foundNothing(tried) &&
  !INTERRUPTIONS.includes(codeOf(tried))

export const missedTarget = (tried: RouteTry): boolean => TARGET_ERRORS.includes(codeOf(tried))

const didRun = ({ state }: RouteTry): boolean => state === 'verified' || state === 'unverified'

/** Whether the try at `index` has read in front what an earlier look could not read behind other windows. */
function readsInFront(tries: readonly RouteTry[], index: number, failure: RouteTry): boolean {
  const look = tries[index]!
  if (codeOf(failure) !== 'not_in_front' || !LOOKS.includes(look.route)) return false
  if (look.target && look.target !== 'front') return look.target === failure.target
  const raised = tries.slice(0, index).findLast(({ route }) => RAISES.includes(route))
  return !!raised && didRun(raised) && raised.target === failure.target
}

/** The failures that no later try of the same kind on the same route and target has made good. */
export function openFailures(tries: readonly RouteTry[]): RouteTry[] {
  const mends = (index: number, failure: RouteTry) => {
    const later = tries[index]!
    const isSame =
      later.route === failure.route && later.target === failure.target && later.read === failure.read
    return later.state === 'verified' && (isSame || readsInFront(tries, index, failure))
  }
  return tries.filter(
    (tried, index) => failedOnWorld(tried) && !tries.some((_, at) => at > index && mends(at, tried)),
  )
}

/** Whether a try counts against the route that the step would take. Another target is another chance. */
export const spends = (tried: RouteTry, step: LoopStep): boolean =>
  tried.route === routeOf(step) &&
  failedOnWorld(tried) &&
  !ARG_ERRORS.includes(codeOf(tried)) &&
  (tried.target ?? '') === placeOf(step)
