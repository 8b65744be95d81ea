import type { WirePlan } from './plan/wire-plan.ts'
import type { Situation } from './situation.ts'
import type { StepResult } from './steps.ts'

/** The front window at one moment of an ask. */
export interface TurnFront {
  app: string
  bundle?: string
  title?: string
  url?: string
}

/** An earlier turn of the ask. A refused plan has no results, and `error` tells the planner why. */
export interface TurnLogEntry {
  plan: WirePlan
  results: StepResult[]
  front?: TurnFront
  error?: string
}

export interface FrameImage {
  media_type: string
  data: string
  width: number
  height: number
}

/** A picture that a step read or took. Its output names the id. */
export type StepPicture = Pick<FrameImage, 'media_type' | 'data'> & { id: string }

/** The files that the user attached to an ask. */
export interface AttachedFiles {
  text: string
  images: Pick<FrameImage, 'media_type' | 'data'>[]
}

/** The body of a call to "desktop-loop/loop". */
export interface PlannerBody {
  v: 1 | 2
  ask: string
  askId: string
  /** The same for all attempts of one call. */
  requestId: string
  situation: Situation
  log: TurnLogEntry[]
  model?: string
  /** The user card: stable facts about the user. */
  card?: string
  msLeft?: number
  frame_image?: FrameImage
  pictures?: StepPicture[]
  attached?: AttachedFiles
  first?: true
  fast?: true
  card_answer?: true
  quick_answer?: true
}

export interface PlannerUsage {
  input: number
  cache_read: number
  cache_write: number
  output: number
}

export interface PlannerStamp {
  version: string
  prompt_hash: string
}

/** A streamed delta that starts with this prefix carries a `StreamFrame` as JSON. Any other delta is plan text. */
export const LOOP_STREAM_CONTROL_PREFIX = '\u001e'

/** Mirrors the model's tool-use blocks. The block named "plan" holds the whole plan; any other holds one step. */
export type StreamFrame =
  | { t: 'reset' }
  | { t: 'start'; i: number; name: string }
  | { t: 'delta'; i: number; d: string }
  | { t: 'stop'; i: number; input?: object }
