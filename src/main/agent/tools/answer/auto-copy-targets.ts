/*
 * Collects what a reader may want to copy from an answer. The text is split into code blocks and
 * prose, and tables and inline code are looked for in the prose alone, so a pipe inside a code
 * block makes no table. Existing targets, the copied value and the finds then go to
 * normalizeCopyTargets in that order, and its result is returned.
 */
import { normalizeCopyTargets } from '../../../../shared/answers/copy-targets.ts'
import { type ProsePart, splitProse } from '../../../../shared/answers/prose.ts'
import type { CopyTarget } from '../../../../shared/answers/records.ts'
import { isShellLanguage, withoutPrompts } from '../../../../shared/replies/shell-line.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'

type Candidate = Omit<CopyTarget, 'label'> & { label?: string }

const INLINE_CODE = /`([^`\n]+)`/g
/**
 * Asks for two hyphens in a row, so `|---|:--|` matches and a row such as `| - |` does not.
 */
const TABLE_SEPARATOR = /^(?=.*--)[\s|:-]+$/
/**
 * Shell operators are excluded, so `./build && ./run` is no path and falls through to the test for
 * joined commands.
 */
const INLINE_PATH = /^(?:~?\/|\.{1,2}[/\\]|[a-z]:[/\\]|\\\\)[^\s|&;^][^|&;^{}]*$/i
const COMMAND_PREFIX =
  /^(?:sudo|git|gh|npm|npx|pnpm|yarn|bun|node|deno|python3?|pip3?|uv|brew|apt|apt-get|winget|choco|cargo|go|make|docker|kubectl|curl|wget|ssh|scp|cd|ls|cat|cp|mv|rm|mkdir|chmod|chown|grep|find|tar|open|defaults|killall|export)\s+\S/
const JOINED_COMMANDS = /\s(?:&&|\|\|?)\s/

const codeBlocks = (parts: ProsePart[]): Candidate[] =>
  parts.flatMap((part) =>
    part.kind === 'code'
      ? {
          kind: 'code',
          text: isShellLanguage(part.language) ? withoutPrompts(part.code) : part.code,
          label: `Copy ${cutCharsSafe(part.language, 20)}`,
        }
      : [],
  )

function tables(prose: string): Candidate[] {
  // Starts with one empty run so that `at(-1)` is never undefined. A line without a pipe opens
  // another run only when the current one has lines.
  const runs: string[][] = [[]]
  for (const line of prose.split(/\r?\n/)) {
    if (line.includes('|')) runs.at(-1)!.push(line)
    else if (runs.at(-1)!.length > 0) runs.push([])
  }
  return runs
    .filter((lines) => lines.length >= 2 && lines.some((line) => TABLE_SEPARATOR.test(line)))
    .map((lines) => ({ kind: 'table', text: lines.join('\n') }))
}

function inlineSpans(prose: string): Candidate[] {
  return [...prose.matchAll(INLINE_CODE)].flatMap(([, span]): Candidate | [] => {
    const text = span!.trim()
    if (span!.length < 3 || span!.length > 240 || /^https?:\/\//.test(text)) return []
    if (INLINE_PATH.test(text)) return { kind: 'path', text }
    // Joined words that end like a sentence are left out, unless they begin with a known command.
    const isCommand = COMMAND_PREFIX.test(text) || (JOINED_COMMANDS.test(text) && !/[.?!]$/.test(text))
    return isCommand ? { kind: 'command', text } : []
  })
}

/** Adds copy buttons for the copied value and for the code, tables, paths and commands in the text. */
export function extractAutoCopyTargets(
  text: string,
  copyValue: string | null,
  existing: readonly CopyTarget[] = [],
): CopyTarget[] {
  const parts = splitProse(text)
  const prose = parts.flatMap((part) => (part.kind === 'prose' ? part.text : [])).join('\n\n')
  return normalizeCopyTargets([
    ...existing,
    ...(copyValue === null ? [] : [{ kind: 'value', text: copyValue }]),
    ...codeBlocks(parts),
    ...tables(prose),
    ...inlineSpans(prose),
  ])
}
