import { type ActionLogEntry, type EntryOf, entriesOf } from './entries.ts'

export const INDEX_ASKS = 300

/** The entries of each of the latest asks, in the order in which the asks first appeared. */
export type AskIndex = Map<string, ActionLogEntry[]>

export function addToIndex(index: AskIndex, entry: ActionLogEntry): void {
  const entries = index.get(entry.ask_id)
  if (entries) entries.push(entry)
  else index.set(entry.ask_id, [entry])
  if (index.size > INDEX_ASKS) index.delete(index.keys().next().value!)
}

export const askEntryOf = (entries: readonly ActionLogEntry[]) => entries.find((entry) => entry.t === 'ask')

export const askTime = (entries: readonly ActionLogEntry[]): number =>
  (askEntryOf(entries) ?? entries[0])?.at ?? 0

/** The asks that have an "ask" entry, oldest first. */
export const asksByTime = (index: AskIndex): ActionLogEntry[][] =>
  [...index.values()].filter(askEntryOf).sort((a, b) => askTime(a) - askTime(b))

/** What the ask tells of the facts that the user has since had forgotten. */
export const forgottenOf = (entries: readonly ActionLogEntry[]) =>
  entriesOf(entries, 'forgotten').map(({ told }) => told)

export const withoutForgotten = (index: AskIndex): AskIndex =>
  new Map([...index].filter(([, entries]) => !forgottenOf(entries).includes('all')))

export function newestArtifact(index: AskIndex, id: string): EntryOf<'artifact'> | undefined {
  return [...index.values()]
    .flatMap((entries) => entriesOf(entries, 'artifact').filter((artifact) => artifact.id === id))
    .sort((a, b) => a.at - b.at)
    .at(-1)
}
