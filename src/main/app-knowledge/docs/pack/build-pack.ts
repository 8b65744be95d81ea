/*
 * Turns the fetched pages of one tool into a validated knowledge pack and a list of ways to invoke
 * its commands. Pages are first split into sections and freed of those about other systems.
 * Shortcuts, menu paths and command lines are then collected once and used twice, for the pack's
 * commands and for the candidates. Topics have to be built before the commands, which borrow their
 * summaries. Validation comes last and decides whether there is a result at all.
 */
import { ATLAS_CAPS } from '../../../../shared/atlas/caps.ts'
import type {
  AtlasCommandSurface,
  AtlasEntry,
  AtlasInput,
  AtlasKnowledgePack,
} from '../../../../shared/atlas/document.ts'
import { parseAtlasKnowledgePack } from '../../../../shared/atlas/validate/knowledge-pack.ts'
import { sectionize } from '../../../../shared/page-text/sections.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { isKept } from '../extract/prose.ts'
import { nonMacSections } from '../keys/other-platforms.ts'
import { candidateEntriesOf } from './candidate-entries.ts'
import { cliCommandsOf, commandsOf, type Found, foundIn, menuPathsOf } from './commands.ts'
import { controlsOf } from './controls.ts'
import type { DocsPage, ReadPage } from './docs-page.ts'
import { extractShortcuts, type ShortcutMention } from './shortcuts.ts'
import { topicsOf } from './topics.ts'

interface DocumentedTool {
  name: string
  app: AtlasKnowledgePack['app']
  isForWindows?: boolean
}

export interface BuiltPack {
  pack?: AtlasKnowledgePack
  /** The ways to invoke the tool's commands that the pages name. */
  candidates: AtlasEntry[]
  /** How many texts were left out because they give orders to a model. */
  droppedSuspect: number
}

const PALETTE = /\b(?:command (?:palette|menu|bar)|quick actions)\b/i

const SECTIONS_MAX = 1000
/** "7.23. Add Layer Mask" */
const NUMBERING = /^(?:\d+\.)+\d*\s+/

function readPage(page: DocsPage, isForWindows: boolean): ReadPage {
  // Numbers go before the platform check, because a bare "Windows" is recognized only at the start
  // of a heading: "3. Windows" would stay in.
  const sections = sectionize(page.text, SECTIONS_MAX).map((section) => ({
    ...section,
    heading: section.heading.replace(NUMBERING, ''),
  }))
  // The set holds the section objects themselves, so the filter below works only on this same
  // array.
  const skipped = isForWindows ? new Set() : nonMacSections(sections)
  return { ...page, sections: sections.filter((section) => !skipped.has(section)) }
}

/** An application whose commands can be typed into a list names the keys for it. */
function paletteOf(shortcuts: readonly ShortcutMention[]): AtlasCommandSurface | undefined {
  // A mention with a gesture but no keys is passed over, since the palette needs keys to be
  // opened.
  const palette = shortcuts.find(({ action, keys }) => keys && PALETTE.test(action))
  if (!palette) return undefined
  return {
    kind: 'palette',
    focus: { how: palette.action, keys: palette.keys! },
    grammar: ["Type part of the command's name, choose it with Up and Down, and press Enter"],
  }
}

const inputsOf = (shortcuts: readonly Found<ShortcutMention>[]): AtlasInput[] =>
  shortcuts.flatMap(({ action, gesture, section, sourceUrl }) =>
    gesture
      ? [{ input: gesture, does: action, sourceUrl, context: cutCharsSafe(section, ATLAS_CAPS.inputContext) }]
      : [],
  )

/** Puts together what the pages say of a tool. There is no pack when they say nothing usable. */
export function buildPack(
  { name, app, isForWindows = false }: DocumentedTool,
  docsPages: readonly DocsPage[],
): BuiltPack {
  const pages = docsPages.filter(({ llms }) => !llms).map((page) => readPage(page, isForWindows))
  const shortcuts = foundIn(pages, ({ sections, kind }) =>
    extractShortcuts(sections, { loose: kind === 'shortcuts', isForWindows }),
  )
  const mentions = {
    shortcuts,
    menuPaths: menuPathsOf(pages),
    cliCommands: cliCommandsOf(pages, [name.toLowerCase()]),
  }
  // One counter is shared by the topics and by the filters below, so it may be copied into the
  // result only after they have all run.
  const stats = { droppedSuspect: 0 }
  const topics = topicsOf(pages, { name, stats })
  const parsed = parseAtlasKnowledgePack({
    app,
    source: 'onTheFly',
    topics,
    commandSurface: paletteOf(shortcuts),
    commands: commandsOf(mentions, topics).filter(({ name: command, summary }) =>
      isKept(`${command}. ${summary}`, stats),
    ),
    controls: controlsOf(pages).filter(({ label, where }) => isKept(`${label} ${where}`, stats)),
    inputs: inputsOf(shortcuts).filter(({ does }) => isKept(does, stats)),
  })
  // The candidates go with the pack: when it isn't valid, the mentions found so far are dropped
  // too.
  if (!parsed.ok) return { ...stats, candidates: [] }
  // Without pages the lists would be empty and give no pack, so there is a first page here. Its
  // time serves for all candidates.
  const fetchedAt = pages[0]!.fetchedAt
  return {
    ...stats,
    pack: parsed.value,
    candidates: candidateEntriesOf({ pages, app, ...mentions }, fetchedAt),
  }
}
