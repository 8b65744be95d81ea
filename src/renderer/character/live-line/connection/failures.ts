// Why a connect failed, in words for the user.

import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import type { ConnectFailure } from '../session.ts'
import { excerpt } from '../state/masked.ts'

export const CONNECT_FAILED_LINE = 'Voice connection failed'
const RATE_LIMIT_COOLDOWN_MS = 20_000
const RETRY_AFTER_MAX_MS = 300_000
const REGION_CODE = 'unsupported_country_region_territory'
const REGION_RE = /unsupported_country|(?:country|region|territory)\b.{0,40}\bnot supported/i
const OUT_OF_FUNDS_CODES = ['insufficient_quota', 'billing_hard_limit_reached', 'billing_not_active']

/** Its message is the line that the user sees. */
export class ConnectError extends Error implements ConnectFailure {
  readonly terminal: boolean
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

export function mintFailure(error: string): ConnectError | LineRefused {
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

const rateLimitedLine = (waitMs: number) => `Voice is rate-limited. Try again in ${Math.ceil(waitMs / 1000)}s`

function retryAfterMsOf({ headers, status }: Response): number {
  const seconds = Number(headers.get('retry-after'))
  if (seconds > 0) return Math.min(seconds * 1000, RETRY_AFTER_MAX_MS)
  return status === 429 ? RATE_LIMIT_COOLDOWN_MS : 0
}

function readRefusal(body: string): { code: string; detail: string } {
  const parsed = parseJson(body)
  if (parsed === undefined) return { code: '', detail: body.slice(0, 200) }
  const error = asObject(asObject(parsed)?.error)
  return { code: textOr(error?.code, '') || textOr(error?.type, ''), detail: textOr(error?.message, '') }
}

function passingRefusalLine(status: number, detail: string, retryAfterMs: number): string {
  if (status !== 429) return `${CONNECT_FAILED_LINE} (HTTP ${status})`
  if (/concurren|simultaneous|active session/i.test(detail))
    return 'Too many voice sessions open at once. The last one is still winding down'
  return rateLimitedLine(retryAfterMs)
}

function terminalRefusalLine(code: string, detail: string): string | undefined {
  if (REGION_RE.test(`${code} ${detail}`)) return 'Voice isn’t available in your country or region'
  if (OUT_OF_FUNDS_CODES.includes(code))
    return 'Voice is out of OpenAI credit. Top up the API account to talk again'
}

export async function sdpFailure(reply: Response): Promise<SdpError> {
  const { status } = reply
  const { code: given, detail } = readRefusal(await reply.text().catch(() => ''))
  const code = given || (REGION_RE.test(detail) ? REGION_CODE : '')
  const retryAfterMs = retryAfterMsOf(reply)
  console.warn(
    [
      `[jarn-realtime] SDP refused: HTTP ${status}`,
      code && ` code=${code}`,
      retryAfterMs > 0 ? ` retry-after=${Math.ceil(retryAfterMs / 1000)}s` : '',
      detail && `, ${excerpt(detail, 300)}`,
    ].join(''),
  )
  const terminalLine = terminalRefusalLine(code, detail)
  return new SdpError(terminalLine ?? passingRefusalLine(status, detail, retryAfterMs), {
    status,
    code,
    retryAfterMs,
    terminal: terminalLine !== undefined,
  })
}
