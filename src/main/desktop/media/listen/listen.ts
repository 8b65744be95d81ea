/*
 * Captures a clip of system sound, sums up its signal statistics in one line and asks the backend
 * what can be heard in it. A silent clip is never sent. When the model fails, the caller still
 * gets the statistics with a note, whereas capture failures, sign-in problems and an abort are
 * thrown. The thrown capture message starts with a fixed prefix and the error code, which is how
 * listenWaitsOnUser recognizes it later.
 */
import type { AudioCaptureStats } from '../../../../shared/desktop/helper/commands.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { CallAsUser } from '../../../backend/call-as-user.ts'
import type { AudioCaptureResult } from './capture.ts'

const AUDIO_LISTEN_TIMEOUT_MS = 25_000
const FOCUS_MAX = 600
const CLIPPING_MIN_PCT = 0.2

/**
 * Used both for throwing and for matching. If the two texts differed, listenWaitsOnUser would no
 * longer recognize the failure.
 */
const CAPTURE_FAILED = 'System audio capture failed'
/** The failures after which the user has to change a setting, or the sound of the app that plays. */
const WAITING_ON_USER = ['capture_off', 'inaudible'].map((error) => `${CAPTURE_FAILED} (${error})`)

/** Whether listening failed with this message because only the user can go on. */
export const listenWaitsOnUser = (message: string): boolean =>
  WAITING_ON_USER.some((start) => message.startsWith(start))

function formatAudioStatsSummary(stats: AudioCaptureStats): string {
  // A missing tempo counts as 0, which keeps it out of the summary.
  const { rms_db, peak_db, active_pct, clipping_pct, bass_pct, mid_pct, high_pct, estimated_bpm = 0 } = stats
  const captured = `Captured ${(stats.duration_ms / 1000).toFixed(1)}s of system audio`
  if (stats.silent)
    return `${captured}: SILENT (RMS ${rms_db} dBFS, peak ${peak_db} dBFS, active ${active_pct}%). Nothing audible is currently playing out of the browser/system.`
  // Parts that do not apply are false and get filtered out. The spectrum appears only if all three
  // bands were measured, so "undefined%" is never printed.
  return [
    captured,
    `RMS ${rms_db} dBFS (peak ${peak_db} dBFS, active ${active_pct}%)`,
    estimated_bpm > 0 && `~${estimated_bpm} BPM`,
    ![bass_pct, mid_pct, high_pct].includes(undefined) &&
      `spectrum ${bass_pct}% bass / ${mid_pct}% mid / ${high_pct}% high`,
    clipping_pct > CLIPPING_MIN_PCT && `clipping ${clipping_pct}%`,
  ]
    .filter(Boolean)
    .join(' | ')
}

/** Returns the function that listens to the computer's sound and describes it for the planner. */
export function createAudioListenClient(
  callAsUser: CallAsUser,
  capture: (options: { seconds?: unknown; signal: AbortSignal }) => Promise<AudioCaptureResult>,
) {
  return async function listen(
    { seconds, focus }: { seconds?: unknown; focus?: unknown },
    signal: AbortSignal,
  ): Promise<string> {
    // An abort that came earlier stops the work before anything is recorded.
    signal.throwIfAborted()
    const captured = await capture({ seconds, signal })
    if (!captured.ok) throw new Error(`${CAPTURE_FAILED} (${captured.error}): ${captured.message}`)
    const { stats, wavBase64: audioBase64 } = captured
    const summary = formatAudioStatsSummary(stats)
    if (stats.silent)
      return `${summary}\nNote: Check if playback is started, unmuted, or audio context is unlocked in the browser tab.`

    // A missing or blank focus falls back to the general question.
    const ask = trimmedText(focus, FOCUS_MAX) || 'Describe what is playing in this system audio clip.'
    const request = { mode: 'audio_listen', surface: 'desktop', ask, focus: ask, audioBase64, stats }
    const { status, body, error } = await callAsUser('desktop-answer', request, {
      timeoutMs: AUDIO_LISTEN_TIMEOUT_MS,
      signal,
    })
    // An abort during the request must surface as an abort, not as a note that the model is
    // unavailable.
    signal.throwIfAborted()
    if (error === 'signed-out') throw new Error('Sign in to Jarn to listen to system audio.')
    // This has to come before the check for 300 and above, which would otherwise turn a refused
    // sign-in into a mere note.
    if (status === 401 || status === 403) throw new Error('Sign in to Jarn again to listen to system audio.')
    // Status 0 carries no HTTP code, so the note names the error instead.
    if (status === 0 || status >= 300)
      return `${summary}\n(Audio model unavailable right now: ${status ? `HTTP ${status}` : error}; only signal telemetry is shown.)`
    const analysis = trimmedText(body?.analysis)
    // A successful reply without any text still yields the statistics.
    return analysis ? `${summary}\nWhat Jarn heard:\n${analysis}` : summary
  }
}
