const HOW_TO_RE = /^how (?:do|can|could|would|should) (?:I|we|you|one) (.+?)[\s.?!]*$/is

/**
 * Returns the ask that shows the user what they asked how to do. It has only their own words, because the offer to show it
 * doesn't say what a yes runs.
 */
export function demoAskFor(question: string): string {
  const task = HOW_TO_RE.exec(question.trim())?.[1]
  return task ? `Show me how to ${task}` : ''
}
