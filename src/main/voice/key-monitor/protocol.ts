import type { HelperMicChunk, HelperMicControl, PttMods } from '../../../shared/ipc/ptt.ts'

// The lines of the native helper's "ptt-monitor --trigger=ID [--mic --tap-defer-ms=N]".
//
// stdout   ready hb=SECONDS trigger=ID        the key tap is armed
//          alive holds=N cancels=N secure=0|1 each heartbeat, and at once when secure input changes
//          mods fn=0|1 ctrl=0|1 [key=0|1]
//          at EPOCH_MS                        the time of the "down" or "up" that follows
//          down | guide-down | up | cancel    "cancel": another key joined, so the press was a shortcut
//          mic on | mic off | mic failed REASON | mic-timing TEXT | mic-format TEXT
// fd 3     mic END_AT RMS BASE64             from N ms after the press on, with all that was recorded until then
// stdin    mic-stop REASON
//
// The helper never raises the microphone prompt. It answers "mic failed" without the grant, and when the default
// input is wireless or under a closed lid, because the page then chooses a better device.

export const helperMicArgs = (tapDeferMs: number) => ['--mic', `--tap-defer-ms=${tapDeferMs}`]
export const micStopRequest = (reason: string) => `mic-stop ${reason}\n`

/** Returns the value of a line's "name=value" field. */
export function fieldOf(line: string, name: string): string | undefined {
  const field = line.split(/\s+/).find((word) => word.startsWith(`${name}=`))
  return field?.slice(name.length + 1)
}

export function parseMods(line: string): PttMods {
  const key = fieldOf(line, 'key')
  return {
    fn: fieldOf(line, 'fn') === '1',
    ctrl: fieldOf(line, 'ctrl') === '1',
    ...((key === '0' || key === '1') && { key: key === '1' }),
  }
}

export function parseHelperMicControl(line: string): HelperMicControl | null {
  const [, state, reason] = /^mic ([\w-]+)(?: +(.+))?$/.exec(line.trim()) ?? []
  return state ? { state, ...(reason && { reason }) } : null
}

const MIC_CHUNK = /^mic (\d+(?:\.\d+)?) (\d+(?:\.\d+)?) ([A-Za-z0-9+/]+={0,2})$/

export function parseHelperMicChunk(line: string): HelperMicChunk | null {
  const [, endAt, rms, b64 = ''] = MIC_CHUNK.exec(line.trim()) ?? []
  const chunk = { endAt: Number(endAt), rms: Number(rms), b64 }
  return Number.isFinite(chunk.endAt) && Number.isFinite(chunk.rms) ? chunk : null
}

/** Returns how long the helper's run loop was blocked (-1 when it does not say), or null for any other line. */
export function parseStall(line: string): number | null {
  if (!line.startsWith('ptt-monitor-stall:')) return null
  return Number(/main=(\d+)/.exec(line)?.[1] ?? -1)
}

const STDERR_CLASSES: [RegExp, string][] = [
  [/not trusted|requires Accessibility/i, 'not-trusted'],
  [/Input Monitoring/i, 'input-monitoring-denied'],
  [/tap creation failed/i, 'tap-create-failed'],
  [/tap disabled by/i, 'tap-disabled'],
  [/hook-reinstalled/i, 'hook-reinstalled'],
]

export function classifyStderr(line: string): string {
  const named = /ptt-monitor-reason:\s*([\w-]+)/.exec(line)?.[1]
  return named ?? STDERR_CLASSES.find(([pattern]) => pattern.test(line))?.[1] ?? 'unclassified'
}

/** Whether the class says that macOS refused the helper a permission. */
export const isDenial = (reason: string) => reason === 'not-trusted' || reason === 'input-monitoring-denied'
