import { oneLine } from '../../util/one-line.ts'
import { STRICT_PATH_RE } from './patterns.ts'

const MIN_CONVERSATIONAL_CHARS = 45
const CODE_OR_ADDRESS_RE = /`|https?:\/\/|www\./i

/** Whether the voice may retell a line in its own words. Questions, code, addresses and paths are read exactly. */
export function shouldDeliverConversationally(
  text: string,
  options: { ack?: boolean; readInFull?: boolean; taskNarration?: boolean } = {},
): boolean {
  if (options.ack || options.readInFull || options.taskNarration) return false
  const line = oneLine(text)
  if (line.length < MIN_CONVERSATIONAL_CHARS || line.endsWith('?')) return false
  return !CODE_OR_ADDRESS_RE.test(line) && !STRICT_PATH_RE.test(line)
}
