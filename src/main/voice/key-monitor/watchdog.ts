/*
 * Polls the armed monitor once per heartbeat interval and asks for its recovery when its output
 * stays away too long. Output resets the baseline, while late ticks are credited to the child,
 * because Jarn could not read during them. Suspension pauses the judgement until a resume or fresh
 * output. A monitor that reports its own main loop as blocked takes the same path to recovery.
 * Reports are limited to one per streak, but recovery is asked for regardless.
 */
import { reportError } from '../../logging/error-reports.ts'
import { track } from '../../telemetry/analytics/track.ts'
import { type MonitorRun, type MonitorState, pidOf } from './state.ts'
import type { WedgeKind } from './wedges.ts'

const FIRST_HEARTBEAT_MS = 5000
const MIN_HEARTBEAT_MS = 1000
const MISSED_HEARTBEATS = 3

interface WatchdogDeps {
  pushPttHealth(): void
  recoverWedgedMonitor(run: MonitorRun, kind: WedgeKind, detail: string): void
}

const seconds = (ms: number) => Math.round(ms / 1000)

/** Notices a monitor that runs but has stopped writing. Time in which Jarn itself did not run is not counted. */
export function createWatchdog(state: MonitorState, deps: WatchdogDeps) {
  let heartbeatMs = FIRST_HEARTBEAT_MS
  let heartbeatTimer: NodeJS.Timeout | undefined
  let lastOutputAt = 0
  let lastTickAt = 0
  /** How late the ticks have been since the last output. */
  let mainLostMs = 0
  let suspendedAt: number | undefined
  let heartbeatLostReported = false
  let stallStreakReported = false

  const silenceMs = () => Date.now() - lastOutputAt - mainLostMs
  // At the first interval of 5000 ms, silence must exceed 15,000 ms after the lost time has been
  // taken off.
  const isSilent = () => suspendedAt === undefined && silenceMs() > MISSED_HEARTBEATS * heartbeatMs

  function noteOutput(): void {
    lastOutputAt = Date.now()
    mainLostMs = 0
    heartbeatLostReported = false
  }

  function reportStall(kind: 'silent' | 'main-stalled', silentMs: number, run: MonitorRun): void {
    // Shared by both kinds of stall, so a silent monitor after a blocked one adds no second report
    // before endStreak.
    if (stallStreakReported) {
      console.log(
        `[jarn-desktop] ptt: stall (${kind}) is part of a streak already reported; repairing quietly`,
      )
      return
    }
    stallStreakReported = true
    const facts = { kind, silent_ms: silentMs, heartbeat_ms: heartbeatMs }
    const missed = Math.floor(silentMs / heartbeatMs)
    reportError('ptt-monitor stopped emitting heartbeats while still running', {
      where: 'ptt.heartbeat_lost',
      data: { ...facts, missed, main_lost_ms: mainLostMs, pid: run.child.pid ?? -1 },
    })
    track('ptt_heartbeat_stall', facts)
  }

  function judgeSilence(run: MonitorRun): void {
    // Judged again, because output read since the tick has reset the baseline, or the run may have
    // been replaced.
    if (state.run !== run || !isSilent()) return
    const silentMs = silenceMs()
    if (!heartbeatLostReported) {
      heartbeatLostReported = true
      console.warn(
        `[jarn-desktop] ptt: no heartbeat from ptt-monitor for ${seconds(silentMs)}s (pid=${pidOf(run)}, expected one every ${seconds(heartbeatMs)}s) — the child is alive but has stopped talking; restarting it`,
      )
      reportStall('silent', silentMs, run)
      deps.pushPttHealth()
    }
    // Repeats on later ticks while the silence lasts; the receiver must therefore accept several
    // calls for one run.
    deps.recoverWedgedMonitor(run, 'heartbeat-lost', `silent for ${seconds(silentMs)}s`)
  }

  function tick(run: MonitorRun): void {
    if (state.run !== run || !run.armed) {
      clearInterval(heartbeatTimer)
      return
    }
    const gapMs = Date.now() - lastTickAt
    lastTickAt = Date.now()
    // Output newer than the suspension proves that the machine is awake, even if no resume was
    // announced. Until then the tick judges nothing.
    if (suspendedAt !== undefined && lastOutputAt <= suspendedAt) return
    suspendedAt = undefined
    // At 5000 ms, a gap of 12,000 ms restarts the baseline, while one of 7000 ms adds 2000 ms of
    // lost time below.
    if (gapMs > 2 * heartbeatMs) {
      console.log(
        `[jarn-desktop] ptt: watchdog tick arrived ${seconds(gapMs)}s late — treating it as a sleep/suspend gap, resetting the heartbeat baseline (not a wedge)`,
      )
      noteOutput()
      deps.pushPttHealth()
      return
    }
    mainLostMs += Math.max(0, gapMs - heartbeatMs)
    // Output that is waiting in the pipe is read before an immediate runs.
    if (isSilent()) setImmediate(judgeSilence, run)
  }

  return {
    noteOutput,
    isSilent,

    /** Without a number, the interval of the previous monitor is kept. Returns the interval. */
    armHeartbeatWatchdog(run: MonitorRun, heartbeatSeconds: number): number {
      // An interval of 0.2 s is raised to 1000 ms, and NaN leaves the present value.
      if (Number.isFinite(heartbeatSeconds)) heartbeatMs = Math.max(MIN_HEARTBEAT_MS, heartbeatSeconds * 1000)
      clearInterval(heartbeatTimer)
      // Both baselines start now, so that time before arming counts neither as silence nor as a
      // late tick.
      noteOutput()
      lastTickAt = Date.now()
      heartbeatTimer = setInterval(tick, heartbeatMs, run).unref()
      return heartbeatMs
    },

    handleMainStall(run: MonitorRun, blockedMs: number): void {
      if (suspendedAt !== undefined) return
      console.warn(
        `[jarn-desktop] ptt: ptt-monitor (pid ${pidOf(run)}) reports its main run loop blocked for ${seconds(blockedMs)}s; restarting it`,
      )
      reportStall('main-stalled', blockedMs, run)
      deps.recoverWedgedMonitor(run, 'main-stalled', `main run loop blocked ${blockedMs}ms`)
    },

    suspend(): void {
      suspendedAt = Date.now()
    },
    // Moves the tick time as well, or the next tick would see the whole sleep as its gap.
    resume(): void {
      suspendedAt = undefined
      lastTickAt = Date.now()
      noteOutput()
    },
    endStreak(): void {
      stallStreakReported = false
    },
  }
}
