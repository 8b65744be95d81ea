/** The assumed speaking rate. */
export const OUT_CHARS_PER_SEC = 15
const OUT_CUT_RATIO = 0.6
const OUT_SUSPECT_RATIO = 0.35
const MIN_LOGGED_MS = 250

export interface HeardUtterance {
  transcript: string
  audibleMs: number
  /** The count, the sum and the maximum of the audible RMS samples. */
  samples: number
  sum: number
  peak: number
  /** Why it was cut; undefined when it played to its end. */
  cutBy?: string
  /** Report it even when it was very short. */
  force: boolean
  lastResponseDone: string
}

/**
 * Compares what was heard with the length of its transcript. Returns the log line, or null for a mere click. A
 * warning does not quote the transcript, because warnings are sent to analytics.
 */
export function judgeUtterance(heard: HeardUtterance): { level: 'log' | 'warn'; line: string } | null {
  const { transcript, audibleMs, samples, cutBy } = heard
  if (samples === 0)
    return {
      level: 'warn',
      line: '[jarn-audio] utterance SILENT — the server sent audio and none of it was audible',
    }
  if (audibleMs < MIN_LOGGED_MS && !heard.force) return null

  const expectedMs = Math.round((transcript.length / OUT_CHARS_PER_SEC) * 1000)
  const expected = expectedMs > 0 ? ` (expected ~${expectedMs}ms for ${transcript.length} chars)` : ''
  const levels = `rms=${(heard.sum / samples).toFixed(3)} peak=${heard.peak.toFixed(3)}`
  const describe = (verdict: string, quoted = '') =>
    `[jarn-audio] utterance ${verdict} ${audibleMs}ms audible${expected} ${levels}${quoted}`
  if (cutBy !== undefined) return { level: 'warn', line: `${describe('CUT')} cause=${cutBy || 'unknown'}` }
  const quoted = transcript && `, "${transcript.slice(0, 70)}"`
  if (audibleMs >= expectedMs * OUT_CUT_RATIO) return { level: 'log', line: describe('COMPLETE', quoted) }

  const isSuspect = audibleMs < expectedMs * OUT_SUSPECT_RATIO
  const rate = ((transcript.length * 1000) / Math.max(1, audibleMs)).toFixed(1)
  const short = `${describe('SHORT', isSuspect ? '' : quoted)} (${rate} chars/s, brisker than the ${OUT_CHARS_PER_SEC} chars/s baseline; no interrupt seen, so NOT treated as truncation)`
  if (!isSuspect) return { level: 'log', line: short }
  return {
    level: 'warn',
    line: `${short} SUSPECTED CUT: under ${OUT_SUSPECT_RATIO} of expected; last response.done=${heard.lastResponseDone || 'none'}`,
  }
}
