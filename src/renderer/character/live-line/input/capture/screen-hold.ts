import { reportError } from '../../../../shared/analytics/error-reporting.ts'
import type { InputStats } from '../meter/input-probe.ts'
import { type JudgedHold, type JudgeHoldDeps, judgeInputHold } from '../meter/judge-hold.ts'

const MIN_PTT_CAPTURE_MS = 250
/** The voice service refuses to commit less than 100 ms of audio. */
const MIN_MIC_HOT_MS = 150

export interface EndedHold extends Pick<JudgedHold, 'holdMs' | 'choice'> {
  reason: string
  /** The audio in the turn: the live microphone without the drawing time, and what was appended. */
  micMs: number
  /** Undefined when the user did not draw. */
  drawnMs: number | undefined
  released: boolean
  heard: InputStats
}

/** Returns why a released hold must not be sent, or null when it may. Logs the reason, and tells the user. */
export function screenHold(deps: JudgeHoldDeps, hold: EndedHold): 'no-ask' | 'too-short' | 'no-audio' | null {
  const { reason, holdMs, micMs, drawnMs, released, choice, heard } = hold
  const times = `hold=${holdMs}ms micHot=${micMs}ms`
  const tooShortHold = holdMs < MIN_PTT_CAPTURE_MS
  const tooShortMic = micMs < MIN_MIC_HOT_MS

  if (tooShortMic && drawnMs !== undefined) {
    console.log(
      `[jarn-latency] ptt-turn NOT ANSWERED (${reason}) ${times} drawn=${drawnMs}ms — the hold only drew a mark, nothing was said after it; no commit, no response`,
    )
    return 'no-ask'
  }
  if (tooShortMic) {
    console.warn(
      `[jarn-latency] ptt-turn DROPPED ${times} (needs micHot≥${MIN_MIC_HOT_MS}ms of real audio), nothing was sent`,
    )
    reportError('push-to-talk turn dropped before it was sent', {
      where: 'ptt.turn_dropped',
      level: 'warning',
      data: {
        holdMs,
        micHotMs: micMs,
        reason,
        tooShortHold,
        tooShortMic,
        released,
        choice: choice?.reason ?? 'unknown',
      },
    })
    deps.onMicIssue(
      tooShortHold
        ? 'That was too quick. Hold the key down while you talk.'
        : 'The mic opened too late for that one. Hold it again.',
    )
    return 'too-short'
  }
  if (tooShortHold)
    console.log(
      `[jarn-latency] ptt-turn under the ${MIN_PTT_CAPTURE_MS}ms hold floor (hold=${holdMs}ms) but carrying ${micMs}ms of real audio — committing anyway (zero-loss)`,
    )

  if (judgeInputHold(deps, { ...heard, holdMs, choice }) !== 'silent') return null
  console.log(
    `[jarn-latency] ptt-turn NOT SENT (${reason}) ${times} — the input probe heard silence for the whole hold; no commit, no response`,
  )
  return 'no-audio'
}
