import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'

const CARDS_MAX = 2
const DESCRIPTION_MAX = 160
const READ_ONLY_NAMES_MAX = 30

const CHANGE_WORD =
  /\b(?:create|make|new|add|save|update|edit|move|set|change|delete|remove|close|assign|post|send|comment)\b/i
const LOCAL_ROWS = [
  'files (built in): reads, finds, writes and moves files in the home folder.',
  'run (built in): runs a shell command that only reads.',
  'docs_fetch (built in): returns the text of a public web page.',
]

interface ServiceTool {
  name: string
  service: string
  write: boolean
  /** The service's tools for changes, as far as they are known. Set only while the user has not turned changes on. */
  changesOff?: readonly string[]
  description: string
  /** Its input on one line; empty when it takes none. */
  shape: string
}

export interface ToolMatches {
  /** Every tool of the connected services that is offered now. */
  tools: readonly ServiceTool[]
  /** The names of those that match the query. */
  names: readonly string[]
  /** The texts of the matching skill cards, best first. */
  cards: readonly string[]
}

function toolRow({ name, service, write, description, shape }: ServiceTool): string {
  const head = `${name} (${service}${write ? ', write' : ''}): ${cutCharsSafe(description, DESCRIPTION_MAX)}`
  return shape ? `${head}\n  input: ${shape}` : head
}

function readOnlyRows(query: string, { tools, names }: ToolMatches): string[] {
  return [...Map.groupBy(tools, ({ service }) => service)].toReversed().flatMap(([service, own]) => {
    const isMeant =
      query.toLowerCase().includes(service.toLowerCase()) || own.some(({ name }) => names.includes(name))
    if (!isMeant || own.some(({ write }) => write)) return []
    const listed = own.slice(0, READ_ONLY_NAMES_MAX).map(({ name }) => name)
    const elsewhere = `a change in ${service} is made in its app or website with a computer step (fill the form, then confirm before the final Create/Save)`
    const off = own.find(({ changesOff }) => changesOff)?.changesOff
    const only = off?.length ? ` They are only ${off.join(', ')}: promise the user no other change.` : ''
    const how = off
      ? `${service} can make changes, but they are off until the user turns them on in Connections.${only} Until then, ${elsewhere}. Where there is neither, tell the user how to turn them on, and put nothing elsewhere`
      : `${service} is connected READ-ONLY here: it has no create/update tool, so ${elsewhere}`
    return `${how}. Its tools: ${listed.join(', ')}`
  })
}

/** What the tools search tells the planner. */
export function toolSearchRows(query: string, matches: ToolMatches): string[] {
  const { tools, names, cards } = matches
  return [
    ...cards.slice(0, CARDS_MAX),
    ...(CHANGE_WORD.test(query) ? readOnlyRows(query, matches) : []),
    ...names.map((name) => {
      const tool = tools.find((each) => each.name === name)
      return tool ? toolRow(tool) : name
    }),
    ...LOCAL_ROWS,
  ]
}
