import { codingAgentAwaitingChoiceInText, isWorkingLine } from '../../desktop/terminals/coding-agent-text.ts'

// What the screen of a coding agent shows around its input line. Its text is untrusted, and only compared.
const RULE_LINE = /^\s*[╭╰]?[─━]{8,}/
/** Both agents show "!" in shell mode, in which a Return runs the line as a command. */
const PROMPT_LINE = /^[\s│┃]*[❯›>!](?:\s|$)/
const SHELL_MODE = /^[\s│┃]*!/
const DRAFT_ASIDE = 'draft stashed'
const OPTION_NUMBER = /^[\s│┃]*[❯›>]\s*\d[.)]\s/
const INPUT_LINES = 12
/** Without a frame, a wrapped input line and what stands below it are indented, and what was printed is not. */
const PRINTED_LINE = /^[^\s│┃❯›>]/
const TYPED_COMPARED = 20
const CODEX_INPUT = /^[\s│┃]*[›!]/
const CODEX_EMPTY = 'Ask Codex to do anything'
const PASTED = /^\[pasted (?:text|content)\b/

const TRUST_LINES = 30
const TRUST_PROMPT = /trust (?:this folder|the (?:files|contents)|this (?:directory|workspace))/i
const TRUST_REFUSED = "didn't start because this folder isn't trusted"
const OPTION = /^\s*[❯›]\s*(?:\d+[.)]\s*)?(\S.*)$/
const TRUST_YES = /^(?:yes\b|trust and continue)/i
const TRUST_NO = /^(?:no\b|exit\b|back to\b)/i

const plain = (text: string) => text.replace(/\s+/g, ' ').trim().toLowerCase()

/** Whether the input line holds the text, or its beginning. `wanted` is plain. */
function holdsTyped(line: string, wanted: string): boolean {
  const [, rest] = /^[\s│┃]*[❯›]\s+(.*)$/.exec(line) ?? []
  if (rest === undefined || !wanted) return false
  const shown = plain(rest)
  // "no" must not be taken for the menu's option "No, exit".
  const isTyped = wanted.length > TYPED_COMPARED && shown.startsWith(wanted.slice(0, TYPED_COMPARED))
  return shown === wanted || isTyped || PASTED.test(shown)
}

/**
 * Whether an agent waits for the user to choose an option. A menu stands in place of the input box or below it. `typed` is
 * what Jarn has typed into the box: "1. Fix the header" looks like a menu there.
 */
export function isAsking(screen: string, typed = ''): boolean {
  const wanted = plain(typed)
  const lines = screen
    .trimEnd()
    .split('\n')
    .map((line) => (holdsTyped(line, wanted) ? '❯' : line))
  const box = inputBox(lines)
  const hasInput = box && !lines.slice(box.top + 1, box.bottom).some((line) => OPTION_NUMBER.test(line))
  // What stands above the box is what the agent said, such as "Do you want to keep the old page?".
  const menu = (hasInput ? lines.slice(box.bottom + 1) : lines).join('\n')
  return codingAgentAwaitingChoiceInText([menu]) || trustPromptCursor(menu) !== null
}

/** The question above the options that an agent shows. */
export const questionOn = (screen: string): string =>
  screen
    .split('\n')
    .map((line) => line.replace(/^[\s│┃]+|[\s│┃]+$/g, ''))
    .findLast((line) => line.endsWith('?')) ?? 'Which option?'

/** The two lines of the lowest frame that holds a prompt line. */
function inputBox(lines: readonly string[]): { top: number; bottom: number } | undefined {
  let bottom = lines.findLastIndex((line) => RULE_LINE.test(line))
  while (bottom > 0) {
    const top = lines.slice(0, bottom).findLastIndex((line) => RULE_LINE.test(line))
    if (top < 0) return undefined
    if (lines.slice(top + 1, bottom).some((line) => PROMPT_LINE.test(line))) return { top, bottom }
    bottom = top
  }
  return undefined
}

/** What an agent has printed: the screen above its input box, and above the progress of its present work. */
export function printedByAgent(screen: string): string {
  const lines = screen.split('\n')
  const above = lines.slice(0, inputBox(lines)?.top)
  const working = above.findLastIndex(isWorkingLine)
  return above.slice(0, working < 0 ? undefined : working).join('\n')
}

/**
 * What the input line of Claude Code shows. A suggestion in an empty line can't be told from what the user has begun to
 * write.
 */
export function shownInInput(screen: string): string {
  const lines = screen.trimEnd().split('\n')
  const box = inputBox(lines)
  if (!box) return ''
  const [first = '', ...more] = lines.slice(box.top + 1, box.bottom)
  return plain([first.replace(/^[\s│┃]*[❯›>]/, ''), ...more].join(' '))
}

/**
 * Whether Claude Code holds a text of the user that Control+S can't put aside: in shell mode, where an empty line keeps the
 * mode, or while a draft is put aside already, which the key would replace or bring back.
 */
export function keepsOwnText(screen: string): boolean {
  const lines = screen.trimEnd().split('\n')
  const box = inputBox(lines)
  if (!box) return false
  const isAside = lines.slice(box.bottom).some((line) => line.includes(DRAFT_ASIDE))
  return SHELL_MODE.test(lines[box.top + 1] ?? '') || (isAside && shownInInput(screen) !== '')
}

/** Whether a typed text was added to what stood in the input line of Claude Code. */
export function isAddedTo(begun: string, screen: string, typed: string): boolean {
  const shown = shownInInput(screen)
  return shown.startsWith(begun) && shown.slice(begun.length).includes(plain(typed).slice(0, TYPED_COMPARED))
}

/** Whether the user has begun to write in Codex, whose input line has a frame in some terminals only. */
export function isWritingInCodex(screen: string): boolean {
  const lines = screen.trimEnd().split('\n')
  const at = lines.findLastIndex((line) => CODEX_INPUT.test(line))
  const input = lines[at] ?? ''
  if (SHELL_MODE.test(input)) return true
  const shown = input.replace(CODEX_INPUT, '').trim()
  return !!shown && shown !== CODEX_EMPTY && !lines.slice(at).some((line) => line.includes('? for shortcuts'))
}

/** Whether a typed text still stands in the agent's input line and was not sent. */
export function textStillInInput(screen: string, typed: string): boolean {
  const wanted = plain(typed)
  if (!wanted) return false
  const lines = screen.trimEnd().split('\n')
  const box = inputBox(lines)
  const last = lines.slice(-INPUT_LINES)
  // A message that was sent stands above the box or the reply, with the same sign before it.
  const input = box
    ? lines.slice(box.top + 1, box.bottom)
    : last.slice(last.findLastIndex((line) => PRINTED_LINE.test(line)) + 1)
  return input.some((line) => holdsTyped(line, wanted))
}

/** The option of an agent's folder trust question that the menu's cursor is on. Null when no such question is shown. */
export function trustPromptCursor(text: string): 'yes' | 'no' | null {
  const lines = text.trimEnd().split('\n').slice(-TRUST_LINES)
  const shown = lines.join('\n')
  if (!TRUST_PROMPT.test(shown) || shown.toLowerCase().includes(TRUST_REFUSED)) return null
  for (const line of lines) {
    const option = OPTION.exec(line)?.[1] ?? ''
    if (TRUST_YES.test(option)) return 'yes'
    if (TRUST_NO.test(option)) return 'no'
  }
  return null
}
