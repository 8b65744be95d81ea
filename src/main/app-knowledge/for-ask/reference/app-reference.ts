/*
 * Merges the packs of one tool into a single reference whose rows are ready for ranking. For each
 * kind of row, `referenceOf` walks the packs in order, keeps the first row of each key and wraps
 * it with its normalized keys and terms. The order of the packs therefore matters: an earlier pack
 * wins over a later one.
 */
import type {
  AtlasCommand,
  AtlasCommandSurface,
  AtlasControl,
  AtlasInput,
  AtlasKnowledgePack,
  AtlasTopic,
} from '../../../../shared/atlas/document.ts'
import type { CommandEntryStyle } from '../../../../shared/ipc/app-knowledge.ts'
import { type Rankable, rankable } from '../ranking/rankable.ts'
import { entryStyleOf } from './entry-style.ts'
import { withLookupForms } from './lookup-forms.ts'

/** What the packs of one tool say together. */
export interface AppReference {
  surface: AtlasCommandSurface | null
  entryStyle: CommandEntryStyle
  commands: Rankable<AtlasCommand>[]
  controls: Rankable<AtlasControl>[]
  inputs: Rankable<AtlasInput>[]
  /** Topics that explain how the application works. */
  fundamentals: Rankable<AtlasTopic>[]
  /** The other topics, which each answer one question. */
  topics: Rankable<AtlasTopic>[]
}

/**
 * The line break keeps the parts apart, so that "ab" with "c" and "a" with "bc" give different
 * keys.
 */
const caseless = (...parts: readonly string[]): string => parts.join('\n').toLowerCase()

/**
 * The syntax goes into `args` and not into `body`: its words may follow the name in a typed query,
 * but they don't make the command fit by themselves.
 */
const rankableCommand = (command: AtlasCommand): Rankable<AtlasCommand> => {
  const { name, summary, aliases = [], options = [], menuPath = [], syntax = '' } = command
  return rankable(command, {
    keys: [name, ...aliases],
    name: [name, ...aliases],
    body: [summary, ...options, ...menuPath],
    args: [...options, syntax],
  })
}

/**
 * Unlike a command's, a topic's summary counts as part of the name, so its words also match
 * inflected forms and weigh more in an ask.
 */
const rankableTopic = (topic: AtlasTopic): Rankable<AtlasTopic> => {
  const { title, uiLabels, summary, steps } = topic
  return rankable(topic, { keys: [title], name: [title, summary], body: [...steps, ...uiLabels] })
}

export function referenceOf(packs: readonly AtlasKnowledgePack[]): AppReference {
  /** The rows of all packs, each at its first mention. */
  function all<Row>(
    rowsOf: (pack: AtlasKnowledgePack) => readonly Row[] | undefined,
    keyOf: (row: Row) => string,
  ): Row[] {
    const seen = new Set<string>()
    return packs
      .flatMap((pack) => rowsOf(pack) ?? [])
      .filter((row) => {
        const key = keyOf(row)
        // `seen.add` returns the set, which is truthy, so the first row of a key is recorded and
        // kept in one step. Later rows are dropped whole; their extra fields are not merged in.
        return !seen.has(key) && seen.add(key)
      })
  }

  // Commands of one name stay separate when their menu path or summary differs. The lookup forms
  // must be added before `rankableCommand` runs, since it turns the aliases into keys.
  const commands = all(
    (pack) => pack.commands,
    ({ name, menuPath = [], summary }) => caseless(name, menuPath.join('›'), summary),
  ).map(withLookupForms)
  const controls = all(
    (pack) => pack.controls,
    ({ label, where }) => caseless(label, where),
  )
  const inputs = all(
    (pack) => pack.inputs,
    ({ input, context = '' }) => caseless(input, context),
  )
  const topics = all(
    (pack) => pack.topics,
    ({ sourceUrl, title }) => `${sourceUrl}\n${title}`,
  ).map(rankableTopic)

  // The first pack that has a command surface supplies it; surfaces are not combined.
  return {
    surface: packs.find(({ commandSurface }) => commandSurface)?.commandSurface ?? null,
    entryStyle: entryStyleOf(commands),
    commands: commands.map(rankableCommand),
    controls: controls.map((control) => {
      const { label, where, looks = '', command = '' } = control
      return rankable(control, { keys: [label], name: [label, command], body: [where, looks] })
    }),
    inputs: inputs.map((input) =>
      rankable(input, { keys: [input.input], name: [input.input, input.does], body: [input.context ?? ''] }),
    ),
    fundamentals: topics.filter(({ row }) => row.kind === 'fundamental'),
    topics: topics.filter(({ row }) => row.kind !== 'fundamental'),
  }
}
