import type { PhaseId } from './phase-graph.ts'

/** Asks for one step of a roadmap to be run as an ask of the user's. A step or a phase must be named. */
export interface RoadmapDispatchRequest {
  /** The project's key. */
  repo?: string
  node?: PhaseId
  /** The step's id. */
  step?: string
  /** Do the step, or show the user how. */
  mode?: 'do' | 'show'
  /** This step, or what is left of its phase. */
  scope?: 'step' | 'phase'
  /** Replaces the step's own ask. */
  ask?: string
  title?: string
  /** Sends the step although a guide session runs or it was just sent. */
  force?: boolean
}

export type DispatchRefusal =
  'unknown_project' | 'no_target' | 'session_active' | 'unknown_step' | 'signed_out' | 'no_window'

export type RoadmapDispatchReply =
  /** `ask` is the text that was sent. */
  | { ok: true; ask: string }
  /** The same step was just sent, or another is being sent. */
  | { ok: true; deduped: true }
  | { ok: false; reason: DispatchRefusal }

/** The next step of the project that the user works on. */
export interface RoadmapOffer {
  label: string
  /** Empty when the step can't be handed over. */
  ask: string
}
