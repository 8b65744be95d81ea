/*
 * Tells whether a failure means a full disk, first by the error's code and then by known phrases
 * in its message.
 */
import { messageOf } from '../../shared/util/message-of.ts'

const FULL_CODES = new Set(['ENOSPC', 'EDQUOT'])
const FULL_TEXT =
  /\b(ENOSPC|EDQUOT)\b|no space left|disk is full|out of (disk )?space\b|not enough (free )?disk space|not enough space on the disk/i

/** The system's code of a failure, such as "ENOSPC". */
export function errorCode(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null | undefined)?.code
  return typeof code === 'string' && code !== '' ? code : undefined
}

export function isDiskFullText(text: string): boolean {
  return FULL_TEXT.test(text)
}

export function isDiskFullError(error: unknown): boolean {
  // Another code, or none, does not settle it: the message text is still searched.
  return FULL_CODES.has(errorCode(error) ?? '') || isDiskFullText(messageOf(error))
}
