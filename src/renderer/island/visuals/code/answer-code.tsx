/*
 * Chooses between the terminal and the plain code block, and keeps the copy state for both. The
 * text that is drawn is also the one that is copied, so a shell command goes to the clipboard
 * without its prompts.
 */
import type { CodeView } from '../../../../shared/answers/visuals/code.ts'
import { isShellLanguage, withoutPrompts } from '../../../../shared/replies/shell-line.ts'
import { useCopy } from '../../controls/copy.ts'
import { COPIED_MS, CodeBlock } from './code-block.tsx'
import { TerminalBlock } from './terminal-block.tsx'

/** Code with a working copy button. A shell language is drawn as a terminal. */
export function AnswerCode({ language, code }: CodeView) {
  const { copied, copy } = useCopy(COPIED_MS)
  const isShell = isShellLanguage(language)
  const text = isShell ? withoutPrompts(code) : code
  // Comparing with the present text takes the mark away as soon as the code changes after a copy.
  const copying = { copied: copied === text, onCopy: () => copy(text) }
  return isShell ? (
    <TerminalBlock command={text} label={language} {...copying} />
  ) : (
    <CodeBlock language={language} code={text} {...copying} />
  )
}
