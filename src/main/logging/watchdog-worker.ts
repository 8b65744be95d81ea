// Both functions run in a worker that is started from their source text, because the bundle has no separate
// file for it. They may use only types and globals from outside.

export interface TickFacts {
  now: number
  /** The main thread's last heartbeat. */
  beatAt: number
  /** The time since the worker's own last tick. */
  workerGapMs: number
  /** The last wake from a sleep; 0 before any. */
  baselineAt: number
  /** The last reported length of the current stall; 0 when there is none. */
  reportedMs: number
  tickMs: number
  stallMs: number
  repeatAtMs: number
}

type TickVerdict =
  | { kind: 'suspend' }
  | { kind: 'ok'; recoveredFromMs: number }
  | { kind: 'stall'; stalledMs: number; report: boolean }

export function judgeTick(facts: TickFacts): TickVerdict {
  const { now, beatAt, workerGapMs, baselineAt, reportedMs, tickMs, stallMs, repeatAtMs } = facts
  // When the worker is late too, the whole machine was suspended.
  if (workerGapMs > Math.min(3 * tickMs, tickMs + stallMs / 2)) return { kind: 'suspend' }
  if (now - beatAt < stallMs) return { kind: 'ok', recoveredFromMs: reportedMs }
  const stalledMs = now - Math.max(beatAt, baselineAt)
  if (stalledMs < stallMs && reportedMs === 0) return { kind: 'ok', recoveredFromMs: 0 }
  const report =
    stalledMs >= stallMs && (reportedMs === 0 || (reportedMs < repeatAtMs && stalledMs >= repeatAtMs))
  return { kind: 'stall', stalledMs, report }
}

export interface WatchdogData {
  beat: SharedArrayBuffer
  crumbLength: SharedArrayBuffer
  crumb: SharedArrayBuffer
  logPath: string
  tickMs: number
  stallMs: number
  repeatAtMs: number
}

export function watchMainThread(data: WatchdogData, judge: typeof judgeTick): void {
  const { appendFileSync } = process.getBuiltinModule('node:fs')
  const { Session } = process.getBuiltinModule('node:inspector')
  const STACK_WAIT_MS = 2000
  const STACK_FRAMES_MAX = 12
  const { logPath, tickMs, stallMs, repeatAtMs } = data
  const beat = new BigInt64Array(data.beat)
  const crumbLength = new Int32Array(data.crumbLength)
  let lastTick = Date.now()
  let baselineAt = 0
  let reportedMs = 0
  let session: InstanceType<typeof Session> | undefined
  let takeStack: ((frames: string[]) => void) | undefined

  const seconds = (ms: number) => Math.round(ms / 1000)

  function log(level: 'warn' | 'error', message: string): void {
    try {
      const line = `${new Date().toISOString()} [main-watchdog] ${level}: ${message}\n`
      appendFileSync(logPath, line, { mode: 0o600 })
    } catch {
      // The main thread's writer reports disk failures.
    }
  }

  function readCrumb(): string {
    const length = Math.min(Math.max(Atomics.load(crumbLength, 0), 0), data.crumb.byteLength)
    // The decoder does not accept shared memory.
    const text = new TextDecoder().decode(new Uint8Array(data.crumb, 0, length).slice())
    return text.replace(/\s+/g, ' ').trim() || '(nothing logged yet)'
  }

  function attach(): InstanceType<typeof Session> {
    const attached = new Session()
    attached.connectToMainThread()
    const files = new Map<string, string>()
    attached.on('Debugger.scriptParsed', ({ params }) => {
      files.set(params.scriptId, params.url.split(/[\\/]/).pop()!)
    })
    attached.on('Debugger.paused', ({ params }) => {
      try {
        const frames = params.callFrames.slice(0, STACK_FRAMES_MAX).map(({ functionName, location }) => {
          const file = files.get(location.scriptId) || '?'
          return `${functionName || '(anonymous)'} ${file}:${location.lineNumber + 1}:${(location.columnNumber ?? 0) + 1}`
        })
        takeStack?.(frames)
      } finally {
        // A debugger pause that arrives late must not block the main thread.
        takeStack = undefined
        attached.post('Debugger.resume')
        attached.post('Debugger.disable')
      }
    })
    return attached
  }

  function askForStack(stalledMs: number): void {
    if (takeStack) return
    try {
      session ??= attach()
      session.post('Debugger.enable')
      session.post('Debugger.pause')
    } catch (error) {
      log('warn', `could not ask for main's stack: ${(error as Error).message}`)
      return
    }
    const overdue = setTimeout(() => {
      takeStack = undefined
      log(
        'error',
        `main thread gave no stack within ${seconds(STACK_WAIT_MS)}s of a block of ${seconds(stalledMs)}s, so it is inside a native call (a synchronous system or library call), not a loop`,
      )
    }, STACK_WAIT_MS)
    takeStack = (frames) => {
      clearTimeout(overdue)
      log('error', `main thread stack ${frames.join(' <- ') || '(the pause gave no frames)'}`)
    }
  }

  setInterval(() => {
    const now = Date.now()
    const workerGapMs = now - lastTick
    lastTick = now
    const beatAt = Number(Atomics.load(beat, 0))
    const verdict = judge({ now, beatAt, workerGapMs, baselineAt, reportedMs, tickMs, stallMs, repeatAtMs })
    if (verdict.kind === 'suspend') {
      baselineAt = now
    } else if (verdict.kind === 'ok') {
      if (verdict.recoveredFromMs > 0) {
        log(
          'warn',
          `main thread answered again after a block of at least ${seconds(verdict.recoveredFromMs)}s`,
        )
      }
      reportedMs = 0
    } else if (verdict.report) {
      const first = reportedMs === 0
      reportedMs = verdict.stalledMs
      log(
        'error',
        `main thread BLOCKED for ${seconds(reportedMs)}s (the worker ran on time, so not a sleep). Last thing main logged: ${readCrumb()}`,
      )
      if (first) askForStack(reportedMs)
    }
  }, tickMs)
}
