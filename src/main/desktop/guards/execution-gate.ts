import { textOr } from '../../../shared/util/json.ts'
import { end, type SpanHandle, start } from '../../telemetry/trace/spans.ts'

/** The prefixes of the executor's refusals, by meaning. */
const FOCUS_TOKENS = new Set([
  'focus-changed',
  'focus-lost',
  'front-changed',
  'jarn-frontmost',
  'not-front',
  'switcher-not-open',
  'task-focus',
  'wrong-app',
])
const OWN_CLASS_TOKENS = ['user-active', 'input-unavailable', 'capture-required'] as const
const STALE_TOKENS = new Set([
  'capture-superseded',
  'layout-shifted',
  'no-capture',
  'stale-observation',
  'stale-target',
  'target-changed',
])
const BLOCKED_TOKENS = new Set([
  'blocked',
  'combo-blocked',
  'combo-not-allowed',
  'gate-deny',
  'quit-item',
  'secure-field',
  'self-dismissed',
  'system-dialog',
  'terminal-app-denied',
])
const NOT_FOUND_TOKENS = new Set([
  'app-unknown',
  'no-window',
  'not-found',
  'target-gone',
  'window-gone',
  'window-not-found',
])

type ExecutorError =
  | 'focus-changed'
  | (typeof OWN_CLASS_TOKENS)[number]
  | 'stale-observation'
  | 'blocked'
  | 'not-found'
  | 'other'

/** The fields of an action's result that describe a failure. */
export interface ExecutedAction {
  ok?: boolean
  error?: unknown
  focusChanged?: boolean
  captureRequired?: boolean
  danger?: unknown
}

/** Undefined when the action succeeded. */
export function executorErrorOf(result: ExecutedAction): ExecutorError | undefined {
  if (result.ok === true) return undefined
  if (result.focusChanged === true) return 'focus-changed'
  const token = /^[a-z\d]+(?:-[a-z\d]+)*/.exec(textOr(result.error, ''))?.[0] ?? ''
  if (FOCUS_TOKENS.has(token)) return 'focus-changed'
  const own = OWN_CLASS_TOKENS.find((each) => each === token)
  if (own) return own
  if (result.captureRequired === true || STALE_TOKENS.has(token)) return 'stale-observation'
  if ((result.danger ?? null) !== null || BLOCKED_TOKENS.has(token)) return 'blocked'
  return NOT_FOUND_TOKENS.has(token) ? 'not-found' : 'other'
}

/** Traces one action's danger check and outcome. `kind` is what the action does, `via` the route by which it came. */
export function gatedExecution(kind: string, via: string) {
  const gate = start('executor.dangerGate', { kind, via })
  let action: SpanHandle | null = null
  let [blocked, checked, skipped, closed] = [false, false, false, false]

  function pass(): void {
    if (!action && !blocked && !closed && gate)
      action = start('executor.action', { kind, via }, { parent: gate })
  }

  return {
    pass,

    get blocked() {
      return blocked
    },

    /** Records the check's answer, or undefined without a check. Returns the answer when it holds the action. */
    verdict<Hold>(hold?: Hold): Hold | null {
      if (hold === undefined) skipped = true
      else checked = true
      if (!hold) {
        pass()
        return null
      }
      blocked = true
      if (!closed) {
        end(action, { ok: false, outcome: 'blocked', error: 'blocked' })
        action = null
      }
      return hold
    },

    done(result: ExecutedAction): void {
      if (closed) return
      closed = true
      const refused = result.ok !== true && result.focusChanged === true
      const error = executorErrorOf(result)
      // A refused action did nothing, so it gets no span.
      if (!refused) end(action, error ? { ok: false, error } : { ok: true })
      end(gate, { blocked, checked, skipped, refused })
    },
  }
}
