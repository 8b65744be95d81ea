import { SITUATION_ID } from '../../../../shared/loop/situation.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { untilAborted } from '../../../../shared/util/until-aborted.ts'
import type { ProgressBeat, StepTrace } from '../../loop/tool-contract.ts'
import type { HandsReceipt, HandsRequest, HeldQuestion } from '../../tools/hands-contract.ts'
import type { MainHandsDeps, WindowHandoff } from './deps.ts'
import type { FrameInfo } from './frames.ts'
import { dedupeHandsAsk, type HandsAsk, type HandsQuestions } from './questions.ts'
import { type Attempt, createRunScreen, type Observation, type RunScreen } from './run-screen.ts'

/** Receives each turn, each verdict of the built-in gate and each act, as they happen. */
export type HandsProgress = (news: Pick<StepTrace, 'turns' | 'gates'> & { beat?: ProgressBeat }) => void

/** The state of one run of the hands. */
export interface Run {
  readonly deps: MainHandsDeps
  readonly request: HandsRequest
  readonly attempt: Attempt
  readonly screen: RunScreen
  readonly questions: HandsQuestions
  readonly progress: HandsProgress
  readonly receipts: HandsReceipt[]
  turn: number
  /** What the model was last shown. Its indexes and coordinates refer to this. */
  shown?: { observation: Observation; frame?: FrameInfo; window?: WindowHandoff['observed'] }
  lastFrameRef?: string
  /** The nodes of the last DOM snapshot. */
  domNodes: readonly JsonObject[]
  /** The model's own scripts that have run. */
  readonly scripts: string[]
  /** The run ends on this question. */
  held?: HeldQuestion
  /** An act was refused because another window had come to the front. */
  lostFront: boolean
  /** How long the run has waited for the user, which does not count against its budget. */
  waitedMs: number
}

function appOf({ target, app, window = '' }: HandsRequest): string {
  const isHandle = window.toLowerCase() === 'front' || SITUATION_ID.test(window.toLowerCase())
  return target?.appName || app || (isHandle ? '' : window)
}

export function createRun(
  deps: MainHandsDeps,
  request: HandsRequest,
  ask?: HandsAsk,
  progress?: HandsProgress,
): Run {
  const { signal } = request
  const attempt: Attempt = async (call, fallback) => {
    signal.throwIfAborted()
    const called = (async () => call())()
    return untilAborted(
      called.catch(() => fallback),
      signal,
    )
  }
  return {
    deps,
    request,
    attempt,
    screen: createRunScreen(deps, attempt, signal, appOf(request)),
    questions: dedupeHandsAsk(ask),
    progress: progress ?? (() => {}),
    receipts: [],
    turn: 0,
    domNodes: [],
    scripts: [],
    lostFront: false,
    waitedMs: 0,
  }
}

export function addReceipt(
  { receipts, progress }: Run,
  { action, verified, ...rest }: Omit<HandsReceipt, 'step'>,
): void {
  receipts.push({ step: receipts.length + 1, action, verified, ...presentFields(rest) })
  progress({ beat: { key: `${action} ${rest.targetLabel ?? ''}`, progressed: !rest.error } })
}
