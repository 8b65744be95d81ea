import type { RoutinePreset } from './routine-presets.ts'
import type { ScheduledJob } from './scheduled-job.ts'

/** A preset and the user's job that was made from it. */
export interface RoutinePresetView {
  preset: RoutinePreset
  job: ScheduledJob | null
  enabled: boolean
  running: boolean
}

export type RoutineResult = { ok: true; view: RoutinePresetView } | { ok: false; error: string }
export type RoutineRunResult = { ok: true; taskId: string } | { ok: false; error: string }

/** How a job of the list is steered. */
export const JOB_STEPS = ['pause', 'resume', 'confirm', 'run', 'apply', 'delete', 'allow', 'ask'] as const
export type JobStep = (typeof JOB_STEPS)[number]
