/*
 * Decides from the state of the key monitor whether the shortcut works, and otherwise picks the
 * one reason to show. The checks for a reason run in a fixed order and the first match wins, so
 * moving one changes what the user is told. Nothing here reads a clock or changes the state: the
 * caller passes in the silence and the elapsed time.
 */
import type { PttHealth } from '../../../shared/voice/ptt-notice.ts'
import type { HelperState } from '../../desktop/helper/helper-health.ts'
import { isDenial } from './protocol.ts'
import { CRASH_LOOP_LIMIT } from './restarts.ts'
import type { MonitorState } from './state.ts'

/** Right after launch, a monitor that is not running is not yet worth a report. */
const DEAD_REPORT_GRACE_MS = 15_000

export function isPttMonitorAlive({ stopped, restartTimer, run }: MonitorState, silent: boolean): boolean {
  if (stopped || restartTimer || !run?.armed || run.secureInput || silent) return false
  // Node sets one of these two when a child ends, by its own exit or by a signal.
  return run.child.exitCode === null && run.child.signalCode === null
}

export function judgePttHealth(state: MonitorState, silent: boolean, helperState: HelperState): PttHealth {
  if (isPttMonitorAlive(state, silent)) return { alive: true, reason: 'ok' }
  const { run, restartTimer, immediateExits, lastReason } = state
  const down = (reason: PttHealth['reason']) => ({ alive: false, reason })
  // A pending restart counts as not running, even if the state still holds a run.
  const notRunning = !run || restartTimer !== undefined
  if (run?.secureInput) return { ...down('secure-input'), ...run.secureInput }
  if (helperState === 'not-included') return down(helperState)
  if (state.helperUnrunnable) return down('helper-missing')
  if (notRunning && (helperState === 'missing' || helperState === 'not-executable'))
    return down('helper-missing')
  // A denial alone is not enough: without an immediate exit, a monitor that is running is not
  // blamed for the last reason on record.
  if (isDenial(lastReason) && (immediateExits > 0 || notRunning)) {
    return down(lastReason === 'not-trusted' ? 'not-trusted' : 'input-monitoring')
  }
  if (state.stopped) return down('dead')
  // With a run, it is starting until it is armed. Without one, a pending restart counts as
  // starting only below the crash loop limit, and as dead from then on.
  const starting = run ? !run.armed : restartTimer !== undefined && immediateExits < CRASH_LOOP_LIMIT
  return down(starting ? 'starting' : 'dead')
}

export function shouldReportDeadShortcut(
  health: PttHealth,
  sinceStartMs: number,
  reported: boolean,
): boolean {
  return health.reason === 'dead' && sinceStartMs >= DEAD_REPORT_GRACE_MS && !reported
}
