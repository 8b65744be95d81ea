// Why a connect failed, in words for the user.

import type { MintFailure } from '../../../../shared/ipc/voice.ts'
import {
  readVendorRefusal,
  type VendorRefusal,
} from '../../../../shared/voice/line-session/vendor-refusal.ts'
import type { ConnectFailure } from '../session.ts'
import { excerpt } from '../state/masked.ts'

export const CONNECT_FAILED_LINE = 'Voice connection failed'
const RATE_LIMIT_COOLDOWN_MS = 20_000
const RETRY_AFTER_MAX_MS = 300_000

/** Its message is the line that the user sees. */
export class ConnectError extends Error implements ConnectFailure {
  /**
   * Set for a mint failure that brings its own message and for a refusal with a line in
   * terminalRefusalLine. A rate limit leaves it false.
   */
  readonly terminal: boolean
  /**
   * Zero means that no wait is asked for.
   */
  readonly retryAfterMs: number

  constructor(message: string, { terminal = false, retryAfterMs = 0 }: Partial<ConnectFailure> = {}) {
    super(message)
    this.terminal = terminal
    this.retryAfterMs = retryAfterMs
  }
}

/** The service refused the offer. */
export class SdpError extends ConnectError {
  readonly status: number
  readonly code: string

  constructor(
    message: string,
    { status, code, ...failure }: { status: number; code: string } & ConnectFailure,
  ) {
    super(message, failure)
    this.status = status
    this.code = code
  }
}

/** There is no voice to be had at present. The user is shown no error, because asks work without it. */
export class LineRefused extends Error {
  readonly reason: string

  constructor(message: string, reason: string) {
    super(message)
    this.reason = reason
  }
}

/**
 * The order of the tests decides the result: a message wins over any error code and becomes the
 * line that the user sees. Some codes are matched by their start, so text after "401" or "429"
 * does not matter, but "503 no_voice" must match in full. Another 503 ends at the general line.
 */
export function mintFailure({ error, message }: MintFailure): ConnectError | LineRefused {
  if (message) return new ConnectError(message, { terminal: true })
  if (error === 'voice_slot_busy') return new LineRefused('The microphone is in use.', error)
  if (error.startsWith('401')) return new LineRefused('Sign in to talk to Jarn.', error)
  if (error === 'missing_api_key' || error === '503 no_voice')
    return new LineRefused('Voice is not set up.', error)
  if (error === 'network' || error.startsWith('request_failed'))
    return new ConnectError('Couldn’t reach the voice service. Check your connection')
  if (error.startsWith('429'))
    return new ConnectError(rateLimitedLine(RATE_LIMIT_COOLDOWN_MS), { retryAfterMs: RATE_LIMIT_COOLDOWN_MS })
  return new ConnectError('Couldn’t start voice. Try again')
}

/**
 * Rounds up, so that the user is not told to come back too early: 1500 ms reads as 2s.
 */
const rateLimitedLine = (waitMs: number) => `Voice is rate-limited. Try again in ${Math.ceil(waitMs / 1000)}s`

function retryAfterMsOf({ headers, status }: Response): number {
  // A missing header becomes 0 and a date becomes NaN. Neither is above 0, so both take the
  // fallback: 20 seconds for a 429, otherwise no wait. A header of "7" gives 7000 ms, and "600" is
  // held to 300000 ms.
  const seconds = Number(headers.get('retry-after'))
  if (seconds > 0) return Math.min(seconds * 1000, RETRY_AFTER_MAX_MS)
  return status === 429 ? RATE_LIMIT_COOLDOWN_MS : 0
}

function passingRefusalLine(status: number, detail: string, retryAfterMs: number): string {
  if (status !== 429) return `${CONNECT_FAILED_LINE} (HTTP ${status})`
  if (/concurren|simultaneous|active session/i.test(detail))
    return 'Too many voice sessions open at once. The last one is still winding down'
  return rateLimitedLine(retryAfterMs)
}

/**
 * Returns undefined for any other value of lasting, and sdpFailure then treats the refusal as a
 * passing one.
 */
function terminalRefusalLine({ lasting }: VendorRefusal): string | undefined {
  if (lasting === 'region') return 'Voice isn’t available in your country or region'
  if (lasting === 'credit') return 'Voice is out of OpenAI credit. Top up the API account to talk again'
  if (lasting === 'model')
    return 'Jarn’s voice model isn’t available. Name another one in JARN_VOICE_MODEL in Jarn’s service settings'
}

export async function sdpFailure(reply: Response): Promise<SdpError> {
  const { status } = reply
  // A body that cannot be read counts as empty text, so the caller still gets an SdpError with the
  // HTTP status instead of the read error.
  const refusal = readVendorRefusal(await reply.text().catch(() => ''))
  const { code, detail } = refusal
  const retryAfterMs = retryAfterMsOf(reply)
  console.warn(
    [
      `[jarn-realtime] SDP refused: HTTP ${status}`,
      code && ` code=${code}`,
      retryAfterMs > 0 ? ` retry-after=${Math.ceil(retryAfterMs / 1000)}s` : '',
      detail && `, ${excerpt(detail, 300)}`,
    ].join(''),
  )
  // This one value sets both the wording and the terminal flag, so the two cannot disagree.
  const terminalLine = terminalRefusalLine(refusal)
  return new SdpError(terminalLine ?? passingRefusalLine(status, detail, retryAfterMs), {
    status,
    code,
    retryAfterMs,
    terminal: terminalLine !== undefined,
  })
}
