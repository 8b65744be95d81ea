/*
 * Ends a monitor that hangs, in growing steps, and limits how often this may happen in a row. A
 * wedge comes from outside or from the ready deadline; it is handled once per run, either at once
 * or after a cool-down. The restart releases an open hold, disarms the run and signals the
 * process. Timers are tied to the current run, so they lapse when it is replaced. The count grows
 * until endStreak clears it.
 */
import { signalChild } from '../../desktop/helper/signal-child.ts'
import type { ReportOnce } from '../report-once.ts'
import { lastOutput, type MonitorRun, type MonitorState, pidOf, whileCurrent } from './state.ts'

export const WEDGE_RESTART_LIMIT = 3
export const WEDGE_COOLDOWN_MS = 5 * 60_000
export const READY_DEADLINE_MS = 10_000
const WEDGE_KILL_GRACE_MS = 1000
const COOLDOWN_MARGIN_MS = 250

export type WedgeKind = 'heartbeat-lost' | 'main-stalled' | 'never-armed'

interface WedgeDeps {
  releaseOpenPttHold(reason: string): unknown
  /** Gives up on the current process and schedules another. */
  abandon(): void
  helperArch(): string
  reportOnce: ReportOnce
}

/** Kills a monitor that runs but does not work. Its exit then starts the next one. */
export function createWedgedMonitorRestarts(state: MonitorState, deps: WedgeDeps) {
  let wedgeRestarts = 0
  let cooldownUntil = 0
  /** The process that is being killed, or that waits for the end of the cool-down. */
  let handled: MonitorRun | undefined

  function kill(run: MonitorRun): void {
    signalChild(run.child, 'SIGTERM')
    // SIGKILL follows after 1000 ms and abandonment after 1000 ms more, in each case only if the
    // run is still current. A normal exit that clears the run ends the sequence.
    whileCurrent(state, run, WEDGE_KILL_GRACE_MS, () => {
      console.warn(`[jarn-desktop] ptt: pid ${pidOf(run)} ignored SIGTERM — SIGKILL`)
      signalChild(run.child, 'SIGKILL')
      whileCurrent(state, run, WEDGE_KILL_GRACE_MS, () => {
        console.warn(
          `[jarn-desktop] ptt: pid ${pidOf(run)} survived SIGKILL — abandoning it and spawning a fresh monitor`,
        )
        deps.abandon()
      })
    })
  }

  function startCooldown(kind: WedgeKind): void {
    cooldownUntil = Date.now() + WEDGE_COOLDOWN_MS
    console.error(
      `[jarn-desktop] ptt: the monitor has gone mute ${wedgeRestarts} times in a row (${kind}) — restarting it is not fixing it. Backing off to one attempt every ${WEDGE_COOLDOWN_MS / 60_000} minutes; push-to-talk is DOWN in between. ${lastOutput(state)}`,
    )
    deps.reportOnce('ptt-monitor wedges again on every restart', {
      where: 'ptt.wedge_loop',
      data: {
        kind,
        wedges: wedgeRestarts,
        reason: state.lastReason || 'unknown',
        cooldown_ms: WEDGE_COOLDOWN_MS,
        arch: process.arch,
      },
    })
  }

  function restart(run: MonitorRun, kind: WedgeKind, detail: string): void {
    wedgeRestarts += 1
    // With a limit of 3, the fourth restart opens the cool-down but still goes ahead itself; the
    // next wedge has to wait. Every further restart opens a new cool-down, which gives the slow
    // rhythm.
    if (wedgeRestarts > WEDGE_RESTART_LIMIT) startCooldown(kind)
    console.warn(`[jarn-desktop] ptt: restarting the wedged ptt-monitor (pid ${pidOf(run)}) — ${detail}`)
    deps.releaseOpenPttHold('the helper is being restarted')
    // The watchdog's next tick sees this and stops its timer, so a process being killed is not
    // judged for silence.
    run.armed = false
    run.armedTrigger = undefined
    kill(run)
  }

  function recoverWedgedMonitor(run: MonitorRun, kind: WedgeKind, detail: string): void {
    const waitMs = cooldownUntil - Date.now()
    // The microphone must not stay open until the cool-down ends.
    if (waitMs > 0) deps.releaseOpenPttHold('the helper stopped responding')
    // Comes after the release above, so a repeated call during the cool-down can still end a hold
    // although the run is already handled.
    if (handled === run) return
    handled = run
    // A wedge found 60,000 ms into the cool-down waits 240,000 ms plus the margin of 250 ms. If
    // the process is replaced meanwhile, the restart is dropped.
    if (waitMs > 0) whileCurrent(state, run, waitMs + COOLDOWN_MARGIN_MS, () => restart(run, kind, detail))
    else restart(run, kind, detail)
  }

  return {
    recoverWedgedMonitor,

    armReadyDeadline(run: MonitorRun): void {
      whileCurrent(state, run, READY_DEADLINE_MS, () => {
        // A run that is already being handled needs no second report for the same trouble.
        if (run.armed || handled === run) return
        console.warn(
          `[jarn-desktop] ptt-monitor (pid ${pidOf(run)}) is running but never armed the tap within ${READY_DEADLINE_MS}ms — push-to-talk is not live. ${lastOutput(state)}`,
        )
        deps.reportOnce('ptt-monitor never reported the tap armed', {
          where: 'ptt.never_ready',
          data: {
            reason: state.lastReason || 'none',
            pid: run.child.pid ?? -1,
            arch: process.arch,
            helper_arch: deps.helperArch(),
          },
        })
        recoverWedgedMonitor(run, 'never-armed', `no \`ready\` within ${READY_DEADLINE_MS}ms`)
      })
    },

    // Clears the cool-down too, so the next wedge is treated at once and counts as the first.
    endStreak(): void {
      wedgeRestarts = 0
      cooldownUntil = 0
    },
  }
}
