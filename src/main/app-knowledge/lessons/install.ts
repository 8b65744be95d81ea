/*
 * Turns the outcomes of desktop actions into stored lessons and hands those lessons back for given
 * applications. At start it opens the store, then subscribes a recorder to action outcomes and
 * live trace events; at quit both subscriptions end. Writing and reading each ask `remembers()`
 * anew, so a changed choice takes effect without a restart.
 */
import type { Platform } from '../../../platform/platform.ts'
import { onActionOutcome } from '../../desktop/apps/action-outcomes.ts'
import type { AppRef } from '../../desktop/focus/same-app.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { onTraceLive } from '../../telemetry/trace/store.ts'
import type { AppLesson } from './app-lesson.ts'
import { openLessonStore } from './lesson-store.ts'
import { createLessonRecorder } from './recorder.ts'

interface LessonsDeps {
  platform: Platform
  lifecycle: Lifecycle
  /** Returns the installed version, or "" when it is not known yet. */
  appVersion(bundleId: string): string
  /** Whether the user lets Jarn remember. */
  remembers(): boolean
}

/** Learns from the actions of each ask which ways fail in which application. */
export function installLessons({ platform, lifecycle, appVersion, remembers }: LessonsDeps) {
  let store: ReturnType<typeof openLessonStore> | undefined
  let stops: (() => void)[] = []
  // The callback looks `store` up when it runs, because the store opens only at start, from the
  // path returned here.
  const path = lifecycle.keep('appLessons', { memory: () => store?.eraseAll() })
  lifecycle.onStart('lessons', () => {
    const opened = openLessonStore({ path, appVersion })
    store = opened
    const recorder = createLessonRecorder({
      platform: platform.os.name,
      appVersion,
      record: (lesson) => void (remembers() && opened.record(lesson)),
    })
    stops = [onActionOutcome(recorder.onOutcome), onTraceLive(recorder.onTraceEvent)]
  })
  lifecycle.onCleanUp('will-quit', 'lessons', () => {
    for (const stop of stops) stop()
  })
  return {
    // Falls back to an empty list both before start and while remembering is off.
    lessonsFor: (apps: readonly AppRef[]): AppLesson[] => (remembers() && store?.lessonsFor(apps)) || [],
  }
}
