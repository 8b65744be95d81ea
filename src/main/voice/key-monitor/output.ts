import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { PttMods } from '../../../shared/ipc/ptt.ts'
import type { Presses } from '../hold/presses.ts'
import { readLines } from '../read-lines.ts'
import type { createHelperMic } from './helper-mic.ts'
import { classifyStderr, fieldOf, isDenial, parseMods, parseStall } from './protocol.ts'
import { resolveSecureInputHolder } from './secure-input.ts'
import type { MonitorRun, MonitorState } from './state.ts'
import { PttStderrGate } from './stderr-gate.ts'
import type { createWatchdog } from './watchdog.ts'

interface OutputDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  presses: Presses
  mic: ReturnType<typeof createHelperMic>
  watchdog: ReturnType<typeof createWatchdog>
  onReady(run: MonitorRun, line: string): void
  onHeartbeat(run: MonitorRun): void
  onMods(mods: PttMods): void
  pushPttHealth(): void
}

/** Returns the function that reads a monitor's three output pipes and passes each line to its handler. */
export function createOutputReader(state: MonitorState, deps: OutputDeps) {
  const { presses, mic, watchdog, pushPttHealth } = deps
  const gate = new PttStderrGate()
  let edgeAt: number | undefined

  function setSecureInput(run: MonitorRun, on: boolean): void {
    if (on === (run.secureInput !== undefined)) return
    const secureInput: MonitorRun['secureInput'] = on ? {} : undefined
    run.secureInput = secureInput
    if (!secureInput) return
    void resolveSecureInputHolder(deps.os).then((holder) => {
      if (holder) secureInput.holder = holder
      pushPttHealth()
    })
  }

  function handleStdout(run: MonitorRun, line: string): void {
    const [word = ''] = line.split(' ')
    const rest = line.slice(word.length + 1)
    const at = edgeAt ?? Date.now()
    edgeAt = undefined
    if (word === 'at') edgeAt = Number(rest) || undefined
    else if (line === 'down') presses.down('act', at)
    else if (line === 'guide-down') presses.down('guide', at)
    else if (line === 'up') presses.up(at)
    else if (line === 'cancel') presses.cancel()
    else if (word === 'mic') mic.handleHelperMicControl(run.child, line)
    else if (word === 'mic-timing') console.log(`[jarn-latency] ptt-mic helper ${rest}`)
    else if (word === 'mic-format') console.log(`[jarn-mic] ptt-mic helper capture ${rest}`)
    else if (word === 'mods') deps.onMods(parseMods(line))
    else if (word === 'ready') deps.onReady(run, line)
    else if (word === 'alive') {
      setSecureInput(run, fieldOf(line, 'secure') === '1')
      deps.onHeartbeat(run)
    }
  }

  function handleStderr(run: MonitorRun, line: string): void {
    const blockedMs = parseStall(line)
    if (blockedMs !== null) {
      watchdog.handleMainStall(run, blockedMs)
      return
    }
    watchdog.noteOutput()
    state.lastStderrLine = line
    const kind = classifyStderr(line)
    if (kind === 'hook-reinstalled') {
      console.log(`[jarn-desktop] ptt-monitor [hook-reinstalled]: ${line}`)
      return
    }
    if (kind !== 'unclassified') state.lastReason = kind
    if (state.parked && isDenial(kind)) return
    const verdict = gate.offer(line, Date.now())
    if (verdict === 'print') console.warn(`[jarn-desktop] ptt-monitor [${kind}]: ${line}`)
    else if (verdict === 'summary') {
      console.warn(
        `[jarn-desktop] ptt-monitor: ${gate.takeSummary()} debug lines suppressed in the last minute`,
      )
    }
  }

  return function readOutput(run: MonitorRun): void {
    const { stdin, stdout, stderr, stdio } = run.child
    const isCurrent = () => state.run === run
    stdin?.on('error', () => {})
    readLines(stdout, (line) => {
      if (!isCurrent()) return
      watchdog.noteOutput()
      handleStdout(run, line)
      pushPttHealth()
    })
    // A process that is about to exit may not end its last line.
    stderr?.setEncoding('utf8').on('data', (chunk: string) => {
      for (const line of chunk.split('\n')) if (isCurrent() && line.trim()) handleStderr(run, line.trim())
    })
    readLines(stdio[3] as typeof stdout, (line) => isCurrent() && mic.handleChunk(line))
  }
}
