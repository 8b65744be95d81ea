/*
 * Takes the name after an opening verb at the start of the ask and compares it with the front app,
 * where containment either way counts as the same app.
 */
import { oneLine } from '../../../../shared/util/one-line.ts'

const OPEN_TARGET_PREFIX_RE =
  /^(?:(?:hey|ok|okay|jarn|please|can you|could you)[,\s]+)*(?:open(?: up)?|launch|switch to|bring up|pull up)\s+(?:(?:the|my|an?)\s+)?(.+?)(?:\s+app)?(?:\s+(?:and|then|please|for me)\b|[,!?]|\.(?:\s|$)|$)/i

const GENERIC_OPEN_NOUNS = new Set(
  'it this that these those them one new another file files folder link links tab tabs window page document menu first second last'.split(
    ' ',
  ),
)

/** Whether the ask opens an app other than the one in front. */
export function opensUnfocusedApp(said: string, frontApp?: string): boolean {
  const opened = OPEN_TARGET_PREFIX_RE.exec(oneLine(said))?.[1]?.trim().toLowerCase()
  // Only the first word is tested, so 'open a new tab' yields 'new tab' and is dropped because of
  // 'new'.
  if (!opened || GENERIC_OPEN_NOUNS.has(opened.split(/\s/)[0]!)) return false
  const front = frontApp?.trim().toLowerCase()
  return !front || !(front.includes(opened) || opened.includes(front))
}
