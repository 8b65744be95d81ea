import { ellipsize, trimmedText } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { askEntryOf, askTime } from './ask-index.ts'
import { type ActionLogEntry, type EntryOf, entriesOf } from './entries.ts'

/** A text that was pasted into one ask must leave room for the other hits. */
const FOUND_SAID_MAX = 1000
const DID_MAX = 12
const DID_TARGET_MAX = 80
const LINKS_MAX = 8
const LINK_LINE_MAX = 300

export interface LoggedArtifact {
  id: string
  kind: string
  title: string
  text: string
  ref?: string
}

/** One ask that a search found. */
export interface ActionLogHit {
  ask_id: string
  at: number
  said: string
  outputs: { id: string; kind: string; title: string; chars: number }[]
  match: 'id' | 'text'
  status?: string
  did?: string[]
  links?: string[]
  /** Parts of the step outputs that match the words, or all outputs of the ask whose id is the query. */
  reads?: string[]
  artifact?: LoggedArtifact
}

/** They repeat other asks, and would match every later search for the same words, or a fact that has been forgotten. */
const REPEATING_TOOLS = ['history_search', 'memory_search', 'memory_write']

export const isSearchableStep = ({ result }: EntryOf<'step'>): boolean =>
  !!result && !REPEATING_TOOLS.includes(result.tool)

export const outputsOf = (entries: readonly ActionLogEntry[]): ActionLogHit['outputs'] =>
  entriesOf(entries, 'artifact').map(({ id, kind, title, chars }) => ({ id, kind, title, chars }))

export function linkLinesOf(entries: readonly ActionLogEntry[]): string[] {
  const lines = entriesOf(entries, 'artifact')
    .filter(({ kind }) => kind === 'url')
    .flatMap(({ text, ref }) => (trimmedText(text) || ref || '').split('\n'))
    .map((line) => trimmedText(line, LINK_LINE_MAX))
  return [...new Set(lines.filter(Boolean))].slice(0, LINKS_MAX)
}

function didOf(entries: readonly ActionLogEntry[]): string[] {
  return entriesOf(entries, 'step')
    .filter(isSearchableStep)
    .map(({ result, target }) =>
      [result.tool, trimmedText(target, DID_TARGET_MAX), result.state].filter(Boolean).join(' '),
    )
    .filter((line, index, lines) => line !== lines[index - 1])
    .slice(0, DID_MAX)
}

export function hitOf(entries: readonly ActionLogEntry[], match: ActionLogHit['match']): ActionLogHit {
  const { said = '' } = askEntryOf(entries) ?? {}
  return {
    ask_id: entries[0]!.ask_id,
    at: askTime(entries),
    said: match === 'id' ? said : ellipsize(said, FOUND_SAID_MAX),
    outputs: outputsOf(entries),
    match,
    ...presentFields({
      status: entriesOf(entries, 'end').at(-1)?.status,
      did: didOf(entries),
      links: linkLinesOf(entries),
    }),
  }
}
