/** "Continue" alone approves what was proposed; "continue the cart page" is an order. */
const APPROVAL_SAID_RE =
  /\b(?:yes|yeah|yep|ok|okay|approved?|go ahead|go for it|do it|do that|sure|confirm|allow|accept|proceed|sounds good)\b|\bcontinue\W*$/i
const APPROVAL_LEAD_RE = /^\s*(?:yes|yeah|yep|ok|okay|approved?|go ahead|sure|confirmed?|allow|proceed)\b/i
const SCREEN_END = 2500
const STEM = 4

const stems = (text: string): Set<string> =>
  new Set(
    text
      .normalize('NFKC')
      .toLowerCase()
      .split(/[^\p{L}\p{N}]+/u)
      .filter((word) => word.length >= STEM)
      .map((word) => word.slice(0, STEM)),
  )

/** Whether a text approves what the agent itself proposed, in words that the user did not say. */
export function echoesAgent(text: string, said: string, screen: string): boolean {
  if (!APPROVAL_SAID_RE.test(said) && !APPROVAL_LEAD_RE.test(text)) return false
  const [own, shown] = [stems(said), stems(screen.slice(-SCREEN_END))]
  const added = [...stems(text)].filter((stem) => !own.has(stem))
  return added.length >= 2 && added.filter((stem) => shown.has(stem)).length * 2 >= added.length
}
