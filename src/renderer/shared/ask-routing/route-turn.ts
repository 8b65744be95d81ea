import type { SavedUrls } from '../../../shared/backend/protocol/user-choices.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { optionalRequestContext } from '../backend/request-scope.ts'

interface RouteTurn {
  /** The words that the router is to route. */
  ask: string
  /** Earlier lines of the same exchange, oldest first. */
  thread: string
}

/** An ask that goes on with a task that was not finished. */
interface UnfinishedTask {
  goal: string
  doneSoFar?: string
  newWords?: string
}

export interface RouteTurnDeps {
  unfoldUnfinished?(ask: string): UnfinishedTask | null | undefined
  /** Whether the ask wraps what the user said in several turns. */
  isVoiceEnvelope(ask: string): boolean
  userTurnsOfAsk(ask: string): string[]
}

/** The user's own names for things, so that the router knows them in an ask. */
interface SavedNames {
  workspaces?: string[]
  /** Saved addresses. */
  destinations?: string[]
}

export interface KnownNamesDeps {
  knownProjects(): string[]
  getAgentSessions(): Promise<{ projectName?: string }[]>
  workspacesList(): Promise<{ name: string }[]>
  peekUserSavedUrls(): SavedUrls | undefined
}

const THREAD_MAX = 2000
const PROJECTS_MAX = 40
const SAVED_NAME_MAX = 60
const SAVED_NAMES_MAX = 40
const NAMES_WAIT_MS = 150

export function routeTurnOf(ask: string, deps: RouteTurnDeps): RouteTurn {
  const words = ask.trim()
  const unfinished = deps.unfoldUnfinished?.(words)
  if (!unfinished) {
    const turns = deps.isVoiceEnvelope(words) ? deps.userTurnsOfAsk(words) : []
    return threaded(
      turns.at(-1) ?? words,
      turns.slice(0, -1).map((turn) => `User: ${turn}`),
    )
  }
  const goal = routeTurnOf(unfinished.goal, deps)
  const next = unfinished.newWords ? routeTurnOf(unfinished.newWords, deps) : undefined
  return threaded(next?.ask ?? goal.ask, [
    goal.thread,
    `Task: ${goal.ask}`,
    unfinished.doneSoFar && `Done so far: ${unfinished.doneSoFar}`,
    next?.thread,
  ])
}

/** An overlong thread keeps its newest part. */
function threaded(ask: string, lines: (string | undefined)[]): RouteTurn {
  return { ask, thread: lines.filter(Boolean).join('\n').slice(-THREAD_MAX) }
}

/** Of names that differ only in case, the first is kept. */
function distinct(names: string[], max: number): string[] {
  return [...Map.groupBy(names, (name) => name.toLowerCase()).values()].map(([first]) => first!).slice(0, max)
}

export async function routeKnownProjects(deps: KnownNamesDeps, waitMs = NAMES_WAIT_MS): Promise<string[]> {
  const remembered = await optionalRequestContext(async () => deps.knownProjects(), [])
  const sessions = await settledWithin(deps.getAgentSessions, waitMs, null)
  const names = [...remembered, ...(sessions ?? []).map(({ projectName = '' }) => projectName)]
  return distinct(
    names.map((name) => name.trim()).filter((name) => name && !name.includes('/')),
    PROJECTS_MAX,
  )
}

function savedNames(names: string[]): string[] {
  const lines = names.map((name) => oneLine(name))
  return distinct(
    lines.filter((name) => name && name.length <= SAVED_NAME_MAX),
    SAVED_NAMES_MAX,
  )
}

/** Undefined when the user saved nothing. */
export async function routeSavedNames(
  deps: KnownNamesDeps,
  waitMs = NAMES_WAIT_MS,
): Promise<SavedNames | undefined> {
  const saved = (await settledWithin(deps.workspacesList, waitMs, null)) ?? []
  const workspaces = savedNames(saved.map(({ name }) => name))
  const destinations = savedNames(deps.peekUserSavedUrls()?.urls.map(({ label }) => label) ?? [])
  if (workspaces.length + destinations.length === 0) return undefined
  return { ...(workspaces.length > 0 && { workspaces }), ...(destinations.length > 0 && { destinations }) }
}
