import { type CrewAsk, crewAskOf } from '../../../shared/asks/crew-ask.ts'
import { imperativeOf } from '../../../shared/asks/imperative.ts'
import { projectNamedIn } from '../../../shared/projects/named-in-text.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { isCodeWork, isDeskAppGoal } from '../ask-kinds/background/goal-surfaces.ts'
import {
  backgroundGoalIsDeictic,
  backgroundMarkerSplit,
  isExplicitBackgroundDelegation,
} from '../ask-kinds/background/marker.ts'
import { backgroundTriggerOf, parseBackgroundProjectAsk } from '../ask-kinds/background/parse.ts'
import { type NamedProject, nearbyName } from '../ask-kinds/background/project-names.ts'
import type { BackgroundProjectRequest, BackgroundTrigger } from '../ask-kinds/background/request.ts'

export interface StartAsk extends Pick<BackgroundProjectRequest, 'target' | 'provider' | 'anyProject'> {
  goal: string
  /** What the user said, when the goal tells the worker more. */
  title?: string
  trigger: BackgroundTrigger | 'offer'
  /** Set when the user wants several workers on it: how they said so. */
  crew?: CrewAsk['source']
  /** How many: "three workers". */
  workers?: string
  /** The work is on another machine of the user's: named by ssh, or by a noun such as "my server". */
  machine?: 'ssh' | 'noun'
}

/** Work that is put off or repeated is no start. */
const AT_ANOTHER_TIME = phrase`
  ^tomorrow\b|\b(?:(?:every|each) (?:\w+ )?(?:hour|day|morning|afternoon|evening|night|week|month|\w+day)|
  (?<!\b(?:for|of|from|until|by) )tomorrow(?: (?:morning|afternoon|evening|night))?)
  (?=[.!?]*$| in (?:the )?(?:background|bg)\b)`

/**
 * Reads an ask that hands work to the background in so many words. The planner decides about all others, also about "do
 * that in the background", which only the conversation explains.
 */
export function startAskOf(ask: string): StartAsk | null {
  const crew = crewAskOf(ask)
  if (crew?.source !== 'composer' && AT_ANOTHER_TIME.test(ask)) return null
  if (crew) {
    const goal = backgroundMarkerSplit(crew.goal)?.goal ?? crew.goal
    const { source, workers } = crew
    return { goal, target: '', trigger: 'crew', crew: source, ...(workers && { workers }) }
  }
  const trigger = backgroundTriggerOf(ask)
  const isRemote = trigger === 'remote_machine'
  const isSearch = trigger === 'github_search'
  if (!isRemote && !isSearch && !isExplicitBackgroundDelegation(ask)) return null
  const request = parseBackgroundProjectAsk(ask)
  if (!request) return null
  const { target, provider, anyProject, goal = ask } = request
  if (backgroundGoalIsDeictic(goal)) return null
  return {
    goal,
    target,
    trigger,
    ...(provider && { provider }),
    ...(anyProject && { anyProject }),
    ...(isSearch && { title: imperativeOf(ask) }),
    ...(isRemote && { machine: request.machineNoun ? 'noun' : 'ssh' }),
  }
}

const RESEARCH_RE = phrase`
  ^(?:research|investigate|compare|analy[sz]e|find out|figure out|look (?:into|up)|read up on|collect|gather|dig into)\b`
const WORK_RE = phrase`
  ^(?:fix|debug|repair|refactor|implement|add|write|create|build|make|update|upgrade|migrate|convert|port|test|run|review|
  audit|check|document|clean up|tidy(?: up)?|rename|remove|replace|translate|improve|optimi[sz]e|speed up|generate|set up|
  finish|work on|bump|lint|format|install|draft|prepare|summari[sz]e|plan|find|search|see (?:if|why|whether))\b`
const PROJECT_PART_RE = phrase`\b(?:the (?:build|linter|types|docs|dependencies|readme|changelog)|dependencies)\b`
const BUILDS_RE = phrase`\b(?:build|implement|code|prototype|refactor|migrate)\b`
const WRITTEN_RESULT_RE = phrase`
  \b(?:report|summary|comparison|overview|analysis|article|essay|(?:blog )?post|guide|proposal|outline|briefing|list of|plan for)\b`
/** What only the user's own screen, accounts, devices or projects can tell. */
const NEEDS_CONTEXT_RE = phrase`
  \b(?:why|(?:my|our|we)|(?:the|an?) (?:\w+ )?(?:e-?mails?|inbox|calendar|reminders?|events?|meetings?|messages?|contacts?|photos?|desktop|
  downloads|trash|bin|screen(?:shots?)?|windows?|tabs?|volume|brightness|wallpaper|timers?|alarms?|songs?|playlists?)|
  (?:shopping|to-?do) list|(?:in)?to notes|(?:the|an?) (?:[\w-]+ ){0,2}note(?![ -](?:taking|\d)))\b`
const POINTS_AT_SCREEN_RE = phrase`\b(?:this|these|here)\b(?! (?:week|month|year|project|repo))`

/** Where a goal is to be worked on. */
export type StartPlace =
  | { kind: 'project'; project: NamedProject }
  /** Research, or a text that belongs to no project. */
  | { kind: 'own-folder' }
  | { kind: 'unclear'; projects: NamedProject[] }

/** A project can be listed under several names. */
function projectPlace(named: readonly NamedProject[]): StartPlace {
  const projects = [...Map.groupBy(named, ({ projectPath }) => projectPath).values()].map(([first]) => first!)
  return projects.length === 1 ? { kind: 'project', project: projects[0]! } : { kind: 'unclear', projects }
}

function projectsCalled(name: string, projects: readonly NamedProject[]): NamedProject[] {
  const exact = projects.filter((project) => projectNamedIn(name, [project]))
  return exact.length > 0 ? exact : projects.filter(({ projectName }) => nearbyName(projectName, name))
}

const NEW_WORK_RE = phrase`^(?:write|create|build|make|generate|draft|implement|prototype) (?:me )?(?:an?|some) `

/** Whether a goal makes something new without naming a project, so that it may belong to none of them. */
export function mayStandAlone(
  { goal, target, crew, anyProject }: StartAsk,
  projects: readonly NamedProject[],
): boolean {
  const work = imperativeOf(goal)
  const isPlaced = target || crew || anyProject || projects.some((each) => projectNamedIn(work, [each]))
  return !isPlaced && NEW_WORK_RE.test(work)
}

/** Returns null for a goal that a worker can't reach unseen, such as "open Spotify" or "summarise this page". */
export function startPlaceOf(
  { goal, target, crew, anyProject, provider }: StartAsk,
  projects: readonly NamedProject[],
): StartPlace | null {
  if (anyProject) return { kind: 'own-folder' }
  const work = imperativeOf(goal)
  // Workers look into the project to find out what "these two pages" are.
  if (crew && !isDeskAppGoal(work)) {
    const named = projects.filter((project) => projectNamedIn(work, [project]))
    if (named.length > 0) return projectPlace(named)
    if (projects.length > 0 && (isCodeWork(work) || PROJECT_PART_RE.test(work) || BUILDS_RE.test(work)))
      return projectPlace(projects)
  }
  // Whoever names a coding agent has work for it, however it is worded.
  const isWork = provider !== undefined || WORK_RE.test(work) || RESEARCH_RE.test(work)
  if (isDeskAppGoal(work) || POINTS_AT_SCREEN_RE.test(work)) return null
  if (/^(?:\/|[a-z]:[\\/])/i.test(target)) {
    const projectName = target.split(/[\\/]/).findLast(Boolean) ?? target
    return { kind: 'project', project: { projectName, projectPath: target } }
  }
  const named = target
    ? projectsCalled(target, projects)
    : [projectNamedIn(work, projects) ?? projects.filter((project) => projectNamedIn(work, [project]))].flat()
  if (named.length > 0) return isWork || target ? projectPlace(named) : null
  const isWritten = RESEARCH_RE.test(work) || (WORK_RE.test(work) && WRITTEN_RESULT_RE.test(work))
  const isOnProject = target || isCodeWork(work) || PROJECT_PART_RE.test(work) || (provider && !isWritten)
  if (isWork && isOnProject) return projects.length > 0 ? projectPlace(projects) : null
  return isWritten && !NEEDS_CONTEXT_RE.test(work) ? { kind: 'own-folder' } : null
}
