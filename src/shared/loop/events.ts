import type { AnswerExtras } from '../answers/records.ts'
import type { WireBeat } from '../overlay/beats.ts'
import type { LoopOutcome, SpokenLine } from './outcome.ts'
import type { Effect } from './plan/vocabulary.ts'
import type { StepState } from './steps.ts'

/** How long a card on screen waits for the user. The page holds its question for the same time. */
export const CONFIRM_TIMEOUT_MS = 120_000
/** The length of a card's preview and question. */
export const PREVIEW_MAX = 600

/** A step that waits for the user's yes or no. */
export interface ConfirmCard {
  ask_id: string
  kind: 'confirm'
  confirm_id: string
  step: string
  tool: string
  effect: Effect
  target?: string
  preview: string
  question?: string
  /** The paths in the question that contain a space, at which the voice would take them to end. */
  spaced_paths?: string[]
  items?: string[]
  /** How many items the step affects. Present only when `items` lists fewer. */
  items_total?: number
  /** The person or channel that the plan sends to. What is open on the screen may differ. */
  recipient?: string
  speak?: true
  /** The ask names no such act, so what Jarn read may have brought it up. */
  untrusted?: true
}

/** The card on screen timed out or was withdrawn. */
interface ConfirmClosedEvent {
  ask_id: string
  kind: 'confirm_closed'
  confirm_id: string
}

export interface ConfirmReply {
  ask_id: string
  confirm_id: string
  yes: boolean
}

export interface GuideStop {
  target: string
  title?: string
  explanation?: string
  speech?: string
  role?: string
  area?: string
}

interface StepEvent {
  ask_id: string
  kind: 'step'
  step: string
  tool: string
  state: StepState
}

/** Sent with each plan: whether the planner takes the ask for a question, an order or something else. */
interface ReadingEvent {
  ask_id: string
  kind: 'reading'
  /** One of `INTERPRETATION_MODES`, or whatever else the planner wrote. */
  mode: string
}

/** A turn of looking at the screen and acting on it. */
export interface ScreenTurnEvent {
  ask_id: string
  kind: 'screen_turn'
  /** How many menus it opened. */
  menus: number
  /** The longest wait that the model asked for. */
  waitMs: number
  /** Set when it did nothing but wait, or nothing but look. */
  idle?: 'waited' | 'looked'
}

export interface SayEvent {
  ask_id: string
  kind: 'say'
  line: SpokenLine
}

/** A tour or walkthrough that starts when the ask ends. */
export interface GuideEvent {
  ask_id: string
  kind: 'guide'
  action: 'tour' | 'walk'
  text: string
  app?: string
  stops?: GuideStop[]
  /** The text holds something private, so it may not be looked up on the web. */
  isPrivate?: true
}

/** What the user wants of their saved workspaces. The name is empty when none was given. */
export interface WorkspaceOrder {
  kind: 'open' | 'create' | 'look'
  name: string
}

/** An order about workspaces that the page carries out when the ask ends. */
interface WorkspaceEvent {
  ask_id: string
  kind: 'workspace'
  order: WorkspaceOrder
}

interface LearnedEvent {
  ask_id: string
  kind: 'learned'
  facts: string[]
  rules?: string[]
}

/** The known names that misheard ones meant, judged by what the ask acted on. */
interface NamesEvent {
  ask_id: string
  kind: 'names'
  names: { heard: string; meant: string }[]
}

/** Sent just before the outcome of an ask that ends with a question. */
interface QuestionEvent {
  ask_id: string
  kind: 'question'
  question: string
  options: string[]
}

/** Sent when an answer step runs, so before the ask's outcome. */
export interface AnswerEvent {
  ask_id: string
  kind: 'answer'
  step: string
  artifact: string
  text: string
  extras?: AnswerExtras
}

/** Sent just before an answer that comes with a drawing. Its points are on the screen. */
interface ExplanationEvent {
  ask_id: string
  kind: 'explanation'
  beats: WireBeat[]
}

/** The first event of an ask that the main process started itself, after a sign-in. */
interface ResumedEvent {
  ask_id: string
  kind: 'resumed'
  said: string
}

/** The last event of a resumed ask. No page is waiting for its reply. */
interface EndedEvent {
  ask_id: string
  kind: 'ended'
  outcome: LoopOutcome
}

export type LoopEvent =
  | ReadingEvent
  | StepEvent
  | ScreenTurnEvent
  | SayEvent
  | ConfirmCard
  | ConfirmClosedEvent
  | GuideEvent
  | WorkspaceEvent
  | LearnedEvent
  | NamesEvent
  | QuestionEvent
  | AnswerEvent
  | ExplanationEvent
  | ResumedEvent
  | EndedEvent
