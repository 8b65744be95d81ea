import type { JudgeRequest } from '../../../../shared/backend/protocol/judge.ts'
import type { Battery, VerdictMode } from '../../../../shared/safety/run-verdict.ts'
import { ReplyTooLarge, readJsonObject } from '../../../backend/reply-text.ts'

export const MAX_RESPONSE_BYTES = 256 * 1024

export interface JudgeCallMeta {
  battery: Battery
  askId?: string
  mode?: VerdictMode
  thresholds?: Record<string, number>
}

export interface JudgeReply {
  status: number
  /** Null when the body was no JSON object. */
  body: Record<string, unknown> | null
}

/** Carries one request to the judge. Throws on a network error and on its own refusals. */
export type JudgeTransport = (
  request: JudgeRequest,
  signal: AbortSignal,
  meta: JudgeCallMeta,
) => Promise<JudgeReply>

export async function readJudgeReply(response: Response): Promise<JudgeReply> {
  try {
    return { status: response.status, body: await readJsonObject(response, MAX_RESPONSE_BYTES) }
  } catch (error) {
    throw error instanceof ReplyTooLarge ? new Error('response-budget') : error
  }
}

export const isLoopback = ({ hostname }: URL): boolean => hostname === '127.0.0.1' || hostname === 'localhost'
