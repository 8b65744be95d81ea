/*
 * Turns what the pages mention into atlas entries, each with one way to invoke something and the
 * goals it serves. A generator walks the sources one kind at a time, and the entries are then
 * validated, keyed and stored in a map, so repeated mentions collapse into one. Shortcuts, menu
 * paths and command lines arrive already extracted; links, web routes and scripts are read from
 * the pages here.
 */
import type { AtlasEntry, AtlasInvoke, AtlasKind } from '../../../../shared/atlas/document.ts'
import { atlasEntryKey } from '../../../../shared/atlas/select.ts'
import { parseAtlasEntry } from '../../../../shared/atlas/validate/entry.ts'
import { deeplinkSideEffect, extractDeeplinks, urlParams } from '../extract/app-links.ts'
import { extractAppleScript } from '../extract/applescript.ts'
import type { DocCliCommand } from '../extract/cli-commands.ts'
import { goalPhrases } from '../extract/goal-phrases.ts'
import type { MenuPathMention } from '../extract/menu-paths.ts'
import { extractWebRoutes } from '../extract/web-routes.ts'
import { type Found, foundIn } from './commands.ts'
import type { ReadPage } from './docs-page.ts'
import type { ShortcutMention } from './shortcuts.ts'

interface CandidateSources {
  pages: readonly ReadPage[]
  app: { bundleId?: string; origin?: string }
  shortcuts: readonly Found<ShortcutMention>[]
  menuPaths: readonly Found<MenuPathMention>[]
  cliCommands: readonly Found<DocCliCommand>[]
}

interface Candidate {
  kind: AtlasKind
  invoke: AtlasInvoke
  goal: string[]
  sourceUrl: string
  /** The sentence that tells what a link does. */
  context?: string
}

function* candidatesIn({
  pages,
  app,
  shortcuts,
  menuPaths,
  cliCommands,
}: CandidateSources): Generator<Candidate> {
  // Pages about a URL scheme are read with any scheme allowed; on other pages the extractor gets
  // no such leave.
  const links = foundIn(pages, ({ sections, kind }) =>
    extractDeeplinks(sections, { anyScheme: kind === 'urlScheme' }),
  )
  for (const { url, section, context, sourceUrl } of links)
    yield { kind: 'deeplink', invoke: { url }, goal: goalPhrases(section, [context]), context, sourceUrl }
  // An app without an origin, or with one that can't be parsed, has no host and therefore gets no
  // web routes.
  const host = app.origin && URL.parse(app.origin)?.host
  // Docs may be served from the app's own host. It is taken out here so that it isn't passed both
  // as an origin and as a docs host.
  const docsHosts = pages.flatMap(({ url }) => URL.parse(url)?.host ?? []).filter((each) => each !== host)
  const routes = host
    ? foundIn(pages, ({ sections }) => extractWebRoutes(sections, { origins: [host], docsHosts }))
    : []
  for (const { url, section, context, sourceUrl } of routes)
    yield { kind: 'webroute', invoke: { url }, goal: goalPhrases(section, [context]), context, sourceUrl }
  // The last label names the command, so "Layer > Add a Mask" gives goals for "Add a Mask", with
  // the section as further context.
  for (const { path, section, sourceUrl } of menuPaths)
    yield { kind: 'menu', invoke: { menuPath: path }, goal: goalPhrases(path.at(-1)!, [section]), sourceUrl }
  for (const { action, keys, sourceUrl } of shortcuts)
    if (keys) yield { kind: 'shortcut', invoke: { keys }, goal: goalPhrases(action), sourceUrl }
  for (const { code, section, sourceUrl } of foundIn(pages, ({ sections }) => extractAppleScript(sections)))
    yield { kind: 'applescript', invoke: { command: code }, goal: goalPhrases(section), sourceUrl }
  for (const { command, description, sourceUrl } of cliCommands)
    yield { kind: 'cli', invoke: { command }, goal: goalPhrases(description, [command]), sourceUrl }
}

/** The ways to invoke the tool's commands that the pages name. None has been tried yet. */
export function candidateEntriesOf(sources: CandidateSources, fetchedAt: string): AtlasEntry[] {
  const { bundleId, origin } = sources.app
  const entries = new Map<string, AtlasEntry>()
  for (const { kind, invoke, goal, sourceUrl, context } of candidatesIn(sources)) {
    const { url } = invoke
    // The first word of a command line stands in for the bundle id: "easel export" belongs to
    // "cli:easel". Scripts also have a command, but their entries keep the app's own id.
    const [program] = invoke.command?.split(' ') ?? []
    // A parameter in the path is required, because the address is incomplete without it: {id} in
    // "/boards/{id}" is, {title} in "?title={title}" isn't.
    const parsed = parseAtlasEntry({
      app: {
        bundleId: kind === 'cli' ? `cli:${program}` : bundleId,
        version: '*',
        surface: kind === 'cli' ? 'cli' : kind === 'webroute' ? 'web' : 'native',
        origin,
      },
      kind,
      goal,
      invoke,
      landedCheck: null,
      verified: false,
      params: url ? urlParams(url).map(({ name, in: place }) => ({ name, required: place === 'path' })) : [],
      sideEffect: url ? deeplinkSideEffect(url, context ?? '') : 'unknown',
      source: { type: 'docs', url: sourceUrl, fetchedAt },
    })
    // Entries that fail validation are left out one by one. For a repeated key the later entry
    // replaces the earlier one but keeps its place in the order.
    if (parsed.ok) entries.set(atlasEntryKey(parsed.value), parsed.value)
  }
  return [...entries.values()]
}
