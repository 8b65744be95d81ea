import {
  type DaemonSupervisorEvent,
  initialDaemonSupervisorState,
  reduceDaemonSupervisor,
} from '../../desktop/helper/daemon-supervisor.ts'
import { reportError } from '../../logging/error-reports.ts'
import { track } from '../../telemetry/analytics/track.ts'
import { isDenial } from './protocol.ts'
import { lastOutput, type MonitorRun, type MonitorState, whileCurrent } from './state.ts'

/** A process that lives this long ends a streak of failures. */
export const HEALTHY_MS = 15_000
export const CRASH_LOOP_LIMIT = 5
export const PARKED_RETRY_MS = 5 * 60_000
const PARKED_RECHECK_MS = 4000
const DENIED_PARK_AFTER = 2
const FIRST_BACKOFF_MS = 500
const MAX_BACKOFF_MS = 30_000
const RESTART_LOG_QUIET_AFTER = 5
const RESTART_LOG_QUIET_EVERY_MS = 10 * 60_000

interface RestartDeps {
  spawnMonitor(options?: { manualUnpark: boolean }): void
  helperShutdownBegun(): boolean
  helperArch(): string
  /** Reads the grants again. A change reaches `unpark` through the permission listeners. */
  recheckGrants(): void
  setupRunning(): boolean
}

/** A key tap that the system refuses or disables is the machine's state, not a defect of the helper. */
function classifyCrashLoopReport(reason: string) {
  return reason.startsWith('tap-')
    ? ({ where: 'ptt.tap_unavailable', level: 'warning' } as const)
    : ({ where: 'ptt.crash_loop', level: 'error' } as const)
}

/** Decides when a monitor that ended is started again: on a back-off, after a grant, or every few minutes. */
export function createRestarts(state: MonitorState, deps: RestartDeps) {
  let supervisor = initialDaemonSupervisorState
  let restarts = 0
  let crashLoopReported = false
  let loggedAt = Number.NEGATIVE_INFINITY
  let recheckTimer: NodeJS.Timeout | undefined
  /** The process that ran when the last grant arrived. It may have been refused just before. */
  let runAtGrant: MonitorRun | undefined

  function dispatchPttMonitorSup(event: DaemonSupervisorEvent) {
    const step = reduceDaemonSupervisor(supervisor, event, CRASH_LOOP_LIMIT)
    supervisor = step.state
    return step.effects
  }

  function endStreak(): void {
    restarts = 0
    state.immediateExits = 0
    crashLoopReported = false
  }

  function cancelRestart(): void {
    clearTimeout(state.restartTimer)
    state.restartTimer = undefined
  }

  function leavePark(): void {
    state.parked = false
    clearInterval(recheckTimer)
  }

  /** After several quick exits or a denial, there is only a try now and then. */
  const isParked = () => state.parked || supervisor.status === 'parked'

  function scheduleRestart(): void {
    if (state.stopped || state.restartTimer || deps.helperShutdownBegun()) return
    const delayMs = isParked() ? PARKED_RETRY_MS : Math.min(FIRST_BACKOFF_MS * 2 ** restarts, MAX_BACKOFF_MS)
    restarts += 1
    const logs = restarts <= RESTART_LOG_QUIET_AFTER || Date.now() - loggedAt >= RESTART_LOG_QUIET_EVERY_MS
    if (logs && !state.parked) {
      loggedAt = Date.now()
      console.warn(`[jarn-desktop] ptt: respawning ptt-monitor in ${delayMs}ms (attempt ${restarts})`)
    }
    state.restartTimer = setTimeout(() => {
      state.restartTimer = undefined
      deps.spawnMonitor()
    }, delayMs)
  }

  function park(): void {
    state.parked = true
    recheckTimer = setInterval(deps.recheckGrants, PARKED_RECHECK_MS).unref()
    const permission = state.lastReason === 'not-trusted' ? 'Accessibility' : 'Input Monitoring'
    console.warn(
      `[jarn-desktop] ptt: push-to-talk is PARKED until ${permission} is granted (one quiet retry every ${PARKED_RETRY_MS / 60_000} min; grants re-checked every ${PARKED_RECHECK_MS / 1000}s, restart the moment one lands). The notch shows the fix and click to talk.`,
    )
  }

  function reportStreak(code: number | null, signal: string | null, livedMs: number): void {
    const { lastReason: reason, immediateExits: exits } = state
    if (crashLoopReported || exits < (isDenial(reason) ? DENIED_PARK_AFTER : CRASH_LOOP_LIMIT)) return
    crashLoopReported = true
    const facts = { reason, exits, exit_code: code ?? -1, arch: process.arch }
    if (isDenial(reason)) {
      track('ptt_permission_missing', { ...facts, setup_running: deps.setupRunning() })
      return
    }
    console.error(
      `[jarn-desktop] ptt-monitor has exited immediately ${exits} times in a row — push-to-talk is DOWN. ${lastOutput(state)}`,
    )
    reportError(`ptt-monitor crash loop — ${exits} immediate exits, reason ${reason || 'unknown'}`, {
      ...classifyCrashLoopReport(reason),
      data: { ...facts, signal: signal ?? 'none', helper_arch: deps.helperArch(), lived_ms: livedMs },
    })
  }

  /** For a process that exited or could not be started. */
  function noteGone(): void {
    const effects = dispatchPttMonitorSup({ type: 'child_exit', instanceGenId: supervisor.instanceGenId })
    if (isParked() || effects.some(({ type }) => type === 'schedule_restart')) scheduleRestart()
  }

  return {
    scheduleRestart,
    noteGone,
    count: () => restarts,
    isParked,

    noteSpawned(run: MonitorRun, manual: boolean): void {
      // A parked supervisor would ignore the "ready" of a retry, and not restart that process after its exit.
      dispatchPttMonitorSup({ type: 'start', manualUnpark: manual || isParked() })
      whileCurrent(state, run, HEALTHY_MS, endStreak)
    },

    noteReady(): void {
      dispatchPttMonitorSup({ type: 'ready', instanceGenId: supervisor.instanceGenId })
      leavePark()
    },

    noteExit(run: MonitorRun, code: number | null, signal: string | null): void {
      const livedMs = Date.now() - run.spawnedAt
      state.immediateExits = livedMs < HEALTHY_MS ? state.immediateExits + 1 : 0
      if (!state.parked) {
        const reason = state.lastReason && ` reason=${state.lastReason}`
        console.warn(
          `[jarn-desktop] ptt-monitor exited (code=${code} signal=${signal}) after ${livedMs}ms${reason} — respawning`,
        )
      }
      reportStreak(code, signal, livedMs)
      if (isDenial(state.lastReason) && !state.parked) {
        // The permission state must know of the denial, or it would not report the next grant as a change.
        deps.recheckGrants()
        if (state.immediateExits >= DENIED_PARK_AFTER && run !== runAtGrant) park()
      }
      noteGone()
    },

    unpark(why: string): void {
      runAtGrant = state.run
      if (!state.parked) return
      leavePark()
      endStreak()
      cancelRestart()
      console.log(`[jarn-desktop] ptt: ${why}; restarting the push-to-talk monitor now`)
      if (!state.run) deps.spawnMonitor({ manualUnpark: true })
    },

    /** Forgets all failures, and cancels a pending restart. */
    reset(): void {
      leavePark()
      endStreak()
      cancelRestart()
      dispatchPttMonitorSup({ type: 'stop' })
    },
  }
}
