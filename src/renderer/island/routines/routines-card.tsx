/*
 * Shows the ready-made routines and, below them, the user's own jobs, both drawn with the same
 * row. Two lists are fetched, and the own jobs are what remains after taking out those that belong
 * to a routine. Changes go to the bridges on window, failures become text for the row, and the
 * lists are then read again rather than edited in place. Updates of operations trigger the same
 * reading.
 */
import { useEffect, useEffectEvent } from 'react'
import { describeTrigger } from '../../../shared/daily/job-wording.ts'
import { ROUTINE_PRESETS, type RoutinePreset } from '../../../shared/daily/routine-presets.ts'
import type { JobStep, RoutinePresetView, RoutineResult } from '../../../shared/daily/routines.ts'
import type { ScheduledJob, TrustRung } from '../../../shared/daily/scheduled-job.ts'
import { capitalised } from '../../../shared/util/words.ts'
import text from '../controls/text.module.css'
import { ProfileSection } from '../pages/rows/section.tsx'
import { TimeSelect } from '../pages/rows/time-select.tsx'
import { useFetched } from '../pages/rows/use-fetched.ts'
import { RoutineRow } from './routine-row.tsx'
import styles from './routines.module.css'
import { TrustSelect } from './trust-select.tsx'

/**
 * Describes each preset as off and without a job, as the value that useFetched is given beside its
 * request.
 */
const defaultRoutineViews = (): RoutinePresetView[] =>
  ROUTINE_PRESETS.map((preset) => ({ preset, job: null, enabled: false, running: false }))

const NOT_UPDATED = 'Could not update routine.'
const NOT_RUN = 'Could not run routine.'

const routineTrustBadge = ({ askFirst }: Pick<RoutinePreset, 'askFirst'>): string =>
  askFirst ? 'Asks first' : 'Read only'

/** A job for a single time stays on record after its run. */
const isOver = ({ trigger, lastRun }: ScheduledJob): boolean =>
  trigger.kind === 'clock' && trigger.schedule.kind === 'once' && lastRun?.status === 'completed'

/**
 * Makes a handler for catch that ignores the reason and gives a failed result with this text, so
 * callers need only check ok.
 */
const failed = (error: string) => () => ({ ok: false, error }) as const

/** Returns the routines and the user's other jobs, also after they have changed elsewhere. */
function useRoutines() {
  const views = useFetched(() => window.jarnDaily.listRoutines(), defaultRoutineViews())
  const jobs = useFetched<ScheduledJob[]>(() => window.jarn.jobs.list(), [])
  // Both lists are read together because the own jobs are worked out from the two; a new routine's
  // job could otherwise show up twice.
  const reload = () => {
    views.reload()
    jobs.reload()
  }
  // An effect event calls the latest reload, so the subscription below can be made once and still
  // not use an outdated function.
  const readAgain = useEffectEvent(reload)
  // The runs and the notices of a job are operations.
  useEffect(() => window.jarnIsland.onOperationsUpdate(() => readAgain()), [])
  // A routine without a job adds undefined to the set, which matches no job's id.
  const presetJobs = new Set(views.value.map(({ job }) => job?.id))
  // A one-time job is hidden only once its run has completed, so one that failed stays in view.
  const ownJobs = jobs.value.filter((job) => !presetJobs.has(job.id) && !isOver(job))
  return { views: views.value, ownJobs, reload }
}

interface ScheduleProps {
  view: RoutinePresetView
  onTime(time: string): void
}

/** When a routine runs. Once it is on, the time of day can be changed. */
function Schedule({ view: { preset, job }, onTime }: ScheduleProps) {
  const schedule = job?.trigger.kind === 'clock' ? job.trigger.schedule : undefined
  // Until there is a job with a clock schedule, the preset's own wording is all there is to show.
  if (!job || !schedule) return preset.scheduleLabel
  const when = capitalised(describeTrigger(job.trigger))
  // Only a daily schedule is offered the time picker. Its wording is cut after "at", and the
  // picker stands in for the time.
  if (schedule.kind !== 'daily') return when
  // The picker gets hours and minutes in two digits, so 9 and 5 become "09:05".
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return (
    <>
      {when.replace(/ at .*/, ' at')}
      <TimeSelect
        label={`Time of ${preset.title}`}
        value={`${twoDigits(schedule.hour)}:${twoDigits(schedule.minute)}`}
        onChange={onTime}
      />
    </>
  )
}

/** The ready-made routines, and the jobs that the user made in words. */
export function RoutinesCard() {
  const { jarnDaily } = window
  const { views, ownJobs, reload } = useRoutines()
  const enabledCount = views.filter(({ enabled }) => enabled).length

  // Gives the row its line: empty on success, else the error or the fixed text when the error is
  // empty. The lists are reloaded after a failure too, so that the switch shows the stored state.
  async function told(answer: Promise<RoutineResult>): Promise<string> {
    const result = await answer.catch(failed(NOT_UPDATED))
    reload()
    return result.ok ? '' : result.error || NOT_UPDATED
  }

  // Success here means only that the run was started. No reload is needed, because a run is an
  // operation and its updates already cause one.
  async function run(id: string): Promise<string> {
    const result = await jarnDaily.runRoutine(id).catch(failed(NOT_RUN))
    return result.ok ? 'Started' : result.error || NOT_RUN
  }

  // Used by both kinds of row, for pausing, running and deleting as well as for the step in the
  // state line. Without a job there is nothing to act on, and the empty line shows nothing.
  async function step(job: ScheduledJob | null, kind: JobStep): Promise<string> {
    if (!job) return ''
    const { line } = await jarnDaily.stepJob(job.id, kind).catch(() => ({ line: NOT_UPDATED }))
    reload()
    return line
  }

  // A failure is not reported; the reload brings back the rung that is stored.
  async function trust({ id: jobId }: ScheduledJob, rung: TrustRung): Promise<void> {
    await window.jarn.jobs.setRung({ jobId, rung }).catch(() => {})
    reload()
  }

  return (
    <>
      <ProfileSection title={enabledCount > 0 ? `Routines, ${enabledCount} on` : 'Routines'}>
        <ul>
          {views.map((view) => {
            // A job with a presetId supplies its own name and request, and the preset's tool list
            // and trust badge are left out. The title, the trigger for the icons and the id for
            // switching and running still come from the preset.
            const { preset, job, enabled } = view
            // The preset describes no job that has another task.
            const changed = job?.presetId ? job : undefined
            return (
              <RoutineRow
                key={preset.id}
                title={preset.title}
                about={changed?.name ?? preset.subtitle}
                ask={changed?.ask ?? preset.ask}
                trigger={preset.trigger}
                tools={changed ? undefined : preset.tools}
                schedule={
                  <>
                    <span className={styles.when}>
                      <Schedule
                        view={view}
                        onTime={(time) => void told(jarnDaily.setRoutineTime(preset.id, time))}
                      />
                    </span>
                    {!changed && <span className={text.tag}>{routineTrustBadge(preset)}</span>}
                  </>
                }
                job={job}
                enabled={enabled}
                onToggle={(on) => told(jarnDaily.toggleRoutine(preset.id, on))}
                onRun={() => run(preset.id)}
                onStep={(kind) => step(job, kind)}
              />
            )
          })}
        </ul>
      </ProfileSection>
      {ownJobs.length > 0 && (
        <ProfileSection title="Your own">
          <ul>
            {ownJobs.map((job) => (
              <RoutineRow
                key={job.id}
                title={job.name}
                ask={job.ask}
                trigger={job.trigger}
                schedule={
                  <>
                    {capitalised(describeTrigger(job.trigger))}
                    <TrustSelect job={job} onChange={(rung) => void trust(job, rung)} />
                  </>
                }
                job={job}
                enabled={!job.paused}
                onToggle={(on) => step(job, on ? 'resume' : 'pause')}
                onRun={() => step(job, 'run')}
                onStep={(kind) => step(job, kind)}
              />
            ))}
          </ul>
        </ProfileSection>
      )}
    </>
  )
}
