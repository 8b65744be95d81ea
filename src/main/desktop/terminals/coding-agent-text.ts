import type { CodingAgent } from '../../../shared/coding/live-work.ts'

type Texts = readonly unknown[]

/** A title is one line that names the process between dashes, after an arrow or in brackets. */
const titleProcess = (name: string) =>
  new RegExp(`^(?:${name}|[^\\n]*(?:[—◂▸] |\\()${name})(?: --?[\\w-]+)*(?:$|\\)| [—◂▸])`)
const CLAUDE_TITLE = titleProcess('claude')
const CODEX_TITLE = titleProcess('codex')
const CLAUDE_TUI = /Welcome to Claude Code|Claude Code v\d|^\s*[⏸⏵]+ [a-z ]+ on\b|^\s*\? for shortcuts\s*$/m
const CLAUDE_TITLE_GLYPH = '✳'
const CODEX_TUI = /OpenAI Codex \(v|Ask Codex to do anything|\d+% context left/
const AGENT_BUSY = /\b(?:esc|ctrl\+c) to interrupt\b/i
const WORKING_LINE = /^\s*(?:[✻✶✽✢✳*·]\s+\S.*…(?:\s+\(.*)?|[◦•]\s+Working \(.*)$/
const INPUT_CHROME =
  /^\s*(?:[╭╰╮╯─━│┃\s]+$|[│┃]?\s*[>❯›▌]|\? for shortcuts|[⏵⏸]|⎿\s+Tip:)|shift\+tab to cycle|\d+% context left/
const SELECTED_OPTION = /^[\s│]*[❯›>]\s*\d+[.)]\s+\S/
const CHOICE_QUESTION = /\b(?:Do you want to|Would you like to) .{1,200}\?|\bEnter to (?:confirm|select)\b/i
const BUSY_LINES = 8
const CHOICE_LINES = 14

const textsOf = (texts: Texts) => texts.filter((text) => typeof text === 'string')

const lastLines = (text: string, count: number) =>
  text
    .split('\n')
    .map((line) => line.trimEnd())
    .filter(Boolean)
    .slice(-count)

/** The coding agent that a terminal's contents or titles show. */
export function codingAgentInText(texts: Texts): CodingAgent | null {
  const showsClaude = (text: string) =>
    CLAUDE_TITLE.test(text) ||
    CLAUDE_TUI.test(text) ||
    (text.includes(' — ') && text.includes(CLAUDE_TITLE_GLYPH))
  if (textsOf(texts).some(showsClaude)) return 'claude-code'
  return textsOf(texts).some((text) => CODEX_TITLE.test(text) || CODEX_TUI.test(text)) ? 'codex' : null
}

/** Whether it is the line that an agent shows while it works, such as "✻ Sketching… (3s · ↓ 12 tokens)". */
export const isWorkingLine = (line: string): boolean => WORKING_LINE.test(line)

/** Whether the agent's status line is the last thing above its input box. */
export const codingAgentBusyInText = (texts: Texts): boolean =>
  textsOf(texts).some((text) => {
    const lines = lastLines(text, BUSY_LINES)
    // The footer says how to interrupt, except while text stands in the input line.
    const status = lines.findLastIndex((line) => AGENT_BUSY.test(line) || isWorkingLine(line))
    return status >= 0 && lines.slice(status + 1).every((line) => INPUT_CHROME.test(line))
  })

/** Whether an agent shows a menu with the cursor on an option, which a digit or a Return answers. */
export const codingAgentMenuInText = (text: string): boolean =>
  lastLines(text, CHOICE_LINES).some((line) => SELECTED_OPTION.test(line))

export const codingAgentAwaitingChoiceInText = (texts: Texts): boolean =>
  textsOf(texts).some((text) =>
    lastLines(text, CHOICE_LINES).some((line) => SELECTED_OPTION.test(line) || CHOICE_QUESTION.test(line)),
  )
