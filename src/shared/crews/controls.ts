import type { CrewRun } from './crew.ts'

export const CREW_GOAL_MAX = 4000
/** The longest text that a working worker can be told. An answer to its question may be longer. */
export const CREW_TELL_MAX = 1000

export interface CrewStartInput {
  /** Absolute. */
  projectPath: string
  goal: string
  source: CrewRun['source']
}

/** `line` is one sentence for the user. An "invalid" start is an ask for something else. */
export type CrewStartResult =
  | {
      ok: true
      crew: CrewRun
      /** The background task that does the whole goal, because it did not split. */
      taskId?: string
    }
  | { ok: false; reason: 'invalid' | 'busy' | 'signed-out'; line: string }

export const CREW_ACTIONS = [
  'stop',
  'continue-budget',
  'resume',
  'pause-worker',
  'resume-worker',
  'stop-worker',
  'answer',
  'tell',
  'review',
  'apply',
  'undo',
  'dismiss',
] as const
export type CrewAction = (typeof CREW_ACTIONS)[number]

export interface CrewControlInput {
  /** For the actions on one worker, and for "answer" and "tell". */
  workerId?: string
  /** For "answer" and "tell". */
  text?: string
}

export interface CrewControlReply {
  ok: boolean
  /** Why it was refused, or what else the user should know. */
  line?: string
  /** The crew's changes as a patch, for "review". */
  diff?: string
  /** The crew after the control. Absent when there is no such crew. */
  crew?: CrewRun
}
