import { INPUT_ACTIONS } from '../../../shared/desktop/input-actions.ts'
import { asObject } from '../../../shared/util/json.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import type { ActionScope } from '../input/action-scope.ts'

/** The actions that lessons are learned from. */
export const OUTCOME_KINDS = [
  ...INPUT_ACTIONS,
  'press',
  'focus',
  'select',
  'set-value',
  'scroll-to-visible',
] as const
type OutcomeKind = (typeof OUTCOME_KINDS)[number]
/** The ways by which they reach an application. */
export const OUTCOME_ROUTES = ['ax', 'cursor', 'dom', 'menu', 'pid', 'pixel'] as const
type OutcomeRoute = (typeof OUTCOME_ROUTES)[number]
/** What is known of an action by its channel alone. */
const CHANNEL_KINDS: Readonly<Record<string, OutcomeKind>> = { menuPress: 'press' }
const CHANNEL_ROUTES: Readonly<Record<string, OutcomeRoute>> = { axAction: 'ax', menuPress: 'menu' }
/** Errors that require a new observation first. */
const OUTDATED = new Set(['capture-required', 'layout-shifted', 'no-capture'])

/** The outcome of one action on the user's desktop. */
export interface ActionOutcome {
  /** The application in front as it began; empty when unknown. */
  app: { id: string; name: string }
  kind: OutcomeKind | 'other'
  route: OutcomeRoute
  /** The role of its target. */
  role?: string
  label?: string
  outcome: 'landed' | 'refused' | 'error'
  /** Absent on success. */
  error?: string
}

/** Returns the code that an error begins with, or "failed" for plain prose. */
function outcomeErrorCode(error: unknown): string {
  const code = typeof error === 'string' ? /^([a-z\d]+(?:-[a-z\d]+)*)(?=:|$)/.exec(error)?.[1] : undefined
  return code && OUTDATED.has(code) ? 'capture-required' : (code ?? 'failed')
}

/** Null when nothing was carried out. */
export function outcomeOf(
  scope: ActionScope | undefined,
  input: unknown,
  result: unknown,
): ActionOutcome | null {
  if (!scope || scope.executed < 1) return null
  const { ok, route, danger, error, focusChanged, refusal } = asObject(result) ?? {}
  const action = asObject(input)?.action
  const hold = typeof danger === 'string' && /^[a-z]{1,20}$/.test(danger) ? danger : undefined
  const code = hold ? `danger-${hold}` : outcomeErrorCode(error)
  const isRefused =
    hold !== undefined || focusChanged === true || typeof refusal === 'string' || code === 'capture-required'
  const { role, label } = scope.receipt ?? scope.target ?? {}
  return {
    app: scope.app ?? { id: '', name: '' },
    kind: OUTCOME_KINDS.find((kind) => kind === action) ?? CHANNEL_KINDS[scope.channel] ?? 'other',
    route: OUTCOME_ROUTES.find((each) => each === route) ?? CHANNEL_ROUTES[scope.channel] ?? 'pixel',
    ...(role && { role }),
    ...(label && { label }),
    ...(ok === true ? { outcome: 'landed' } : { outcome: isRefused ? 'refused' : 'error', error: code }),
  }
}

const listeners = createListeners<[outcome: ActionOutcome]>('[jarn-desktop] action outcomes')
export const onActionOutcome = listeners.add

/** For `withActionScope`. */
export function reportActionOutcome(scope: ActionScope, input: unknown, result: unknown): void {
  const outcome = outcomeOf(scope, input, result)
  if (outcome) listeners.emit(outcome)
}
