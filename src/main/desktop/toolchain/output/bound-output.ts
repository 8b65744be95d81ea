export const COMMAND_OUTPUT_LIMIT = 24_000
/** Most programs print the cause of a failure last. */
const HEAD_SHARE = 0.3

const markerOf = (omitted: number, capturePath?: string): string =>
  `\n\n[... ${omitted} characters truncated${capturePath ? `; complete output in ${capturePath}` : ''} ...]\n\n`

/**
 * The start and the end of a long output, within `limit` characters. `head` and `tail` are what is kept of an output of
 * `total` characters; they may overlap.
 */
export function boundOutput(
  head: string,
  tail: string,
  total: number,
  capturePath?: string,
  limit = COMMAND_OUTPUT_LIMIT,
): string {
  const overlap = head.length + tail.length - total
  if (total <= limit && overlap >= 0) return head + tail.slice(overlap)
  const room = Math.max(0, limit - markerOf(total, capturePath).length)
  const start = head.slice(0, Math.floor(room * HEAD_SHARE))
  const endRoom = room - start.length
  const end = endRoom > 0 ? tail.slice(-endRoom) : ''
  return start + markerOf(total - start.length - end.length, capturePath) + end
}

/** The same for an output that is there as a whole. */
export const boundText = (text: string, limit?: number): string =>
  boundOutput(text, text, text.length, undefined, limit)
