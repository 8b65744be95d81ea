import { messageOf } from '../../shared/util/message-of.ts'
import { errorCode, isDiskFullError } from '../storage/disk-full.ts'

type RejectionClass = 'disk-full' | 'network' | 'programming' | 'other'

const NETWORK_CODE = /^(?:ECONN|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|EHOSTUNREACH|ENETUNREACH|UND_ERR)/
const NETWORK_TEXT =
  /fetch failed|network|socket hang up|ECONNRESET|ENOTFOUND|ETIMEDOUT|AbortError|TimeoutError/i
const PROGRAMMING_TEXT = /is not a function|is not defined|Cannot read propert/i

/** The reason's name and message, or the reason as text. */
export function rejectionHead(reason: unknown): string {
  return reason instanceof Error ? `${reason.name}: ${reason.message}` : messageOf(reason)
}

export function classifyRejection(reason: unknown): RejectionClass {
  const code = errorCode(reason) ?? ''
  const text = rejectionHead(reason)
  if (isDiskFullError(reason)) return 'disk-full'
  if (NETWORK_CODE.test(code) || NETWORK_TEXT.test(text)) return 'network'
  if (reason instanceof TypeError || reason instanceof ReferenceError || reason instanceof SyntaxError) {
    return 'programming'
  }
  return PROGRAMMING_TEXT.test(text) ? 'programming' : 'other'
}
