import type { AtlasCommand } from '../../../../shared/atlas/document.ts'
import type { CommandEntryStyle } from '../../../../shared/ipc/app-knowledge.ts'

/** "x = " and "values[1] <- " before a call. */
const ASSIGNMENT = /^[\p{L}\p{N}_.[\], ]+(?:=|<-)\s*/u
const HEAD_END = /[\s(/]/
const ARGUMENTS_AFTER = /^\s+\S*\p{L}(?:\s|$)/u

/** The example without up to two signs before it, such as a prompt. */
const withoutPrompt = (example: string): string => example.replace(/^[^\p{L}\p{N}\s]{1,2}/u, '')

/** Returns how most commands are typed, judged by their examples. */
export function entryStyleOf(commands: readonly AtlasCommand[]): CommandEntryStyle {
  let examples = 0
  let calls = 0
  let withArguments = 0
  for (const { name, syntax = '' } of commands) {
    const example = syntax.split('\n')[0]!.trim().toLowerCase()
    const head = name.trim().toLowerCase().split(HEAD_END)[0]!
    if (!example || !head) continue
    examples++
    const line = withoutPrompt(example)
    if (example.replace(ASSIGNMENT, '').startsWith(`${head}(`)) calls++
    else if (line.startsWith(head) && ARGUMENTS_AFTER.test(line.slice(head.length))) withArguments++
  }
  if (calls * 2 > examples) return 'expression'
  return withArguments * 2 > examples ? 'name-args' : 'name'
}
