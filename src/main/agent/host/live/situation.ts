/*
 * Wires the desktop areas into one live situation and hands back its reads, with two more for the
 * user's front app. The terminal sources are built first, because the situation takes them
 * together with the sources that the caller supplies. Installing also has lasting effects: it
 * subscribes to ask focus and registers a clean-up for quitting.
 */
import { createLiveSituation } from '../../situation/live/live-situation.ts'
import type { SituationSources } from '../../situation/live/sources.ts'
import { createTerminalSources } from '../../situation/live/terminal-sources.ts'
import { createSessionNowReader } from '../../situation/threads/sessions.ts'
import { withTasks } from '../../tools/delegate/tasks-in-thread.ts'
import type { AgentDeps } from '../agent-deps.ts'

type LiveSituationDeps = Parameters<typeof createLiveSituation>[0]
type TerminalSources = ReturnType<typeof createTerminalSources>

type SituationAreas = Pick<
  AgentDeps,
  | 'platform'
  | 'lifecycle'
  | 'surfaces'
  | 'apps'
  | 'accessibility'
  | 'browsers'
  | 'perception'
  | 'terminals'
  | 'coding'
  | 'tasks'
>

interface SituationParts extends Pick<LiveSituationDeps, 'log' | 'handles' | 'skills'> {
  /**
   * The terminal sources are left out of the type because they are made here and spread last,
   * where they would replace a caller's.
   */
  sources: Omit<SituationSources, keyof TerminalSources>
}

export type LiveSituation = ReturnType<typeof installSituation>

/** What the planner is told of the user's surroundings, and the reads of the desktop that it is built from. */
export function installSituation(areas: SituationAreas, parts: SituationParts) {
  const { platform, lifecycle, surfaces, apps, accessibility, browsers, perception, terminals, coding } =
    areas
  // The stop function is taken out so that it does not end up among the sources; it runs at
  // will-quit instead.
  const { stop: stopWarmReads, ...terminalSources } = createTerminalSources(terminals, {
    liveAgentSessions: coding.liveAgentSessions,
    sessionNowFor: createSessionNowReader(platform.os.homeFolder),
  })
  // The tasks are fetched at each read of the thread, so tasks started after installation are
  // merged in too.
  const situation = createLiveSituation({
    platform,
    apps,
    accessibility,
    sources: { ...parts.sources, ...terminalSources },
    tabUrlsByTitle: browsers.tabUrlsByTitle,
    prefetchedText: perception.prefetch.text,
    log: { thread: async (count) => withTasks(await parts.log.thread(count), areas.tasks()) },
    handles: parts.handles,
    skills: parts.skills,
  })

  surfaces.onAskFocus(situation.onAskFocus)
  lifecycle.onCleanUp('will-quit', 'agent', stopWarmReads)
  return {
    ...situation,
    /** The app that the user works in, looking past Jarn's own windows. */
    userFront: () => situation.frontNow({ user: true }),
    userFrontName: () => situation.frontNow({ user: true, nameOnly: true }),
  }
}
