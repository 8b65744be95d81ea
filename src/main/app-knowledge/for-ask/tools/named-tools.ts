import { userTurnsOfAsk } from '../../../../shared/asks/ask-turns.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { wholeWords } from '../../../../shared/util/phrase-pattern.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { APP_FILLER_RE, APP_LEAD_RE } from '../../../desktop/apps/app-mention-words.ts'
import { appMentionCounts } from '../../../desktop/apps/named-app.ts'
import { editDistance } from '../ranking/word-match.ts'
import type { KnowledgeTool } from './knowledge-tool.ts'

/** Names that are also ordinary words or abbreviations: "resolve the conflict", "the premiere of the film". */
const ORDINARY: ReadonlySet<string> = new Set([
  ...wordSet('ae fusion illustrator premiere ps resolve rhino stripe'),
  ...['in design', 'light room', 'sketch up'],
])
const DETERMINER = wordSet('a an the this that these those my our your his her their its some any no')
const OTHER_LEAD = / (?:with|mit|im|bei|öffne) $/
/** Nothing is to be done in an application that closes. */
const CLOSING_LEAD = / (?:close|hide|quit) $/
/** "Photoshop Elements", "QuickBooks Desktop" and "VMware Fusion" are other applications, with commands of their own. */
const OTHER_PRODUCT_AFTER = /^(?:desktop|elements|express|lightroom|reader|rush)\b/
const OTHER_PRODUCT_BEFORE = / vmware $/
const FILLERS_MAX = 3
/** The longest lead that the patterns know is "copy … to" with a dozen words. */
const LEAD_MAX = 160

const MISSPELT_MIN = 6
const MISSPELT_WORDS = 3
/** Words that are one letter away from a name. */
const NOT_MISSPELT = wordSet('blended')

export interface ToolMention {
  tool: KnowledgeTool
  /** The position of the name in the line, by which the mentions are ordered. */
  at: number
  /** The ask wants something done in the tool: "in Photoshop", "open Blender and …", "Rhino: …". */
  isPlace: boolean
}

function isLed(before: string): boolean {
  let lead = before.slice(-LEAD_MAX)
  for (let fillers = 0; fillers < FILLERS_MAX; fillers++) lead = lead.replace(APP_FILLER_RE, ' ')
  return !CLOSING_LEAD.test(lead) && (APP_LEAD_RE.test(lead) || OTHER_LEAD.test(lead))
}

const isOtherProduct = (before: string, after: string): boolean =>
  OTHER_PRODUCT_BEFORE.test(before) || OTHER_PRODUCT_AFTER.test(after)

/** Whether an ordinary word is meant as the tool's name, without a lead such as "in". */
function isWrittenAsName(line: string, name: string, before: string, after: string): boolean {
  const previous = before.trim().split(' ').at(-1)!
  const next = after.split(' ')[0]!
  const found = wholeWords(name).exec(line)
  // At the start of a line every word has a capital.
  if (!previous || !found || DETERMINER.has(next) || !/^\p{Lu}/u.test(found[0])) return false
  const isPartOfLongerName = /^\s+\p{Lu}/u.test(line.slice(found.index + found[0].length))
  return !(DETERMINER.has(previous) && isPartOfLongerName)
}

function mentionIn(line: string, padded: string, tool: KnowledgeTool): ToolMention | undefined {
  const mentions = tool.names.flatMap((name) => {
    const at = padded.indexOf(` ${name} `)
    if (at < 0 || !appMentionCounts(padded, name, at + 1)) return []
    const before = padded.slice(0, at + 1)
    const after = padded.slice(at + name.length + 2)
    if (isOtherProduct(before, after)) return []
    const isHeading = line.trim().toLowerCase().startsWith(`${name}:`)
    const isPlace = isHeading || isLed(before) || /^app(?:lication)?\b/.test(after)
    const counts = isPlace || !ORDINARY.has(name) || isWrittenAsName(line, name, before, after)
    return counts ? [{ tool, at, isPlace }] : []
  })
  return mentions.toSorted((one, other) => one.at - other.at)[0]
}

/** Finds a name with one wrong letter, or with its words divided otherwise, behind a lead such as "in". */
function misspeltIn(padded: string, tools: readonly KnowledgeTool[]): ToolMention[] {
  const names = tools
    .flatMap((tool) => tool.names.map((name) => ({ tool, joined: name.replaceAll(' ', '') })))
    .filter(({ joined }) => joined.length >= MISSPELT_MIN && !ORDINARY.has(joined))
  const words = padded.trim().split(' ')
  let at = 0
  for (const [index, word] of words.entries()) {
    if (isLed(padded.slice(0, at + 1))) {
      for (let count = MISSPELT_WORDS; count > 0; count--) {
        const heard = words.slice(index, index + count).join('')
        if (NOT_MISSPELT.has(heard) || OTHER_PRODUCT_AFTER.test(words[index + count] ?? '')) continue
        const found = names.find(
          ({ joined }) => joined[0] === heard[0] && editDistance(heard, joined, 1) <= 1,
        )
        if (found) return [{ tool: found.tool, at, isPlace: true }]
      }
    }
    at += word.length + 1
  }
  return []
}

/** Finds the tools that an ask names, in the order of their first mention. */
export function toolMentions(ask: string, tools: readonly KnowledgeTool[]): ToolMention[] {
  const lines = userTurnsOfAsk(ask)
    .reverse()
    .map((line) => ({ line, padded: ` ${normText(line)} ` }))
  const mentions = tools.flatMap((tool) => {
    for (const { line, padded } of lines) {
      const mention = mentionIn(line, padded, tool)
      if (mention) return [mention]
    }
    return []
  })
  if (mentions.length > 0) return mentions.toSorted((one, other) => one.at - other.at)
  return lines.flatMap(({ padded }) => misspeltIn(padded, tools)).slice(0, 1)
}

export const namedToolsIn = (ask: string, tools: readonly KnowledgeTool[]): KnowledgeTool[] =>
  toolMentions(ask, tools).map(({ tool }) => tool)

/** Whether the goal wants something done in a web tool, where the user has an account. */
export const namesAccountSite = (goal: string, tools: readonly KnowledgeTool[]): boolean =>
  toolMentions(goal, tools).some(({ tool, isPlace }) => tool.origin !== undefined && isPlace)
