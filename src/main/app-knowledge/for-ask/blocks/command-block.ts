/*
 * Turns what was picked from a tool's documentation into one block of text within a token budget.
 * Each item first becomes a line, and items without usable text fall out. The block is then
 * rendered whole and measured, and while it is too long one item or step is removed and it is
 * rendered again. Rendering and shortening work on the same local arrays, so the returned commands
 * and topics are those that the final text still shows.
 */
import type {
  AtlasCommand,
  AtlasCommandSurface,
  AtlasControl,
  AtlasInput,
  AtlasTopic,
} from '../../../../shared/atlas/document.ts'
import type { ReferencePicks } from '../reference/pick-for-ask.ts'
import { docsLine, estimateTokens } from './text.ts'

/**
 * The budget covers the whole block, heading and footer included.
 */
const COMMAND_BLOCK_MAX_TOKENS = 420
/**
 * Further commands go only after controls, inputs, steps and surplus grammar are used up.
 */
const COMMAND_FLOOR = 3
const FUNDAMENTAL_STEPS = 3
const GRAMMAR_FLOOR = 4
const COMMAND_BLOCK_FOOTER =
  'Keys and menus are those of the English version. The application has more commands, but use none that you only guess.'

/**
 * Keyed by every kind of surface, so a new kind does not compile until it has a heading here.
 */
const HEADERS: Record<AtlasCommandSurface['kind'], string> = {
  'command-line': 'takes typed commands',
  palette: 'finds its commands in a palette',
  'operator-search': 'finds its commands by a search',
}

interface Options {
  maxTokens?: number
  /** Without options, aliases and most menu paths. */
  compact?: boolean
  /** How many commands stay while anything else can be left out. */
  commandFloor?: number
}

/** "label: text", or nothing without a text. */
const part = (label: string, text: string): string[] => (text ? [`${label}: ${text}`] : [])
/**
 * Texts that come out empty are dropped before joining, so no stray separators appear.
 */
const list = (texts: readonly string[] = [], separator = ', '): string =>
  texts.map(docsLine).filter(Boolean).join(separator)
/**
 * The bar appears only when there are parts, so a bare command stays "- Join: Joins curves".
 */
const row = (head: string, parts: readonly string[]): string =>
  parts.length > 0 ? `${head} | ${parts.join(' | ')}` : head

/**
 * Gives an empty string for a command without a usable name, and the caller filters those out.
 * With a menu path of Edit and Trim, a compact variant becomes "- Trim: Trims curves | menu: Edit
 * then Trim".
 */
function commandLine(command: AtlasCommand, isVariant: boolean, compact: boolean): string {
  const name = docsLine(command.name)
  if (!name) return ''
  const summary = docsLine(command.summary)
  return row(`- ${name}${summary && `: ${summary}`}`, [
    ...part('typed as', docsLine(command.syntax)),
    ...(compact ? [] : part('options', list(command.options))),
    ...(compact ? [] : part('aliases', list(command.aliases))),
    ...part('keys', docsLine(command.keys)),
    ...(compact && !isVariant ? [] : part('menu', list(command.menuPath, ' then '))),
  ])
}

function controlLine({ label, where, looks, command }: AtlasControl): string {
  const name = docsLine(label)
  const place = docsLine(where)
  const parts = [...part('looks like', docsLine(looks)), ...part('runs', docsLine(command))]
  return name && row(`- "${name}"${place && ` in ${place}`}`, parts)
}

/**
 * A gesture without an effect, or the reverse, tells nothing, so both are required. The context is
 * optional.
 */
function inputLine({ input, does, context }: AtlasInput): string {
  const [gesture, effect, place] = [docsLine(input), docsLine(does), docsLine(context)]
  return gesture && effect && `- ${gesture}: ${effect}${place && ` (${place})`}`
}

/**
 * A summary that only repeats the title is left out. Blank steps are removed before counting, so
 * they neither use up the allowance nor leave gaps in the numbering.
 */
function fundamentalLines(topic: AtlasTopic, steps: number): string[] {
  const summary = docsLine(topic.summary)
  return [
    `- ${docsLine(topic.title)} [source: ${docsLine(topic.sourceUrl)}]`,
    ...(summary && summary !== docsLine(topic.title) ? [`  ${summary}`] : []),
    ...topic.steps
      .map(docsLine)
      .filter(Boolean)
      .slice(0, steps)
      .map((step, index) => `  ${index + 1}. ${step}`),
  ]
}

const section = (title: string, lines: readonly string[]): string[] =>
  lines.length > 0 ? [title, ...lines] : []

export interface RenderedCommands {
  /** Empty when nothing is known, or nothing fits. */
  block: string
  /**
   * The commands left in the block after shortening.
   */
  commands: AtlasCommand[]
  /**
   * Whole topics, even when some or all of their steps were cut from the text.
   */
  fundamentals: AtlasTopic[]
}

/** How one tool is operated, as a text for a model. What matters least is left out when it grows too long. */
export function renderCommandBlock(
  tool: string,
  surface: AtlasCommandSurface | null,
  picks: ReferencePicks,
  { maxTokens = COMMAND_BLOCK_MAX_TOKENS, compact = false, commandFloor = COMMAND_FLOOR }: Options = {},
): RenderedCommands {
  const app = docsLine(tool) || 'This app'
  const pickedNames = Map.groupBy(picks.commands, ({ name }) => name.toLowerCase())
  // Two picked commands with one name can be told apart only by their menus, so both count as
  // variants. The group always exists, because only commands from these same picks are passed in.
  const isVariant = ({ name }: AtlasCommand) =>
    picks.variantNames.has(name.toLowerCase()) || pickedNames.get(name.toLowerCase())!.length > 1

  const grammar = surface?.grammar.map(docsLine).filter(Boolean) ?? []
  const commands = picks.commands
    .map((command) => ({ command, line: commandLine(command, isVariant(command), compact) }))
    .filter(({ line }) => line)
  const inputs = picks.inputs.map(inputLine).filter(Boolean)
  const controls = picks.controls.map(controlLine).filter(Boolean)
  // The number of steps is kept beside the topic, so that shortening can lower it without changing
  // the topic itself.
  const fundamentals = picks.fundamentals
    .filter(({ title }) => docsLine(title))
    .map((topic) => ({ topic, steps: Math.min(FUNDAMENTAL_STEPS, topic.steps.length) }))

  const focus =
    surface && [docsLine(surface.focus.keys), docsLine(surface.focus.how)].filter(Boolean).join('; ')
  // Reads the arrays anew on each call, so it has to run again after each removal.
  const render = () =>
    [
      `HOW ${app} IS OPERATED${surface ? `. It ${HEADERS[surface.kind]}` : ''} (from its documentation):`,
      ...part('Focus', focus ?? ''),
      ...section(
        'Grammar:',
        grammar.map((line) => `- ${line}`),
      ),
      ...part('The app answers in', docsLine(surface?.readback)),
      ...part('Cancel a half-typed command', docsLine(surface?.cancel)),
      ...section(
        'Commands that may fit this ask:',
        commands.map(({ line }) => line),
      ),
      ...section('Key and mouse inputs:', inputs),
      ...section('Toolbar controls:', controls),
      ...section(
        'How the app works:',
        fundamentals.flatMap(({ topic, steps }) => fundamentalLines(topic, steps)),
      ),
      COMMAND_BLOCK_FOOTER,
    ].join('\n')

  // Removes the last item in place and tells whether it did. False lets the chain in shorten move
  // on to the next kind.
  const dropLast = (items: unknown[], floor = 0) => items.length > floor && !!items.splice(-1)
  // Takes one step from the last topic that still has any, so earlier topics keep theirs longest.
  function dropStep(): boolean {
    const last = fundamentals.findLast(({ steps }) => steps > 0)
    if (last) last.steps--
    return last !== undefined
  }
  // Removes exactly one thing per call, since the chain stops at the first success. A compact
  // block gives up its steps and surplus grammar before any command. Otherwise commands go down to
  // the floor first. With four commands and the default floor, one is dropped, then steps, and the
  // rest only near the end. The last topic and the last command outlast nearly everything else.
  const shorten = () =>
    dropLast(controls) ||
    dropLast(inputs) ||
    (compact && (dropStep() || dropLast(grammar, GRAMMAR_FLOOR))) ||
    dropLast(commands, commandFloor) ||
    dropStep() ||
    dropLast(grammar, GRAMMAR_FLOOR) ||
    dropLast(fundamentals, 1) ||
    dropLast(commands, 1) ||
    dropLast(grammar) ||
    dropLast(commands) ||
    dropLast(fundamentals)

  // A surface alone keeps the block alive, since how commands are entered is useful without any of
  // them.
  const isEmpty = () =>
    !surface && [commands, inputs, controls, fundamentals].every((items) => items.length === 0)
  let block = isEmpty() ? '' : render()
  // Every pass removes something, so the loop ends. If nothing is left to remove and the block is
  // still too long, it becomes empty instead of exceeding the budget.
  while (block && estimateTokens(block) > maxTokens) block = shorten() && !isEmpty() ? render() : ''
  return {
    block,
    commands: block ? commands.map(({ command }) => command) : [],
    fundamentals: block ? fundamentals.map(({ topic }) => topic) : [],
  }
}
