/*
 * Answers an ask with a text for a model, its sources and the tools it concerns. For forAsk,
 * candidatesOf picks tools from the ask and the front application, findingFor looks up what fits
 * in them, and docsFor renders the findings and gathers links; lessonsFor then adds what earlier
 * runs showed. The two command searches skip this and look in the front tool alone. Calls share a
 * map of built references, which are reused while the store returns the same packs.
 */
import type { AtlasKnowledgePack, AtlasTopic } from '../../../shared/atlas/document.ts'
import { TOOL_KEY_PREFIX } from '../../../shared/atlas/select.ts'
import {
  type CommandSearchRequest,
  type CommandSearchResult,
  EMPTY_COMMAND_SEARCH,
  type KnowledgeAnswer,
  type KnowledgeRequest,
} from '../../../shared/ipc/app-knowledge.ts'
import { cutCharsSafe, trimmedText } from '../../../shared/util/cut-text.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { APP_NAME_MAX } from '../../desktop/apps/app-identity.ts'
import { APP_ALIASES } from '../../desktop/apps/app-mention-words.ts'
import { askNamedApp } from '../../desktop/apps/named-app.ts'
import { type AppRef, withoutVersion } from '../../desktop/focus/same-app.ts'
import type { AtlasStore } from '../atlas/store.ts'
import { asksHow, coversAsk, wantsMore } from './asked.ts'
import { renderCommandBlock } from './blocks/command-block.ts'
import { renderKnowledgeBlock } from './blocks/knowledge-block.ts'
import { renderLessonBlock, type ShownLesson } from './blocks/lesson-block.ts'
import { rejectedNotes } from './blocks/rejected-notes.ts'
import { sourceLinks } from './blocks/source-links.ts'
import { type AppReference, referenceOf } from './reference/app-reference.ts'
import { commandsOnKeys } from './reference/commands-on-keys.ts'
import { pickForAsk, type ReferencePicks } from './reference/pick-for-ask.ts'
import { searchCommands } from './reference/search-commands.ts'
import { selectKnowledgeTopics } from './reference/select-topics.ts'
import { frontWebToolFor, toolForAppName } from './tools/front-tool.ts'
import type { KnowledgeTool } from './tools/knowledge-tool.ts'
import { namedToolsIn, toolMentions } from './tools/named-tools.ts'

const ASK_MAX = 4000
const APP_QUERY_MAX = 200
/**
 * Limits the topics of one tool and then of all tools together: with three from the first and two
 * from the second, the first tool's three go on to be rendered.
 */
const DOCS_TOPICS = 3
/**
 * Counts different pages of commands. Links of topics come on top of these.
 */
const COMMAND_SOURCES = 3
/** Background work and teaching begin with the topics, so their commands take less room. */
const HOWTO_COMMAND_BLOCK_MAX_COMMANDS = 8
const HOWTO_COMMAND_BLOCK_MAX_TOKENS = 380
const HOWTO_COMMAND_FLOOR = 3

/**
 * What the knowledge works with. Without now and log, the system clock and the console are used.
 */
export interface KnowledgeDeps {
  store: Pick<AtlasStore, 'lookupKnowledge' | 'loadToolPack' | 'rejected'>
  tools: readonly KnowledgeTool[]
  /** The lessons of earlier runs in one application, the most useful first. */
  lessonsFor(apps: readonly AppRef[]): readonly ShownLesson[]
  installedApps(): readonly string[]
  /** Has a tool's documentation read in the background, unless it was read lately. */
  requestDocs(
    tool: Pick<KnowledgeTool, 'name' | 'bundleId' | 'origin'> & {
      about: string
      /** Where its origin doesn't tell it from others. */
      toolId?: string
    },
  ): void
  now?(): number
  log?(line: string): void
}

/** A tool that an ask may concern. */
interface Candidate {
  tool: KnowledgeTool
  /** The ask wants something done in it. Any other tool counts only when its commands fit the ask. */
  isCertain: boolean
  isFront?: boolean
}

/** What is known of one tool for one ask. */
interface Finding {
  tool: KnowledgeTool
  reference: AppReference
  topics: AtlasTopic[]
  picks: ReferencePicks
}

/**
 * A tool's packs are looked up under all of these keys; ids and origins it doesn't have are left
 * out.
 */
const keysOf = ({ id, bundleId, bundleIds = [], origin }: KnowledgeTool): string[] =>
  [bundleId, ...bundleIds, origin, TOOL_KEY_PREFIX + id].filter((key) => key !== undefined)

/** How the systems may report a tool's application. Windows knows it by the name of its program file. */
const appRefsOf = ({ names, frontNames = [], bundleId, bundleIds = [] }: KnowledgeTool): AppRef[] => [
  ...[bundleId ?? '', ...bundleIds].map((bundle) => ({ name: '', bundle: withoutVersion(bundle) })),
  ...[...names, ...frontNames].map((name) => ({ name, bundle: '' })),
]

/** The words of a tool's names, which say nothing about what is wanted in it. */
const nameWordsOf = ({ name, names }: KnowledgeTool): ReadonlySet<string> =>
  new Set([name, ...names].flatMap((each) => normText(each).split(' ')))

/**
 * Compares by identity and order, so a pack replaced by an equal copy counts as changed and the
 * reference is built again.
 */
const isSameList = <Item>(one: readonly Item[], other: readonly Item[]): boolean =>
  one.length === other.length && one.every((item, at) => item === other[at])

/** Answers what is known of the user's applications, from documentation and from earlier runs. */
export function createAtlasKnowledge(deps: KnowledgeDeps) {
  const { store, tools, now = Date.now, log = console.log } = deps
  const references = new Map<string, { packs: readonly AtlasKnowledgePack[]; reference: AppReference }>()

  /** Google's editors share one origin. */
  const sharesOrigin = (tool: KnowledgeTool): boolean =>
    tool.origin !== undefined && tools.some(({ id, origin }) => id !== tool.id && origin === tool.origin)

  function referenceFor(tool: KnowledgeTool): AppReference {
    // Comes before the lookup, so that a pack loaded here can be found by it.
    if (tool.toolPack) store.loadToolPack(tool.id)
    // The Set drops a pack that is found under more than one key. Where tools share an origin, a
    // pack must also carry this tool's id, or an ask about Google Sheets could get rows of Google
    // Docs.
    const packs = [...new Set(keysOf(tool).flatMap((key) => store.lookupKnowledge(key)))].filter(
      ({ app }) => !sharesOrigin(tool) || app.toolId === tool.id,
    )
    const held = references.get(tool.id)
    if (held && isSameList(held.packs, packs)) return held.reference
    const reference = referenceOf(packs)
    references.set(tool.id, { packs, reference })
    return reference
  }

  // The address goes first, since a browser's name says nothing of the page open in it.
  const frontTool = (app: string, url: string): KnowledgeTool | null =>
    frontWebToolFor(url, tools) ?? toolForAppName(app, tools)

  /** The tools that an ask may concern, the likeliest first. */
  function candidatesOf({ ask, frontApp, frontUrl, actsInFront = false }: KnowledgeRequest): Candidate[] {
    const mentions = toolMentions(ask, tools)
    // A tool named as the place to work settles it, and the front application isn't considered.
    const places = mentions.filter(({ isPlace }) => isPlace).map(({ tool }) => ({ tool, isCertain: true }))
    if (places.length > 0) return places
    // "Open the Photoshop invoice in Preview" is about Preview, and "in Word" about Word, installed or not.
    const named = askNamedApp(ask, [...deps.installedApps(), ...Object.values(APP_ALIASES)])
    if (named && !toolForAppName(named, tools)) return []
    const front = frontTool(frontApp, frontUrl)
    // Mentioned tools come before the front one. A front tool that is also mentioned is listed
    // once and treated as the front below, so asking how doesn't make it certain.
    const others = new Set([...mentions.map(({ tool }) => tool), ...(front ? [front] : [])])
    // "Photoshop: how do I remove a person?"
    return [...others].map((tool) =>
      tool === front ? { tool, isCertain: actsInFront, isFront: true } : { tool, isCertain: asksHow(ask) },
    )
  }

  function findingFor(
    { tool, isCertain, isFront }: Candidate,
    { ask, purpose }: KnowledgeRequest,
  ): Finding[] {
    const drop = nameWordsOf(tool)
    // An ask that wants nothing beyond the tool itself ends here, before a pack is loaded or
    // documentation requested.
    if (!wantsMore(ask, drop)) return []
    const reference = referenceFor(tool)
    const topics = selectKnowledgeTopics(reference.topics, ask, { drop, maxTopics: DOCS_TOPICS })
    // Requested even when commands fit, and before it is known whether the tool will be shown at
    // all. Nothing waits for the result, so this answer goes without it.
    if (topics.length === 0 && (isCertain || asksHow(ask)))
      deps.requestDocs({ ...tool, about: ask, toolId: sharesOrigin(tool) ? tool.id : undefined })
    const maxCommands = purpose === 'howto' ? HOWTO_COMMAND_BLOCK_MAX_COMMANDS : undefined
    const onKeys = commandsOnKeys(ask, reference.commands)
    const picks = pickForAsk(reference, ask, { drop, topics, onKeys, maxCommands })
    const found = [
      ...topics.map(({ title, summary }) => `${title} ${summary}`),
      ...picks.commands.flatMap(({ name, summary, aliases = [] }) => [name, summary, ...aliases]),
      ...picks.controls.map(({ label }) => label),
      ...picks.inputs.map(({ does }) => does),
    ]
    // A tool that isn't certain must earn its place. Keys that belong to one of its commands are
    // enough, as in "What does ctrl J do?"; otherwise what was found has to cover the ask.
    const isWanted = isCertain || onKeys.length > 0 || coversAsk(ask, found, { drop, isFront })
    return isWanted ? [{ tool, reference, topics, picks }] : []
  }

  function docsFor(request: KnowledgeRequest): KnowledgeAnswer {
    const { ask, purpose } = request
    const findings = candidatesOf(request).flatMap((candidate) => findingFor(candidate, request))
    const topicPicks = findings.flatMap(({ tool, topics }) =>
      topics.map((topic) => ({ tool: tool.name, topic })),
    )
    const docs = renderKnowledgeBlock(topicPicks.slice(0, DOCS_TOPICS), { now: now() })

    const options =
      purpose === 'howto'
        ? {
            maxTokens: HOWTO_COMMAND_BLOCK_MAX_TOKENS,
            commandFloor: HOWTO_COMMAND_FLOOR,
            compact: true,
          }
        : undefined
    // The first tool with something to render supplies the commands; those of later tools aren't
    // shown.
    const [commands] = findings.flatMap(({ tool, reference, picks }) => {
      const rendered = renderCommandBlock(tool.name, reference.surface, picks, options)
      return rendered.block ? [{ ...rendered, tool: tool.name }] : []
    })
    // Doesn't depend on the findings, so a warning can be the whole block.
    const notes = rejectedNotes(ask, namedToolsIn(ask, tools), store.rejected())
    const rowsShown = commands
      ? [
          ...commands.commands.map(({ name, sourceUrl }) => ({ title: name, sourceUrl })),
          ...commands.fundamentals,
        ].map(({ title, sourceUrl }) => ({ tool: commands.tool, title, sourceUrl }))
      : []
    const topicsShown = docs.shown.map(({ tool, topic }) => ({
      tool,
      title: topic.title,
      sourceUrl: topic.sourceUrl,
    }))
    // In the merge below, reversing lets the earliest link for a page set the label, while the
    // page takes the place of its last link. Pages 1, 2, 1, 3 come out as 2, 1, 3, with 1 labelled
    // by its first link, so a topic's label wins over a command's.
    const links = [...sourceLinks(topicsShown), ...sourceLinks(rowsShown, COMMAND_SOURCES)]
    return {
      block: [docs.block, commands?.block, notes].filter(Boolean).join('\n'),
      sources: [...new Map(links.toReversed().map((link) => [link.url, link])).values()].reverse(),
      topicIds: [
        ...docs.shown.map(({ topic }) => topic.id),
        ...(commands?.fundamentals ?? []).map(({ id }) => id),
      ],
      tools: [...new Set([...docs.shown.map(({ tool }) => tool), ...(commands ? [commands.tool] : [])])],
    }
  }

  // Tries the named tools that have no origin, in turn, until one has lessons. Another named
  // application, or else the one in front, is used when there are no such tools, so a named tool
  // without lessons doesn't fall back to the front.
  function lessonsFor({ ask, frontApp, purpose }: KnowledgeRequest): string {
    if (purpose === 'howto' || !ask.trim()) return ''
    const apps = namedToolsIn(ask, tools)
      .filter(({ origin }) => !origin)
      .map(appRefsOf)
    const other = trimmedText(askNamedApp(ask, deps.installedApps()) || frontApp, APP_NAME_MAX)
    if (apps.length === 0 && other) apps.push([{ name: other, bundle: '' }])
    for (const refs of apps) {
      const block = renderLessonBlock(deps.lessonsFor(refs))
      if (block) return block
    }
    return ''
  }

  function search({ app, url = '', query, limit }: CommandSearchRequest) {
    const tool = frontTool(trimmedText(app, APP_QUERY_MAX), url)
    // An unknown application gets the empty result, not an error.
    if (!tool) return { name: '', result: EMPTY_COMMAND_SEARCH }
    const result = searchCommands(referenceFor(tool), query, { limit, drop: nameWordsOf(tool) })
    return { name: tool.name, result }
  }

  return {
    forAsk(given: KnowledgeRequest): KnowledgeAnswer {
      // Cut once here, so that documentation and lessons are matched against the same text.
      const request = { ...given, ask: cutCharsSafe(given.ask, ASK_MAX) }
      const docs = docsFor(request)
      const lessons = lessonsFor(request)
      if (!lessons) return docs
      // The header takes one line, so a block of three lines counts as two lessons.
      const count = lessons.split('\n').length - 1
      log(`[jarn-atlas] lessons for ${request.purpose}: ${count} line(s)`)
      return { ...docs, block: [docs.block, lessons].filter(Boolean).join('\n') }
    },

    /** The result of a search as a text for a model; empty when nothing fits. */
    describeCommands(request: CommandSearchRequest): string {
      const { name, result } = search(request)
      const { surface, commands, controls = [], inputs = [] } = result
      if ([commands, controls, inputs].every((found) => found.length === 0)) return ''
      // The renderer takes the same shape as for an ask; a search has no fundamentals or variant
      // names to give, so these stay empty.
      const picks = { commands, controls, inputs, fundamentals: [], variantNames: new Set<string>() }
      return renderCommandBlock(name, surface, picks).block
    },

    commandSearch: (request: CommandSearchRequest): CommandSearchResult => search(request).result,
  }
}
