/*
 * Turns sections headed by a command line into commands, with a summary from the first paragraph
 * and flags from the tables and lists below. The caller's names decide which headings count.
 */
import { cleanInline } from '../../../../shared/page-text/markup.ts'
import type { DocSection } from '../../../../shared/page-text/sections.ts'
import { stripMd } from '../../../../shared/page-text/strip-markdown.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { CAPS } from './caps.ts'
import { type CliFlag, FLAG_TEXT_MAX } from './cli-help.ts'
import { firstParagraph } from './prose.ts'

export interface DocCliCommand {
  command: string
  description: string
  flags: CliFlag[]
  section: string
}

const FLAGS_MAX = 20
/**
 * "notes list" gives "notes" and " list". One to three lower-case words must follow the name, so
 * "notes" alone is no match.
 */
const SUBCOMMAND_HEADING = /^`?([^\s`]+)((?:\s+[a-z][a-z\d-]*){1,3})`?$/
/** Tables and lists write "`-o`, `--output <file>`" in one cell. */
const FLAG_LINE =
  /^[^\S\n]*(?:[-*|] *)?(?:`?-[A-Za-z\d]`?(?:,| or) ?)?`?(--[a-z][\w-]*)(?:[ =][^\s`|:]{1,40})?`?(?: *[|:] *| [-–—] | {2,})(\S.{2,})$/gm

function flagsIn(body: string): CliFlag[] {
  const flags: CliFlag[] = []
  for (const [, name = '', text = ''] of body.matchAll(FLAG_LINE)) {
    if (flags.length === FLAGS_MAX) break
    // In a table row the text runs on to the closing bar or further columns; the first cell is the
    // description.
    const [description = ''] = stripMd(text).split('|')
    // The pattern passes over the short form and the placeholder without capturing them, so both
    // stay null.
    flags.push({
      name,
      short: null,
      value: null,
      description: cutCharsSafe(description.trim(), FLAG_TEXT_MAX),
    })
  }
  return flags
}

/** The commands that have a heading of their own, such as "gh pr create". */
export function extractDocCliCommands(
  sections: readonly DocSection[],
  names: readonly string[],
): DocCliCommand[] {
  return sections.flatMap(({ heading, body }) => {
    const [, name = '', words = ''] = SUBCOMMAND_HEADING.exec(heading) ?? []
    if (!names.includes(name)) return []
    return {
      command: cleanInline(name + words),
      description: cutCharsSafe(firstParagraph(body), CAPS.summary),
      flags: flagsIn(body),
      section: heading,
    }
  })
}
