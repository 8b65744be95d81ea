/*
 * Picks the rows of one tool's reference that suit an ask and cuts each kind to a small maximum.
 * Fundamentals are chosen first, because their texts, together with the docs topics passed in,
 * name commands that join the candidates. The `first…` helpers cut last and skip suspect rows, so
 * they need candidates beyond the maximum to fill the gaps.
 */
import type { AtlasCommand, AtlasControl, AtlasInput, AtlasTopic } from '../../../../shared/atlas/document.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { rankReferences } from '../ranking/rank-references.ts'
import { tellingWords } from '../ranking/terms.ts'
import type { AppReference } from './app-reference.ts'
import { firstCommands, firstControls, firstInputs, firstTopics } from './clean-rows.ts'
import { commandsNamedIn } from './named-commands.ts'
import { selectKnowledgeTopics } from './select-topics.ts'

export const COMMAND_BLOCK_MAX_COMMANDS = 12
const COMMAND_BLOCK_MAX_CONTROLS = 4
const COMMAND_BLOCK_MAX_INPUTS = 4
const COMMAND_BLOCK_MAX_FUNDAMENTALS = 2
const ASK_COMMAND_SLOTS = 3

/** The rows of one tool's reference that are shown for an ask. */
export interface ReferencePicks {
  /** The lower-case names that several commands of the tool bear. */
  variantNames: ReadonlySet<string>
  commands: AtlasCommand[]
  controls: AtlasControl[]
  inputs: AtlasInput[]
  fundamentals: AtlasTopic[]
}

interface PickOptions {
  /** The words of the tool's names, which say nothing about the ask. */
  drop: ReadonlySet<string>
  /** The docs topics that were picked for this tool. */
  topics: readonly AtlasTopic[]
  /** The commands on the keys that the ask names. */
  onKeys: readonly AtlasCommand[]
  maxCommands?: number
}

export function pickForAsk(
  reference: AppReference,
  ask: string,
  { drop, topics, onKeys, maxCommands = COMMAND_BLOCK_MAX_COMMANDS }: PickOptions,
): ReferencePicks {
  const { commands, controls, inputs } = reference
  const options = { mode: 'ask', drop } as const
  const chosen = selectKnowledgeTopics(reference.fundamentals, ask, {
    drop,
    maxTopics: COMMAND_BLOCK_MAX_FUNDAMENTALS,
  })
  // A Set keeps the order of insertion, so the chosen topics lead and the other fundamentals only
  // fill slots left free.
  const fundamentals = [...new Set([...chosen, ...reference.fundamentals.map(({ row }) => row)])]

  // Only chosen topics are read for names; the fundamentals that merely fill up would bring in
  // commands unrelated to the ask.
  const named = commandsNamedIn([...topics, ...chosen], commands, ask)
  const nameOf = ({ name }: AtlasCommand) => name.toLowerCase()
  const taken = new Set(named.map(nameOf))
  // Compares names and not objects: once a topic has named a command, its variants of the same
  // name don't come back through the ranking.
  const ranked = rankReferences(commands, ask, options).filter((command) => !taken.has(nameOf(command)))
  const words = tellingWords(normText(ask), drop)
  // `words` holds single words, so this finds names and aliases of one word. Matches beyond the
  // three slots are not lost, as they are still in `ranked`.
  const askNamed = ranked
    .filter(({ name, aliases = [] }) => [name, ...aliases].some((each) => words.has(normText(each))))
    .slice(0, ASK_COMMAND_SLOTS)

  // Counts over all the tool's commands and not just the picked ones, so a name is known to have
  // variants even when one of them is shown.
  const counts = Map.groupBy(commands, ({ row }) => nameOf(row))
  // The commands join in order of precedence: those on the asked keys, those the ask names, those
  // the topics name, then the rest by rank. The Set removes repeats because the ranking returns
  // the row objects themselves and not copies.
  return {
    variantNames: new Set([...counts].filter(([, same]) => same.length > 1).map(([name]) => name)),
    commands: firstCommands([...new Set([...onKeys, ...askNamed, ...named, ...ranked])], maxCommands),
    controls: firstControls(rankReferences(controls, ask, options), COMMAND_BLOCK_MAX_CONTROLS),
    inputs: firstInputs(rankReferences(inputs, ask, options), COMMAND_BLOCK_MAX_INPUTS),
    fundamentals: firstTopics(fundamentals, COMMAND_BLOCK_MAX_FUNDAMENTALS),
  }
}
