/*
 * Holds lessons in memory, mirrors each change to a file, and selects those that still apply to an
 * application. Recording merges repeats, drops expired lessons and enforces the limits before it
 * writes. Reading also hides failures seen in another version, but leaves them stored.
 */
import { type AppRef, sameApp } from '../../desktop/focus/same-app.ts'
import { StoredList } from '../../storage/stored-list.ts'
import { type AppLesson, LESSON_COUNT_MAX, parseAppLesson } from './app-lesson.ts'
import { appKey, lessonKey } from './run-lessons.ts'

const LESSONS_MAX = 500
const PER_APP_MAX = 30
export const LESSON_MAX_AGE_MS = 90 * 86_400_000

interface LessonStoreDeps {
  path: string
  /** Returns the installed version, or "" when it is not known. */
  appVersion(id: string): string
  now?(): number
}

/** Keeps the lessons on this computer, the newest first. */
export function openLessonStore({ path, appVersion, now = Date.now }: LessonStoreDeps) {
  const file = new StoredList(path, 'app lessons')
  // Entries that fail validation are dropped one by one, so the valid ones survive.
  let lessons = file.read().flatMap((raw) => parseAppLesson(raw) ?? [])
  const isFresh = ({ at }: AppLesson) => now() - at < LESSON_MAX_AGE_MS

  /** An update of the application may have mended what failed. */
  function isOutdated({ kind, app, appVersion: seen }: AppLesson): boolean {
    const installed = app.id && appVersion(app.id)
    // Only failures go out of date, and only if both versions are known: one seen in 2.1 is hidden
    // once 3.0 is installed.
    return kind === 'failed' && seen !== '' && installed !== '' && installed !== seen
  }

  return {
    record(learned: readonly AppLesson[]): void {
      const keyOf = (lesson: AppLesson) => `${appKey(lesson.app)}\n${lessonKey(lesson)}`
      // Expired lessons leave here, so a repeat of one starts counting afresh.
      const held = new Map(lessons.filter(isFresh).map((lesson) => [keyOf(lesson), lesson]))
      for (const lesson of learned) {
        const count = Math.min((held.get(keyOf(lesson))?.count ?? 0) + lesson.count, LESSON_COUNT_MAX)
        // The newer lesson replaces the held one except for the summed count, so its time, version
        // and error win.
        held.set(keyOf(lesson), { ...lesson, count })
      }
      const perApp = new Map<string, number>()
      // Sorting must come first, so that both limits cut the oldest lessons.
      lessons = [...held.values()]
        .sort((one, other) => other.at - one.at)
        .filter(({ app }) => {
          const count = (perApp.get(appKey(app)) ?? 0) + 1
          perApp.set(appKey(app), count)
          return count <= PER_APP_MAX
        })
        .slice(0, LESSONS_MAX)
      file.write(lessons)
    },
    eraseAll(): void {
      lessons = []
      file.write(lessons)
    },
    /** `apps` are the names and ids under which the system may report one application. */
    lessonsFor: (apps: readonly AppRef[]): AppLesson[] =>
      lessons.filter((lesson) => {
        const app = { name: lesson.app.name, bundle: lesson.app.id }
        return apps.some((each) => sameApp(each, app)) && isFresh(lesson) && !isOutdated(lesson)
      }),
  }
}
