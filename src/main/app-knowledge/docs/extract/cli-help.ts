/*
 * Reads help output line by line, with the current heading as its only state. Lines before the
 * first heading form the summary; later ones are tried as a flag first and then, where the heading
 * allows it, as a subcommand. Lines that fit neither are dropped.
 */
import { stripVTControlCharacters } from 'node:util'
import { cleanInline } from '../../../../shared/page-text/markup.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'

export interface CliFlag {
  /** With its dashes. */
  name: string
  /**
   * With its dash. Null when the line gives one form of the flag only, as for "-V", which then
   * stands in `name`.
   */
  short: string | null
  /** The placeholder of its value. */
  value: string | null
  description: string
}

interface CliSubcommand {
  name: string
  /** The placeholders of its arguments. */
  args: string
  description: string
}

interface CliHelp {
  summary: string
  subcommands: CliSubcommand[]
  flags: CliFlag[]
}

const SUMMARY_MAX = 200
export const FLAG_TEXT_MAX = 160
/** The width of a line that a terminal could still show. */
const LINE_MAX = 1000

/**
 * The colon has to end the line, so "  list:   List the notes" stays a row while "Core commands:"
 * is a heading.
 */
const HEADER = /^\s{0,4}([a-z][a-z\d ()/_-]*):$/i
const CAPITALS_HEADER = /^[A-Z][A-Z\d _-]{2,}$/
const FLAG_SECTION_RE = /\b(?:flags?|options?|switches|parameters)\b/i
const NON_COMMAND_SECTION_RE =
  /\b(?:usage|examples?|arguments?|environment|variables|learn more|see also|aliases|notes?|description|exit|topics?|bugs?|authors?|copyright|files|fields)\b/i
const NAME_RE = /^[a-z][a-z\d-]{1,30}$/
const NOT_A_COMMAND: ReadonlySet<string> = new Set(['help', 'completion'])

/**
 * "--color[=WHEN]" keeps "[=WHEN]" as its value, brackets included; a bare word needs a space or
 * "=" before it.
 */
const LONG_FLAG =
  /^\s+(?:(-[a-z\d?]),?\s+)?(--[a-z\d][\w-]*)(?:[ =]?(<[^<>]*>|\[[^[\]]*\])|[ =]([a-z_][\w.|-]*))?(?:\s{2,}|\t)(\S.*)$/i
const DASH_FLAG = /^\s+(-[A-Za-z][\w-]*)(?:\s+(<[^<>]*>|[A-Z_][A-Z\d_]*))?(?:\s{2,}|\t)(\S.*)$/
const SUBCOMMAND =
  /^\s+([a-z][a-z\d-]*)(?:,\s*[a-z][\w-]*)*:?((?:\s*[[<][^\]>]*[\]>])*)(?:\s{2,}|\t|:\s)\s*(\S.*)$/
const ALIAS_NOTE = /\s\[alias(?:es)?:[^\]]*\]/i

function flagOf(line: string, inFlagSection: boolean): CliFlag | undefined {
  // Outside a flag section the line must begin with "--" or a dash and a lower-case letter, so
  // "-V" counts only under a heading such as "Options".
  if (!inFlagSection && !/^\s+-(?:-|[a-z])/.test(line)) return undefined
  const [, short, name, bracketed, value, text] = LONG_FLAG.exec(line) ?? []
  if (name)
    return { name, short: short ?? null, value: bracketed ?? value ?? null, description: cutFlagText(text!) }
  const [, flag, placeholder, use] = DASH_FLAG.exec(line) ?? []
  return flag
    ? { name: flag, short: null, value: placeholder ?? null, description: cutFlagText(use!) }
    : undefined
}

const cutFlagText = (text: string) => cutCharsSafe(text, FLAG_TEXT_MAX)

function subcommandOf(line: string): CliSubcommand | undefined {
  const [, name = '', args = '', text = ''] = SUBCOMMAND.exec(line) ?? []
  // A line that does not match leaves the name empty, which fails here too.
  if (!NAME_RE.test(name) || NOT_A_COMMAND.has(name)) return undefined
  return { name, args: cleanInline(args), description: cutFlagText(text.replace(ALIAS_NOTE, '')) }
}

/** Reads what a command prints for its help option. */
export function parseCliHelp(text: string): CliHelp {
  const summary: string[] = []
  const subcommands = new Map<string, CliSubcommand>()
  const flags: CliFlag[] = []
  let section: string | undefined
  // Escape codes go first, as they would stand before the text that the anchored patterns expect.
  for (const raw of stripVTControlCharacters(text).split(/\r?\n/)) {
    const line = cutCharsSafe(raw, LINE_MAX).trimEnd()
    if (!line) continue
    const header = HEADER.exec(line)?.[1] ?? CAPITALS_HEADER.exec(line)?.[0]
    // While there is no summary, lines under a usage heading are passed over altogether.
    if (header) section = header
    else if (section === undefined) summary.push(line.trim())
    else if (summary.length > 0 || !/^usage/i.test(section)) {
      const inFlagSection = FLAG_SECTION_RE.test(section)
      const flag = flagOf(line, inFlagSection)
      if (flag) flags.push(flag)
      // Without this, a wrapped flag description or a row such as "guide  Read the guide" under
      // "Learn more" could pass for a subcommand.
      if (flag || inFlagSection || NON_COMMAND_SECTION_RE.test(section)) continue
      const subcommand = subcommandOf(line)
      // The first description of a name wins.
      if (subcommand && !subcommands.has(subcommand.name)) subcommands.set(subcommand.name, subcommand)
    }
  }
  return {
    summary: cutCharsSafe(summary.join(' '), SUMMARY_MAX),
    subcommands: [...subcommands.values()],
    flags,
  }
}
