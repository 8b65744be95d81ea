/*
 * Pairs each ready-made preset with the job made from it, and switches, runs or retimes that job.
 * Nothing is cached: viewOf looks the job up in the store at each call, so a view built after a
 * change reflects the store at that moment. Creating, pausing, resuming and running go through
 * command, while a new time goes straight to the store.
 */
import { isJobOfPreset, ROUTINE_PRESETS, type RoutinePreset } from '../../../shared/daily/routine-presets.ts'
import type { RoutinePresetView, RoutineResult, RoutineRunResult } from '../../../shared/daily/routines.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { StartBackgroundAsk } from '../background-ask.ts'
import type { Jobs } from '../jobs/install.ts'

interface RoutinesDeps {
  jobs: Pick<Jobs, 'command' | 'store'>
  startBackgroundAsk: StartBackgroundAsk
}

/**
 * Needs two digits on both sides: "09:05" matches, while "9:05" and "24:00" don't, so setTime
 * can't get an hour above 23 or a minute above 59.
 */
const TIME_RE = /^([01]\d|2[0-3]):([0-5]\d)$/

/** The ready-made routines. Each that is on is one of the user's jobs. */
export function createRoutines({ jobs: { command, store }, startBackgroundAsk }: RoutinesDeps) {
  function viewOf(preset: RoutinePreset): RoutinePresetView {
    const job = store.list().find((each) => isJobOfPreset(preset, each)) ?? null
    // A paused job counts as off but stays in the view, which lets toggle resume it instead of
    // creating a second one.
    const enabled = job !== null && !job.paused
    return { preset, job, enabled, running: job?.lastRun?.status === 'running' }
  }

  const presetOf = (id: string) => ROUTINE_PRESETS.find((preset) => preset.id === id)
  const UNKNOWN = { ok: false, error: 'unknown-preset' } as const

  return {
    list: (): RoutinePresetView[] => ROUTINE_PRESETS.map(viewOf),

    /** Without a wanted state, the routine changes to the other one. */
    async toggle(id: string, wanted?: boolean): Promise<RoutineResult> {
      const preset = presetOf(id)
      if (!preset) return UNKNOWN
      const { job, enabled } = viewOf(preset)
      const isWanted = wanted ?? !enabled
      // Asking for the state it already has sends no command, so a repeated request can't create
      // or pause twice.
      if (isWanted === enabled) return { ok: true, view: viewOf(preset) }
      const { ask, trigger, askFirst } = preset
      // Without a job the routine is off, so only a wish to turn it on gets this far, and that
      // creates the job.
      const { ok, line } = await command(
        job
          ? { kind: isWanted ? 'resume' : 'pause', jobId: job.id }
          : { kind: 'create', draft: { ask, trigger, askFirst } },
      )
      return ok ? { ok, view: viewOf(preset) } : { ok, error: line || 'create-failed' }
    },

    /** Runs the preset's ask once, beside its job. A job that has another task runs itself. */
    async run(id: string): Promise<RoutineRunResult> {
      const preset = presetOf(id)
      if (!preset) return UNKNOWN
      const { job } = viewOf(preset)
      try {
        if (job?.presetId) {
          const ran = await command({ kind: 'run', jobId: job.id })
          return ran.ok
            ? { ok: true, taskId: ran.job?.lastRun?.taskId ?? '' }
            : { ok: false, error: ran.line }
        }
        // The await has to stay inside the try, or a failed start would reject instead of
        // returning an error.
        return { ok: true, taskId: (await startBackgroundAsk(preset.ask)).id }
      } catch (error) {
        return { ok: false, error: messageOf(error) }
      }
    },

    /** Moves a daily routine to another time of day, given as "HH:MM". */
    setTime(id: string, time: string): RoutineResult {
      const preset = presetOf(id)
      const job = preset && store.own().find((each) => isJobOfPreset(preset, each))
      // A time that doesn't match leaves hour undefined, which the next check turns into UNKNOWN.
      const [, hour, minute] = TIME_RE.exec(time) ?? []
      if (!job || hour === undefined) return UNKNOWN
      const { trigger } = job
      if (trigger.kind !== 'clock' || trigger.schedule.kind !== 'daily') return UNKNOWN
      // The spread keeps the other fields of the schedule; "07:30" sets hour 7 and minute 30.
      const schedule = { ...trigger.schedule, hour: Number(hour), minute: Number(minute) }
      store.reschedule(job, { kind: 'clock', schedule })
      return { ok: true, view: viewOf(preset) }
    },
  }
}
