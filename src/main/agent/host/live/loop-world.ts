/*
 * Builds the agent loop's view of the world store: situation sources, ask hooks, and lookups of
 * facts, pages and skill parameters. Habits and threads come from two caches that blocks resets
 * together when the account or the blocked folders change. Facts are merged by id at each read and
 * feed the recent links, the Slack hook and the skill parameters. Several lookups depend on an
 * open account, and recalled paths depend on memory being enabled.
 */
import { isWebLink } from '../../../../shared/loop/plan/ids.ts'
import { mergeById } from '../../../../shared/ranking/facts.ts'
import { readableAliases } from '../../../world/facts/aliases.ts'
import type { WorldFact } from '../../../world/facts/fact.ts'
import { readAllBrowserHistory } from '../../../world/history/browser-history.ts'
import { slackParams } from '../../../world/readers/slack/reader.ts'
import { createHabitsCache } from '../../situation/habits/cache.ts'
import type { SituationSources } from '../../situation/live/sources.ts'
import type { RecentLink } from '../../situation/readers.ts'
import { createThreadsCache } from '../../situation/threads/cache.ts'
import type { AgentDeps } from '../agent-deps.ts'
import type { AskHook } from '../base/deps.ts'
import type { AskFootprints } from './footprints.ts'
import { slackSelfHook } from './slack-self-hook.ts'
import { worldHook } from './world-hook.ts'

const PATHS_RECALLED = 3

type WorldAreas = Pick<
  AgentDeps,
  'platform' | 'world' | 'memory' | 'apps' | 'browsers' | 'blockedFolders' | 'folders' | 'situationSources'
>

interface WorldParts {
  footprints: AskFootprints
  /** The title of the user's front window. */
  frontTitle(): Promise<string | undefined>
}

/**
 * Returns a list of none or one, so that flatMap can filter and convert in one pass.
 */
function recentLinkOf({ kind, attrs }: WorldFact): RecentLink[] {
  const { url = '', title, aliases, name, browser, last_visit: lastVisit } = attrs
  if (kind !== 'link' || !isWebLink(url)) return []
  // Attributes that are missing, not numeric or zero all become undefined: Number(undefined) is
  // NaN, and NaN || undefined gives undefined. A count of "3" becomes 3.
  const counts = { visits: Number(attrs.visits) || undefined, lastMs: Number(attrs.last_ms) || undefined }
  return [{ url, title, aliases: aliases && readableAliases(aliases), name, browser, lastVisit, ...counts }]
}

export type LoopWorld = ReturnType<typeof createLoopWorld>

/** Everything that the agent loop reads from the world and teaches it. */
export function createLoopWorld(areas: WorldAreas, { footprints, frontTitle }: WorldParts) {
  const { platform, world, memory, apps, browsers, blockedFolders, folders } = areas
  const remembers = memory.isEnabled
  // Falls back to a browser that is open when no default is known.
  const userBrowser = async () => browsers.defaultBrowser() || apps.resolveOpenBrowser()
  // Asked at each use, so opening or closing an account takes effect without building this object
  // again.
  const on = () => !!world.openAccount()
  /** Merged, because a learned alias is a row of its own beside the thing's address or path. */
  const facts = () => mergeById(world.facts())
  const { rows, visits } = world.history
  const selfEmail = async () => (await world.profile())?.email
  const habits = createHabitsCache({ on, rows, visits, selfEmail, browser: userBrowser })
  const threads = createThreadsCache({
    on,
    home: platform.os.homeFolder,
    folders: folders.inBackground,
    registryFolders: world.registryFolders,
  })

  // No JSON text is empty, so the first call of blocks always resets the caches.
  let builtFor = ''
  /** A block must not outlast its account, or show a folder that the user has since blocked. */
  function blocks() {
    // Both values go into one string, so a change in either is found by a single comparison. If
    // the list throws, builtFor and the caches stay as they were and the outer blocks returns an
    // empty object.
    const state = JSON.stringify([world.openAccount(), blockedFolders.list()])
    if (state !== builtFor) for (const cache of [habits, threads]) cache.reset()
    builtFor = state
    // Read only after the reset above, or the blocks of the previous state could be returned once
    // more.
    return { habits: habits.get() ?? undefined, threads: threads.get() ?? undefined }
  }

  const sources: Pick<SituationSources, 'blocks' | 'recentLinks' | 'knowledge'> = {
    blocks() {
      try {
        return blocks()
      } catch {
        // The list of blocked folders cannot be read.
        return {}
      }
    },
    recentLinks: async () => facts().flatMap(recentLinkOf),
    async knowledge(said, front) {
      // Turning memory off removes only the recalled paths. The knowledge source below is still
      // asked.
      const paths = remembers()
        ? world.recallTrajectories(said, { app: front?.app, limit: PATHS_RECALLED })
        : []
      const lines = [
        ...paths.map(({ formatted }) => formatted),
        await areas.situationSources.knowledge(said, front).catch(() => null),
      ]
      // Empty and null lines are dropped first, so that with nothing to tell the result is null
      // and not a blank string.
      return lines.filter(Boolean).join('\n') || null
    },
  }
  // The second hook calls blocks ahead of an ask for its effect on the caches and ignores what it
  // returns.
  const hooks: AskHook[] = [
    worldHook(world, footprints, remembers),
    { prewarm: sources.blocks },
    slackSelfHook({ facts, frontTitle, remember: world.rememberSlackSelfName }),
  ]

  return {
    sources,
    hooks,
    facts,
    card: world.card,
    openTarget: world.openTarget,
    defaultEditor: () => world.defaults().editor,
    // Null means that no account is open, which differs from a search without matches.
    searchFacts: async (query: string) => (on() ? world.search(query) : null),
    visitedPages: async () => (on() ? readAllBrowserHistory(world.history) : []),
    /** The parameters of a skill card that the world knows. */
    worldParams: (cardId: string, given: { team?: string }) =>
      cardId === 'slack' ? slackParams(facts(), given.team) : {},
  }
}
