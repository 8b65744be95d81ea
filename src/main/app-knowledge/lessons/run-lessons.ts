import type { SystemName } from '../../../platform/operating-system.ts'
import { isAppVersion } from '../../../shared/atlas/validate/rules.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import type { ActionOutcome } from '../../desktop/apps/action-outcomes.ts'
import { APP_ID_MAX, APP_NAME_MAX, type AppIdentity } from '../../desktop/apps/app-identity.ts'
import { isSuspect } from '../suspect-text.ts'
import {
  type AppLesson,
  CONTROL_ROLES,
  LESSON_ERRORS,
  LESSON_LABEL_MAX,
  parseAppLesson,
} from './app-lesson.ts'

export const LESSONS_PER_RUN = 6

export interface SeenOutcome extends ActionOutcome {
  at: number
}

export interface LessonContext {
  platform: SystemName
  /** Returns the installed version, or "" when it is not known yet. */
  appVersion(id: string): string
}

/** Captions of other controls are the user's content. */
const CAPTIONED: ReadonlySet<string> = new Set([
  ...[
    'button',
    'link',
    'check box',
    'radio button',
    'pop-up button',
    'menu button',
    'menu item',
    'menu',
    'tab',
  ],
])

/** Errors of Jarn or of the system, which say nothing about the application. */
const NOT_THE_APP =
  /^(?:aborted|ax-missing|helper-|input-|invalid-|key-blocked|combo-blocked|no-window|not-permitted|not-trusted|privacy-gate|protected-path|secure-|setup-active|stale-|unknown-|unread-|unsupported-|user-active|window-)/

/** What an action does to its target. Only an action that does the same can replace a failed one. */
const PURPOSES: Readonly<Record<string, string>> = {
  left_click: 'press',
  press: 'press',
  select: 'press',
  double_click: 'open',
  type: 'write',
  'set-value': 'write',
  scroll: 'scroll',
  'scroll-to-visible': 'scroll',
}

/** A refusal comes from Jarn's own checks, not from the application. */
const failed = ({ outcome, error = '' }: ActionOutcome): boolean =>
  outcome === 'error' && !NOT_THE_APP.test(error)

const appOf = ({ app }: ActionOutcome, platform: SystemName): AppIdentity | undefined => {
  const [id, name] = [app.id.trim().slice(0, APP_ID_MAX), app.name.trim().slice(0, APP_NAME_MAX)]
  return id || name ? { platform, id, name } : undefined
}

export const appKey = ({ id, name }: { id: string; name: string }): string =>
  (id.trim() || `name:${name.trim()}`).toLowerCase()

export const lessonKey = ({ kind, actionKind, route, controlRole, label }: AppLesson): string =>
  [kind, actionKind, route, controlRole, label?.toLowerCase()].join('\n')

function controlOf({ role = '', label = '' }: ActionOutcome): Pick<AppLesson, 'controlRole' | 'label'> {
  const roles: Readonly<Record<string, AppLesson['controlRole']>> = CONTROL_ROLES
  const controlRole = roles[role.toLowerCase().replace(/^ax/, '')]
  if (!controlRole) return {}
  const caption = CAPTIONED.has(controlRole) ? oneLine(label, LESSON_LABEL_MAX).trim() : ''
  return { controlRole, ...(caption && !isSuspect(caption) && { label: caption }) }
}

/** Whether an action did in another way what the failed one should have done. */
function isOtherWay(first: ActionOutcome, later: ActionOutcome): boolean {
  if (first.kind === later.kind && first.route === later.route) return false
  // A key or a menu item has another caption than the button that it replaces.
  if (later.kind === 'key' || later.route === 'menu') return true
  const purpose = PURPOSES[first.kind]
  const isSameTarget = !first.label || !later.label || first.label === later.label
  return purpose !== undefined && purpose === PURPOSES[later.kind] && isSameTarget
}

/** What the actions of one run show about the applications that they were done in. */
export function lessonsOfRun(
  outcomes: readonly SeenOutcome[],
  endedWell: boolean,
  { platform, appVersion }: LessonContext,
): AppLesson[] {
  const lessons = new Map<string, AppLesson>()

  function add(kind: AppLesson['kind'], outcome: SeenOutcome, app: AppIdentity): void {
    const version = appVersion(outcome.app.id)
    const lesson = parseAppLesson({
      app,
      appVersion: isAppVersion(version) ? version : '',
      kind,
      actionKind: outcome.kind,
      route: outcome.route,
      at: outcome.at,
      count: 1,
      ...controlOf(outcome),
      ...(kind === 'failed' && {
        error: LESSON_ERRORS.find((error) => error === outcome.error) ?? 'other',
      }),
    })
    if (!lesson) return
    const key = `${appKey(app)}\n${lessonKey(lesson)}`
    if (lessons.size < LESSONS_PER_RUN && !lessons.has(key)) lessons.set(key, lesson)
  }

  outcomes.forEach((outcome, index) => {
    const app = failed(outcome) ? appOf(outcome, platform) : undefined
    if (!app) return
    add('failed', outcome, app)
    const later = endedWell
      ? outcomes
          .slice(index + 1)
          .find(
            (each) =>
              each.outcome === 'landed' && appKey(each.app) === appKey(app) && isOtherWay(outcome, each),
          )
      : undefined
    if (later) add('worked', later, app)
  })
  return [...lessons.values()]
}
