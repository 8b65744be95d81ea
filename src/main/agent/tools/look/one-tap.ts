/**
 * Takes Google's sign-in prompt out of a text in one pass over its lines. A line that is nothing
 * but the prompt opens a block, and the lines after it are dropped as long as they look like parts
 * of it. A prompt inside a longer line loses just its own words.
 */
const PROMPT = String.raw`sign in to ([\w.-]{1,80}) with (?:google\.com|google)|use your google account to sign in to ([\w.-]{0,79}\w)`
const ONE_TAP_START_RE = new RegExp(`^(?:${PROMPT})$`, 'i')
const ONE_TAP_INLINE_RE = new RegExp(PROMPT, 'gi')
const ONE_TAP_BODY_RE =
  /^(?:continue(?: as .{1,60})?|close|use another account|to continue, google.*|no more passwords to remember.*|signing in is fast.*|see this (?:site|app)'s.*|privacy policy|terms of service)$/i
const ONE_TAP_EMAIL_RE = /^[^\s@]+@[^\s@]+$/
const ONE_TAP_NAME_RE = /^\p{L}[\p{L} .'-]{0,60}$/u
const ONE_TAP_MAX_FOLLOW_LINES = 8

/** Removes the prompt to sign in with a Google account, which sites lay over their content. */
export function stripGoogleOneTap(text: string): { text: string; stripped: boolean; domain?: string } {
  if (!/sign in to/i.test(text)) return { text, stripped: false }
  const lines = text.split('\n')
  const kept: string[] = []
  let domain: string | undefined
  /** How many more lines the open prompt may have; 0 when none is open. */
  let room = 0

  function inPrompt(line: string, at: number): boolean {
    if (ONE_TAP_BODY_RE.test(line) || ONE_TAP_EMAIL_RE.test(line)) return true
    // A name alone could be page content, so it counts only when the next line with text is a mail
    // address.
    const next = lines.find((each, index) => index > at && each.trim()) ?? ''
    return ONE_TAP_NAME_RE.test(line) && ONE_TAP_EMAIL_RE.test(next.trim())
  }

  for (const [at, raw] of lines.entries()) {
    const line = raw.trim()
    const [prompt] = line.matchAll(ONE_TAP_INLINE_RE)
    domain ??= (prompt?.[1] ?? prompt?.[2])?.toLowerCase()
    if (ONE_TAP_START_RE.test(line)) room = ONE_TAP_MAX_FOLLOW_LINES
    else if (room > 0 && (!line || inPrompt(line, at))) room -= line ? 1 : 0
    else {
      room = 0
      kept.push(prompt ? line.replace(ONE_TAP_INLINE_RE, '').replace(/ {2,}/g, ' ').trim() : raw)
    }
  }
  // Both alternatives of the pattern capture a domain, so without one nothing was removed and the
  // text goes back untrimmed.
  return domain ? { text: kept.join('\n').trim(), stripped: true, domain } : { text, stripped: false }
}
