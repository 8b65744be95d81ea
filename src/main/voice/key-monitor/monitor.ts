import type { ChildProcess, StdioOptions } from 'node:child_process'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { type PttMods, TAP_DEFER_MS } from '../../../shared/ipc/ptt.ts'
import type { PttHealth } from '../../../shared/voice/ptt-notice.ts'
import { asPttTrigger, PTT_TRIGGER_LABEL, type PttTrigger } from '../../../shared/voice/ptt-trigger.ts'
import type { Helper } from '../../desktop/helper/install.ts'
import { signalChild } from '../../desktop/helper/signal-child.ts'
import type { WindowTarget } from '../../ipc/domain-events.ts'
import type { Presses } from '../hold/presses.ts'
import type { ReportOnce } from '../report-once.ts'
import { isPttMonitorAlive, judgePttHealth } from './health.ts'
import { helperArch } from './helper-arch.ts'
import { createHelperMic } from './helper-mic.ts'
import { createOutputReader } from './output.ts'
import { fieldOf, helperMicArgs } from './protocol.ts'
import { createRestarts } from './restarts.ts'
import { createStartFailures } from './start-failures.ts'
import { createMonitorState, type MonitorRun, onceEnded, pidOf } from './state.ts'
import { pttTriggerForPlatform } from './triggers.ts'
import { createWatchdog } from './watchdog.ts'
import { createWedgedMonitorRestarts } from './wedges.ts'

const WAKE_RESTART_HOLD_RECHECK_MS = 500
/** A monitor that still sends heartbeats at this age ends a streak of wedges. */
const WEDGE_FREE_MS = 10 * 60_000

export interface KeyMonitorDeps {
  os: Pick<OperatingSystem, 'name' | 'run' | 'spawn'>
  helper: Pick<
    Helper,
    | 'axBinaryPath'
    | 'trackHelperChild'
    | 'helperShutdownBegun'
    | 'helperState'
    | 'noteHelperExecFailure'
    | 'noteHelperOk'
    | 'countedApp'
  >
  presses: Presses
  getCharacterWindow(): WindowTarget | null
  helperMicAllowed(): boolean
  onMods(mods: PttMods): void
  /** Called when the health has changed, which it also does whenever a trigger is armed or lost. */
  onChange(health: PttHealth): void
  recheckGrants(): void
  setupRunning(): boolean
  notice(line: string): void
  reportOnce: ReportOnce
}

export type KeyMonitor = ReturnType<typeof createKeyMonitor>

/** Keeps one native helper running that watches the push-to-talk keys. */
export function createKeyMonitor(deps: KeyMonitorDeps) {
  const { os, helper, presses } = deps
  const { releaseOpenPttHold, wantsHelperAudio } = presses
  const state = createMonitorState()
  let trigger = pttTriggerForPlatform(undefined, os.name)
  let rearmTimer: NodeJS.Timeout | undefined
  let lastPushedHealth = ''
  let fnObserved = false
  let arch: string | undefined

  const common = {
    ...deps,
    system: os.name,
    helperArch() {
      arch ??= helperArch(helper.axBinaryPath() ?? '')
      return arch
    },
  }
  const mic = createHelperMic({ ...common, wantsHelperAudio })
  const restarts = createRestarts(state, {
    ...common,
    spawnMonitor,
    helperShutdownBegun: helper.helperShutdownBegun,
  })
  const failures = createStartFailures(state, {
    ...common,
    noteHelperExecFailure: helper.noteHelperExecFailure,
    helperState: helper.helperState,
    restarts: restarts.count,
  })
  const wedges = createWedgedMonitorRestarts(state, {
    ...common,
    releaseOpenPttHold,
    abandon() {
      state.run = undefined
      restarts.scheduleRestart()
    },
  })
  const watchdog = createWatchdog(state, { pushPttHealth, recoverWedgedMonitor: wedges.recoverWedgedMonitor })
  const readOutput = createOutputReader(state, {
    os,
    presses,
    mic,
    watchdog,
    onReady,
    pushPttHealth,
    onMods(mods) {
      fnObserved ||= mods.fn
      deps.onMods(mods)
    },
    onHeartbeat({ spawnedAt }) {
      if (Date.now() - spawnedAt < WEDGE_FREE_MS) return
      wedges.endStreak()
      watchdog.endStreak()
    },
  })

  function getPttHealth(): PttHealth {
    const countedApp = helper.countedApp()
    const health = judgePttHealth(state, watchdog.isSilent(), helper.helperState())
    return { ...health, ...(countedApp !== 'Jarn' && { countedApp }) }
  }

  function pushPttHealth(): void {
    const health = getPttHealth()
    const key = [health.alive, health.reason, health.holder].join(':')
    if (key === lastPushedHealth) return
    lastPushedHealth = key
    console.log(`[jarn-desktop] ptt: health → ${health.reason}${health.alive ? '' : ' (trigger not live)'}`)
    deps.onChange(health)
  }

  function onReady(run: MonitorRun, line: string): void {
    run.armed = true
    run.armedTrigger = asPttTrigger(fieldOf(line, 'trigger'))
    // A trigger that was chosen while this process started is still to be armed.
    if (run.armedTrigger && !rearmTimer) trigger = run.armedTrigger
    const heartbeatMs = watchdog.armHeartbeatWatchdog(run, Number(fieldOf(line, 'hb')))
    const label = run.armedTrigger
      ? PTT_TRIGGER_LABEL[run.armedTrigger]
      : 'trigger UNKNOWN (helper did not report one; it may be an older build arming right ⌘)'
    console.log(
      `[jarn-desktop] ptt-monitor started (pid ${pidOf(run)}) — ${label} armed(hold to talk — release sends), heartbeat every ${heartbeatMs / 1000}s`,
    )
    state.lastReason = ''
    restarts.noteReady()
    failures.reset()
    helper.noteHelperOk()
  }

  function onExit(run: MonitorRun, code: number | null, signal: string | null): void {
    if (state.run !== run) {
      console.log(`[jarn-desktop] ptt-monitor (pid ${pidOf(run)}) exited after being replaced — expected`)
      return
    }
    state.run = undefined
    if (helper.helperShutdownBegun()) {
      console.log(`[jarn-desktop] ptt-monitor exited on app quit (code=${code} signal=${signal})`)
      return
    }
    mic.noteHelperMicExit(code, signal)
    // The next process did not see this press, so it will not report the release.
    releaseOpenPttHold('the helper exited')
    restarts.noteExit(run, code, signal)
    pushPttHealth()
  }

  function onError(run: MonitorRun, error: Error): void {
    // A process that has a pid did start; the error is then about a signal.
    if (state.run !== run || run.child.pid !== undefined) return
    state.run = undefined
    failures.spawnFailed(error, false)
    restarts.noteGone()
    pushPttHealth()
  }

  const mayRecord = () => deps.helperMicAllowed() && !mic.isDisabled()

  function startChild(withMic: boolean): ChildProcess | undefined {
    const path = helper.axBinaryPath()
    const args = ['ptt-monitor', `--trigger=${trigger}`, ...(withMic ? helperMicArgs(TAP_DEFER_MS) : [])]
    const stdio: StdioOptions = withMic ? ['pipe', 'pipe', 'pipe', 'pipe'] : ['ignore', 'pipe', 'pipe']
    try {
      if (path)
        return helper.trackHelperChild(os.spawn(path, args, { stdio, windowsHide: true }), 'ptt-monitor')
      failures.helperMissing()
    } catch (error) {
      failures.spawnFailed(error, true)
    }
  }

  function spawnMonitor({ manualUnpark = false } = {}): void {
    if (state.stopped || helper.helperShutdownBegun()) return
    mic.forget()
    const withMic = mayRecord()
    const child = startChild(withMic)
    if (child) {
      const run: MonitorRun = { child, spawnedAt: Date.now(), withMic, armed: false }
      state.run = run
      restarts.noteSpawned(run, manualUnpark)
      wedges.armReadyDeadline(run)
      child.on('error', (error) => onError(run, error))
      onceEnded(child, (code, signal) => onExit(run, code, signal))
      readOutput(run)
    } else if (helper.helperState() !== 'not-included') restarts.scheduleRestart()
    pushPttHealth()
  }

  /** Ends the current process and forgets all failures. */
  function discardMonitor(): void {
    clearTimeout(rearmTimer)
    rearmTimer = undefined
    restarts.reset()
    wedges.endStreak()
    if (state.run) signalChild(state.run.child, 'SIGTERM')
    state.run = undefined
  }

  /** Replaces the process as soon as no press is in progress. */
  function rearm(waitingLine: string, line: string): void {
    if (state.stopped || helper.helperShutdownBegun()) return
    if (presses.inProgress()) {
      if (!rearmTimer) console.log(`[jarn-desktop] ptt: ${waitingLine} waits for the hold in progress to end`)
      clearTimeout(rearmTimer)
      rearmTimer = setTimeout(rearm, WAKE_RESTART_HOLD_RECHECK_MS, waitingLine, line).unref()
      return
    }
    discardMonitor()
    console.log(`[jarn-desktop] ptt: ${line}`)
    spawnMonitor({ manualUnpark: true })
  }

  function restartMonitorAfterWake(why: string): void {
    if (!state.parked) rearm(`${why} restart`, `re-arming the monitor after ${why}`)
  }

  return {
    getPttHealth,
    restartMonitorAfterWake,
    unpark: restarts.unpark,
    stopHelperMic: mic.stopHelperMic,
    isPttMonitorAlive: () => isPttMonitorAlive(state, watchdog.isSilent()),
    isParked: restarts.isParked,
    getPttTrigger: () => trigger,
    getArmedTrigger: () => state.run?.armedTrigger,
    fnEverObserved: () => fnObserved,

    startPttMonitor(initialTrigger?: PttTrigger): void {
      state.stopped = false
      trigger = pttTriggerForPlatform(initialTrigger, os.name)
      if (!state.run && !state.restartTimer) spawnMonitor({ manualUnpark: true })
    },

    stopPttMonitor(): void {
      state.stopped = true
      state.lastReason = ''
      discardMonitor()
      failures.reset()
      watchdog.endStreak()
      presses.reset()
      pushPttHealth()
    },

    rearmForTrigger(next: PttTrigger): void {
      trigger = pttTriggerForPlatform(next, os.name)
      rearm('trigger change', `trigger → ${PTT_TRIGGER_LABEL[trigger]} — re-arming the monitor`)
    },

    /** A monitor that started before the microphone was granted records no press. */
    rearmForMicrophone(): void {
      if (state.run && !state.run.withMic && mayRecord())
        rearm('the microphone', 're-arming the monitor, which may record now')
    },

    onSuspend(): void {
      if (state.stopped) return
      watchdog.suspend()
      console.log('[jarn-desktop] ptt: system suspending; heartbeat watchdog paused until resume')
      // The release may happen during the sleep, and the microphone would stay open after it.
      presses.abandon('suspend')
    },

    onWake(why: 'wake' | 'unlock-screen'): void {
      if (state.stopped) return
      watchdog.resume()
      console.log(
        why === 'wake'
          ? '[jarn-desktop] ptt: system resumed, heartbeat clock reset; restarting the monitor fresh'
          : '[jarn-desktop] ptt: screen unlocked, heartbeat clock reset; re-arming the monitor',
      )
      pushPttHealth()
      restartMonitorAfterWake(why)
    },
  }
}
