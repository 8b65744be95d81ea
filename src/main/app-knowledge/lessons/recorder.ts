import type { TraceSpan } from '../../../shared/trace-catalog/span.ts'
import type { ActionOutcome } from '../../desktop/apps/action-outcomes.ts'
import type { AppLesson } from './app-lesson.ts'
import { type LessonContext, lessonsOfRun, type SeenOutcome } from './run-lessons.ts'

export const RECORDER_IDLE_MS = 5 * 60_000
const BUFFER_MAX = 200
/** The root span of an ask. */
const RUN_END_SPAN = 'ask'
const GOOD_END = 'done'

interface RecorderDeps extends LessonContext {
  record(lessons: readonly AppLesson[]): void
  now?(): number
  log?(line: string): void
}

/** Collects the outcomes of a run's actions and records its lessons when it ends. */
export function createLessonRecorder({
  record,
  now = Date.now,
  log = console.log,
  ...context
}: RecorderDeps) {
  let run: SeenOutcome[] = []

  function close(endedWell: boolean): void {
    const outcomes = run
    run = []
    const lessons = lessonsOfRun(outcomes, endedWell, context)
    if (lessons.length === 0) return
    record(lessons)
    log(`[jarn-lessons] kept ${lessons.length} lesson(s) from a run of ${outcomes.length} action(s)`)
  }

  return {
    onOutcome(outcome: ActionOutcome): void {
      const last = run.at(-1)
      if (last && now() - last.at > RECORDER_IDLE_MS) close(false)
      // Starts the search for the version, which is there by the end of the run.
      if (outcome.app.id) context.appVersion(outcome.app.id)
      run = [...run, { ...outcome, at: now() }].slice(-BUFFER_MAX)
    },
    onTraceEvent({ name, ph = 'X', args }: Pick<TraceSpan, 'name' | 'ph' | 'args'>): void {
      if (name === RUN_END_SPAN && ph === 'X') close(args?.outcome === GOOD_END)
    },
  }
}
