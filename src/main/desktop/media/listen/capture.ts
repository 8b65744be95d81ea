/*
 * Records a short clip of system sound through the helper and returns it as base64 WAV with its
 * signal statistics. The platform, the helper's path and the user's permission are checked before
 * anything starts. The helper writes the clip to a temporary file and prints a JSON reply, and the
 * file is removed on success and failure alike. Each problem ends as a result with an error code,
 * so callers need no catch.
 */
import { randomUUID } from 'node:crypto'
import { readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { AudioCaptureStats } from '../../../../shared/desktop/helper/commands.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { asObject, type JsonObject, numberOr, parseJson, textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { HelperRunError, type RunHelper } from '../../helper/run-result.ts'

const DEFAULT_SECONDS = 4
/**
 * Time the helper gets on top of the recording itself. A 10 s clip may take 22 s before the run
 * times out.
 */
const SPARE_SECONDS = 12
const OUTPUT_MAX_BYTES = 2 * 1024 * 1024
/**
 * Stands in for a level that the reply does not give.
 */
const SILENCE_DB = -96

export type AudioCaptureResult =
  { ok: true; wavBase64: string; stats: AudioCaptureStats } | { ok: false; error: string; message: string }

interface CaptureDeps {
  isMac: boolean
  axBinaryPath(): string | null
  runHelperOnce: RunHelper
  screenCaptureAllowed(): boolean
  /** Jarn's own sound is left out of the capture. */
  ownPids(): readonly number[]
}

const failed = (error: string, message: string): AudioCaptureResult => ({ ok: false, error, message })

function statsOf(reply: JsonObject, seconds: number): AudioCaptureStats {
  // A zero also gives way to the fallback, so a reported duration of 0 for a 4 s clip becomes 4000
  // ms.
  const positive = (name: string, fallback = 0) => numberOr(reply[name], 0) || fallback
  return {
    duration_ms: positive('duration_ms', Math.round(seconds * 1000)),
    sample_rate: positive('sample_rate', 24_000),
    samples: positive('samples'),
    rms_db: numberOr(reply.rms_db, SILENCE_DB),
    peak_db: numberOr(reply.peak_db, SILENCE_DB),
    silent: reply.silent === true,
    active_pct: positive('active_pct'),
    clipping_pct: positive('clipping_pct'),
    bass_pct: numberOr(reply.bass_pct, undefined),
    mid_pct: numberOr(reply.mid_pct, undefined),
    high_pct: numberOr(reply.high_pct, undefined),
    estimated_bpm: numberOr(reply.estimated_bpm, undefined),
  }
}

/** A helper that refuses also exits with an error code, and prints why. */
function printedRefusal(error: unknown): { stdout: string } {
  // The error carries the helper's stdout, so it can be returned in place of a normal result and
  // goes through the same reply check. Other errors, such as one without a printed refusal, go on
  // to the outer catch.
  if (error instanceof HelperRunError && asObject(parseJson(error.stdout))?.ok === false) return error
  throw error
}

/** Records what the computer is playing. Never rejects. */
export async function captureSystemAudio(
  deps: CaptureDeps,
  { seconds: asked, signal }: { seconds?: unknown; signal?: AbortSignal },
): Promise<AudioCaptureResult> {
  if (!deps.isMac)
    return failed('unsupported_platform', 'System audio capture is currently supported on macOS 13+ only.')
  if (!deps.axBinaryPath()) return failed('ax_missing', 'jarn-ax helper is not available.')
  if (!deps.screenCaptureAllowed()) return failed('capture_off', 'Screen capture is off in Jarn settings.')
  // A request for 30 s records 10 s, one for 0 records 1 s, and one without a number records 4 s.
  const seconds = clamp(numberOr(asked, DEFAULT_SECONDS), 1, 10)
  // The set drops the main process's id when ownPids lists it too.
  const pids = [...new Set([process.pid, ...deps.ownPids()])]
  // The random part keeps captures that overlap from writing to the same file.
  const path = join(tmpdir(), `jarn-audiocap-${randomUUID().slice(0, 8)}.wav`)
  try {
    const args = ['audiocap', `--seconds=${seconds}`, `--out=${path}`, `--exclude-pids=${pids.join(',')}`]
    const timeout = Math.ceil((seconds + SPARE_SECONDS) * 1000)
    const { stdout } = await deps
      .runHelperOnce(args, { timeout, maxBuffer: OUTPUT_MAX_BYTES, signal })
      .catch(printedRefusal)
    // Empty output becomes an empty object and fails as capture_failed, while malformed JSON
    // throws and fails as capture_threw.
    const reply = asObject(JSON.parse(stdout.trim() || '{}')) ?? {}
    if (reply.ok !== true)
      return failed(
        textOr(reply.error, 'capture_failed'),
        textOr(reply.message, 'Could not capture system audio.'),
      )
    // The read is awaited here, so it is complete before the finally block deletes the file.
    return { ok: true, wavBase64: await readFile(path, 'base64'), stats: statsOf(reply, seconds) }
  } catch (error) {
    return failed('capture_threw', messageOf(error).slice(0, 240))
  } finally {
    // With force a file that was never written is no error, and the catch keeps any other removal
    // problem from replacing the result.
    await rm(path, { force: true }).catch(() => {})
  }
}
