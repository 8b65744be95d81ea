import type { ChildProcess } from 'node:child_process'
import type { PttTrigger } from '../../../shared/voice/ptt-trigger.ts'

const PIPES_CLOSE_MS = 250

/** One monitor process. Its handlers and timers do nothing once it is no longer `MonitorState.run`. */
export interface MonitorRun {
  readonly child: ChildProcess
  readonly spawnedAt: number
  /** Whether it records the microphone during a press. */
  readonly withMic: boolean
  /** Whether its key tap is armed. */
  armed: boolean
  armedTrigger?: PttTrigger
  /** Replaced each time secure input goes on, so that the result of an earlier holder lookup is not seen. */
  secureInput?: { holder?: string }
}

/** What the key monitor's modules share. */
export interface MonitorState {
  stopped: boolean
  run?: MonitorRun
  restartTimer?: NodeJS.Timeout
  /** Consecutive exits of processes that never became healthy. */
  immediateExits: number
  /** Waiting for a permission. */
  parked: boolean
  helperUnrunnable: boolean
  /** The class of the last classified line on standard error; empty since a "ready". */
  lastReason: string
  lastStderrLine: string
}

export const createMonitorState = (): MonitorState => ({
  stopped: true,
  immediateExits: 0,
  parked: false,
  helperUnrunnable: false,
  lastReason: '',
  lastStderrLine: '',
})

export const pidOf = ({ child }: MonitorRun) => child.pid ?? 'unknown'
export const lastOutput = (state: MonitorState) => `Last helper output: ${state.lastStderrLine || '<none>'}`

/** Calls back after the delay if the run is still the current one. */
export function whileCurrent(state: MonitorState, run: MonitorRun, delayMs: number, callback: () => void) {
  return setTimeout(() => state.run === run && callback(), delayMs).unref()
}

/**
 * Calls back when the process has exited and its last lines, which say why, have been read. "exit" can be emitted
 * before them, and "close" never is if another process has inherited a pipe.
 */
export function onceEnded(
  child: ChildProcess,
  callback: (code: number | null, signal: string | null) => void,
): void {
  child.once('exit', (code, signal) => {
    const timer = setTimeout(end, PIPES_CLOSE_MS).unref()
    child.once('close', end)
    function end(): void {
      clearTimeout(timer)
      child.off('close', end)
      callback(code, signal)
    }
  })
}
