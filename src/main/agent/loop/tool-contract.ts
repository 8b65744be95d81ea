import type { OrderKind } from '../../../shared/backend/protocol/order-kinds.ts'
import type { PlanInterpretation } from '../../../shared/loop/plan/interpretation.ts'
import type { LoopStep } from '../../../shared/loop/plan/loop-plan.ts'
import type { Effect } from '../../../shared/loop/plan/vocabulary.ts'
import type { Situation } from '../../../shared/loop/situation.ts'
import type { Act } from '../../safety/orders/act.ts'

/** The error of a change that a service may have made, although the call failed. */
export const UNCLEAR_CHANGE = 'unclear_change'

export interface ArtifactDraft {
  kind: 'text' | 'file' | 'url'
  title: string
  text?: string
  ref?: string
}

export interface ProgressBeat {
  /** Names the act, so that repeats are recognised. */
  key?: string
  progressed: boolean
}

export interface ToolRunContext {
  ask_id: string
  /** The step, with its references to earlier outputs filled in. */
  step: LoopStep
  /** The effect that the plan declared. A tool that gates its own acts prefers it to `step.effect`. */
  plan_effect?: Effect
  situation: Situation
  signal: AbortSignal
  /** Resolves to the artifact's id. */
  saveArtifact(artifact: ArtifactDraft): Promise<string>
  /** The ids of all steps of the same plan. */
  batch: readonly string[]
  interpretation?: PlanInterpretation
  /** The user already approved this step on a confirm card. */
  confirmed?: boolean
  /** Asks the user during the step. Only `true` is a yes; null means that nobody answered. */
  confirm?(question: string): Promise<boolean | null>
  /**
   * Call right before an act that changes, runs or plans something. Asks the user when neither their words nor an earlier
   * yes cover it, and returns the receipt of the step when it may not be done.
   */
  holdUnordered?(act: Act): Promise<ToolReceipt | undefined>
  /** Whether the user's own words order this, as the model reads them. Without a reading, they order nothing. */
  orders?(kind: OrderKind): Promise<boolean>
  /**
   * Runs work during which the tool itself asks the user, as the card of a service's write does. It takes none of the
   * ask's time.
   */
  whileAsking?<T>(work: () => Promise<T>): Promise<T>
  /** Carries out a change that the user has just allowed. It takes none of the ask's time either. */
  whileAllowed?<T>(work: () => Promise<T>): Promise<T>
  /** A long step reports each act here. The ask gets more time only while new acts succeed. */
  beat?(beat: ProgressBeat): void
}

/** What a computer step did, turn by turn. */
export interface StepTrace {
  turns?: { turn: number; actions: string[]; frame?: string; reasoning?: string; shot?: string }[]
  gates?: { site: string; verdict: string; why?: string; turn?: number }[]
  frames?: { frame: string; shot: string }[]
}

/** Which part of a document a text is. */
export interface DocumentPart {
  /** In what `first` and `next` count, from 1. */
  unit: 'page' | 'line'
  first: number
  /** Where the rest begins, when the text ends before the document does. */
  next?: number
  /** Read with the beginning. No step that quotes the output writes them. */
  comments?: string
}

/** The members that the loop reads. Tools add their own. */
export interface ReceiptData {
  /** The window, tab or session that the step used. */
  id?: string
  /** The page that the step landed on. */
  url?: string
  /** Where a read text comes from: the address of its page, or its app. */
  from?: string
  /** The file that was written, or the folder that a session started in. */
  path?: string
  /** Of a document that was read. No later step may write a part of it as the whole. */
  part?: DocumentPart
  /** The old and the new path of a file or folder that was moved or renamed, from "~". */
  moved?: { from: string; to: string }
  /** A dev server answers. */
  serving?: boolean
  trace?: StepTrace
  /** What the step did, for the user. It takes the place of the plan's own words. */
  report?: string
  /** The app in which the step has left a mail for the user to send. */
  unsent_in?: string
  /** The user said no to it. */
  declined?: boolean
  /** The step ran, but its result was not read back. */
  unread?: boolean
  /** The command in a terminal goes on, and the user is told how it ends. */
  is_running?: boolean
  /** Of a command that ended in a terminal; null when the terminal does not tell it. */
  exit_code?: number | null
  /** The label of the button, link or row that the step pressed last. */
  pressed?: string
  /** With the error "needs_user": what to ask, and the answers to offer. */
  question?: string
  choices?: string[]
  /** The message that the user did not want sent, where it still stands. */
  draft?: { text: string; app: string }
  /** The paths of the screenshots before and after the step. */
  shots?: { before?: string; after?: string }
  [member: string]: unknown
}

export interface ToolReceipt {
  ok: boolean
  /** Text for the planner: what happened, and after a failure what to do next. */
  out?: string
  /**
   * A snake_case code, when `ok` is false. After "needs_confirm", a tool whose gate is "self" gets a card and runs
   * again with `confirmed`. The step of any other tool goes back to the planner, to get its true effect.
   */
  error?: string
  artifact?: string
  reused?: boolean
  data?: ReceiptData
}

export interface StepRefusal {
  error: string
  out: string
}

export interface LoopTool {
  /** Only one "screen" step of an ask runs at a time. The default is "free". */
  lane?: 'screen' | 'free'
  /** Who judges a step: the tool itself, the loop, or nobody because the tool only reads. */
  gate: 'self' | 'loop' | 'none'
  /** Refuses a step that can't work, before the user is asked about it. */
  precheck?(
    step: LoopStep,
    ask: Pick<ToolRunContext, 'ask_id' | 'situation' | 'interpretation'>,
  ): StepRefusal | undefined | Promise<StepRefusal | undefined>
  /** Reports an ordinary failure in the receipt. A rejection becomes the error "tool_error". */
  run(context: ToolRunContext): Promise<ToolReceipt>
  /** Names what the step would remove, for its confirm card. */
  removes?(step: LoopStep, situation: Situation): Promise<string[] | null>
}

/** The tools of an ask, by the name that plans use. */
export type LoopTools = Readonly<Record<string, LoopTool>>
