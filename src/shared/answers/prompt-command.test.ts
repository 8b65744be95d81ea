/*
 * Checks how a question is split from the command quoted at its end.
 */
import { expect, test } from 'vitest'
import { extractCommandFromPrompt } from './prompt-command.ts'

// In the second row the command keeps its inner quotes, since only the last one closes it.
// Backticks mark even a single word such as `make` as a command.
test.each([
  ['Run this in a terminal: "brew install jq"', 'Run this in a terminal:', 'brew install jq'],
  ['Run this? "echo ok? "yes""', 'Run this?', 'echo ok? "yes"'],
  ['Open it? "report.pdf"', 'Open it?', 'report.pdf'],
  ['Run it? `make`', 'Run it?', 'make'],
])('splits %s', (prompt, lead, command) => {
  expect(extractCommandFromPrompt(prompt)).toEqual({ lead, command })
})

// In order: a plain word, a single character, no question mark or colon, and text after the quote.
test.each(['Open it? "notes"', 'Run it? "/"', 'Run "ls -l"', 'Run it? "ls -l" now'])(
  'finds no command in %s',
  (prompt) => expect(extractCommandFromPrompt(prompt)).toBeNull(),
)
