import type { ChildProcess } from 'node:child_process'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'

const READY_TIMEOUT_MS = 5000
export const FAIL_STREAK_MAX = 3
export const FAIL_HOLD_MS = 60_000
export const IDLE_STOP_MS = 30_000
/** A helper that exits sooner after its ready line counts as having failed. */
const HEALTHY_MS = 5000
const WATCH_REFUSED_EXIT = 3
const MAX_UNREAD_CHARS = 1024 * 1024
const SIGKILL_AFTER_MS = 1500

export interface WatchProcessDeps {
  os: Pick<OperatingSystem, 'spawn'>
  axBinaryPath(): string | null | undefined
  trackHelperChild(child: ChildProcess, label: string): unknown
  helperShutdownBegun(): boolean
  screenCaptureAllowed(): boolean
}

interface Watcher {
  label: string
  fps: number
  log(line: string): void
  /** What is used instead when the helper refuses, for the log. */
  fallback: string
  /** Receives the lines of one chunk of output, except errors. */
  onLines(lines: JsonObject[]): void
  /** Output was dropped, so changes may have been missed. */
  onGap(): void
  onGone(): void
  /** Keeps the helper from being stopped as idle. */
  inUse(): boolean
}

interface Run {
  child: ChildProcess
  readyAt?: number
  readyTimer: NodeJS.Timeout
}

/** Runs the helper's "watch" mode on demand, stops it when idle, and holds off after refusals and failures. */
export function createWatchProcess(deps: WatchProcessDeps, watcher: Watcher) {
  const { log } = watcher
  let run: Run | undefined
  let idleTimer: NodeJS.Timeout | undefined
  let failStreak = 0
  let holdUntil = 0

  function countFailure(line?: string): void {
    if (line) log(line)
    if (++failStreak < FAIL_STREAK_MAX) return
    holdUntil = Date.now() + FAIL_HOLD_MS
    log(`helper failed ${failStreak} times in a row, not retrying for ${FAIL_HOLD_MS / 1000} s`)
  }

  function stop(): void {
    if (!run) return
    const { child, readyTimer } = run
    run = undefined
    clearTimeout(readyTimer)
    child.stdin?.end()
    if (child.kill()) setTimeout(() => child.kill('SIGKILL'), SIGKILL_AFTER_MS).unref()
    watcher.onGone()
  }

  function touch(): void {
    clearTimeout(idleTimer)
    idleTimer = setTimeout(() => {
      if (watcher.inUse()) return touch()
      if (run) log(`no waiters for ${IDLE_STOP_MS / 1000} s, stopping the helper`)
      stop()
    }, IDLE_STOP_MS).unref()
  }

  function exited({ readyAt }: Run, code: number | null, signal: string | null): void {
    if (code === WATCH_REFUSED_EXIT) {
      holdUntil = Date.now() + FAIL_HOLD_MS
      log(`helper refused to watch (exit 3), ${watcher.fallback}`)
      return
    }
    if (code) log(`helper exited with code ${code}`)
    else if (signal && signal !== 'SIGTERM') log(`helper died from ${signal}`)
    if (readyAt === undefined || Date.now() - readyAt < HEALTHY_MS) countFailure()
  }

  function takeLines(current: Run, texts: string[]): void {
    const lines: JsonObject[] = []
    for (const line of texts.map((text) => asObject(parseJson(text)))) {
      const detail = textOr(line?.detail, '').slice(0, 120)
      if (typeof line?.error === 'string') log(`helper error: ${line.error}${detail && ` (${detail})`}`)
      else if (line) lines.push(line)
    }
    if (lines.some(({ ready }) => ready === true)) {
      current.readyAt = Date.now()
      clearTimeout(current.readyTimer)
    }
    if (current.readyAt !== undefined && Date.now() - current.readyAt >= HEALTHY_MS) failStreak = 0
    watcher.onLines(lines)
  }

  function follow(child: ChildProcess): void {
    const end = (report: () => void) => {
      if (run !== current) return
      report()
      stop()
    }
    const tooLate = () =>
      countFailure(`helper printed no ready line within ${READY_TIMEOUT_MS} ms, stopping it`)
    const current: Run = { child, readyTimer: setTimeout(end, READY_TIMEOUT_MS, tooLate).unref() }
    run = current
    let unread = ''
    child.stdout?.setEncoding('utf8').on('data', (chunk: string) => {
      if (!deps.screenCaptureAllowed()) end(() => log('stopping the helper (privacy)'))
      if (run !== current) return
      const overflows = unread.length + chunk.length > MAX_UNREAD_CHARS
      const texts = overflows ? [''] : (unread + chunk).split('\n')
      unread = texts.pop()!
      if (overflows) watcher.onGap()
      else takeLines(current, texts)
    })
    child.stderr?.on('data', (chunk) => log(`helper stderr: ${String(chunk).trim().slice(0, 300)}`))
    child.stdin?.on('error', ({ message }) => run === current && log(`helper stdin: ${message}`))
    child.on('error', ({ message }) => end(() => countFailure(`spawn error: ${message}`)))
    child.on('exit', (code, signal) => end(() => exited(current, code, signal)))
  }

  return {
    stop,
    isRunning: () => run !== undefined,
    /** Marks the helper as in use. */
    touch,
    write: (line: object) => void run?.child.stdin?.write(`${JSON.stringify(line)}\n`),

    /** Returns whether a helper runs. It may not be ready yet. */
    start(): boolean {
      const allowed = deps.screenCaptureAllowed() && !deps.helperShutdownBegun()
      if (!allowed) stop()
      else touch()
      if (run) return true
      const path = allowed && Date.now() >= holdUntil && deps.axBinaryPath()
      if (!path) return false
      try {
        const args = ['watch', `--fps=${watcher.fps}`, `--exclude-pid=${process.pid}`]
        const child = deps.os.spawn(path, args, { stdio: ['pipe', 'pipe', 'pipe'], windowsHide: true })
        deps.trackHelperChild(child, watcher.label)
        follow(child)
      } catch (error) {
        countFailure(`spawn threw: ${messageOf(error)}`)
      }
      return run !== undefined
    },
  }
}
