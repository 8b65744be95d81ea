import { crewStartSpoken } from '../../../shared/crews/lines.ts'
import { projectNamedIn } from '../../../shared/projects/named-in-text.ts'
import { backgroundAckLine, backgroundJoinLine } from '../../../shared/speech/tasks/start-lines.ts'
import type { PageStartInput } from '../../../shared/tasks/start-input.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { errorText } from '../../shared/bridge/error-text.ts'
import { type NamedProject, projectChoiceLabels } from '../ask-kinds/background/project-names.ts'
import { mayStandAlone, type StartAsk, startAskOf, startPlaceOf } from './start-ask.ts'

/** The same ask can arrive twice, from the voice service and from the page. */
const REPEAT_MS = 1500
const MAX_CHOICES = 4
const START_FAILED_LINE = 'I could not start that in the background.'

export interface RouterBridge extends Pick<Window['jarn'], 'startBackgroundTask' | 'crewStart'> {
  /** The user's projects, the one used last first. */
  getProjects(): Promise<readonly NamedProject[]>
  /** Looks everywhere for the projects that a name means, the likeliest first. */
  findProjects(name: string): Promise<readonly NamedProject[]>
  hasOtherMachine(): Promise<boolean>
  /** Whether the work that an ask describes belongs in one of the user's projects. Never rejects. */
  goalNeedsProject(ask: string): Promise<boolean>
}

export type RouterAnswer =
  | {
      kind: 'started'
      line: string
      /** Said in place of the line. */
      spoken?: string
      task?: BackgroundTask
      /** What came of it, when the start takes long. */
      later?: Promise<RouterAnswer>
    }
  | { kind: 'failed'; line: string }
  | {
      kind: 'choose-project'
      question: string
      choices: string[]
      /** Returns null when the reply names none of the user's projects. */
      choose(reply: string): Promise<RouterAnswer> | null
    }

/** A model plans a crew, which can take a minute. The user need not wait for it. */
const PLAN_WAIT_MS = 5000
const PLANNING_LINE = 'I am planning how several Jarns can share this.'
const ALONE_LINE = 'Several Jarns can only share work in a project, so one does this.'
const QUESTION = 'Which project do you mean?'
const SAID_PROJECT = /\b(?:the|my|our) ([\w][\w.-]*) (?:project|repo|repository|codebase)\b/i

/** Starts the work that an ask hands to the background. */
export function createBackgroundTaskRouter(bridge: RouterBridge) {
  const { startBackgroundTask, crewStart, getProjects } = bridge
  let hinted = ''
  let last: { ask: string; at: number; answer: Promise<RouterAnswer | null> } | undefined

  /** The user's projects, with one that only the ask names. */
  async function projectsFor({ target, goal }: StartAsk): Promise<readonly NamedProject[]> {
    const projects = await getProjects().catch(() => [])
    const projectName = target || SAID_PROJECT.exec(goal)?.[1]
    if (!projectName || projectNamedIn(projectName, projects)) return projects
    const [found] = await bridge.findProjects(projectName).catch(() => [])
    return found ? [{ projectName, projectPath: found.projectPath }, ...projects] : projects
  }

  /** Returns null for what is no work for a crew. */
  async function startCrew(
    { goal: said, workers }: StartAsk,
    source: NonNullable<StartAsk['crew']>,
    { projectPath, projectName }: NamedProject,
  ): Promise<RouterAnswer | null> {
    const goal = workers ? `${said}, with ${workers}` : said
    const started = await crewStart({ projectPath, goal, source }).catch(() => null)
    if (!started || (!started.ok && started.reason === 'invalid')) return null
    if (!started.ok) return { kind: 'failed', line: started.line }
    const { ackLine, outcome } = started.crew
    if (ackLine) return { kind: 'started', line: ackLine, spoken: crewStartSpoken(started.crew) }
    return { kind: 'started', line: outcome ?? backgroundAckLine(projectName, goal) }
  }

  async function start(
    ask: StartAsk,
    project: NamedProject | undefined,
    askId: string | undefined,
  ): Promise<RouterAnswer> {
    const { crew } = ask
    if (!crew) return startTask(ask, project, askId)
    if (!project) {
      const alone = await startTask(ask, project, askId)
      return alone.kind === 'started' ? { ...alone, line: `${ALONE_LINE} ${alone.line}` } : alone
    }
    const started = startCrew(ask, crew, project).then((answer) => answer ?? startTask(ask, project, askId))
    const late: RouterAnswer = { kind: 'started', line: PLANNING_LINE, later: started }
    return settledWithin(started, PLAN_WAIT_MS, late)
  }

  async function startTask(
    { goal, title, trigger, provider }: StartAsk,
    project: NamedProject | undefined,
    askId: string | undefined,
  ): Promise<RouterAnswer> {
    const input: PageStartInput = {
      kind: 'agent-task',
      projectPath: project?.projectPath ?? '',
      goal,
      trigger,
      ...(title && { title }),
      ...(provider && { provider }),
      ...(!project && { surface: 'web' }),
      ...(askId && { askId }),
    }
    try {
      const { joinedFollowUp, ...task } = await startBackgroundTask(input)
      const name = project?.projectName ?? ''
      const line = joinedFollowUp ? backgroundJoinLine(name) : backgroundAckLine(name, title ?? goal)
      return { kind: 'started', line, task }
    } catch (error) {
      return { kind: 'failed', line: errorText(error) || START_FAILED_LINE }
    }
  }

  function askForProject(
    ask: StartAsk,
    offered: readonly NamedProject[],
    all: readonly NamedProject[],
    askId: string | undefined,
  ): RouterAnswer {
    const projects = offered.slice(0, MAX_CHOICES)
    const choices = projectChoiceLabels(projects)
    return {
      kind: 'choose-project',
      question: QUESTION,
      choices,
      choose(reply) {
        const said = reply.trim().toLowerCase()
        const picked = projects[choices.findIndex((label) => label.toLowerCase() === said)]
        const place = picked ?? projectSaid(reply, all)
        return place ? start(ask, place, askId) : null
      },
    }
  }

  async function answer(
    ask: StartAsk,
    words: string,
    askId: string | undefined,
  ): Promise<RouterAnswer | null> {
    // "The server" may also be a program on this computer.
    if (ask.machine === 'noun' && !(await bridge.hasOtherMachine())) return null
    const projects = await projectsFor(ask)
    const place = startPlaceOf(ask, projects)
    const isDoubtful = place && place.kind !== 'own-folder' && mayStandAlone(ask, projects)
    // The planner can put the result where the user finds it.
    if (isDoubtful && !(await bridge.goalNeedsProject(words))) return null
    if (place?.kind === 'unclear') return askForProject(ask, place.projects, projects, askId)
    return place && start(ask, place.kind === 'project' ? place.project : undefined, askId)
  }

  return {
    /** The ask that is about to start accepts an offer of Jarn's. */
    hintTrigger(ask: string): void {
      hinted = ask
    },

    /** Whether the ask hands work to the background in so many words. `handle` may still decline it. */
    canHandle: (ask: string): boolean => startAskOf(ask) !== null,

    /** Resolves to null when the ask must run as usual. */
    handle(ask: string, askId?: string): Promise<RouterAnswer | null> {
      const read = startAskOf(ask)
      if (!read) return Promise.resolve(null)
      const asked = ask === hinted ? { ...read, trigger: 'offer' as const } : read
      if (last?.ask !== ask || Date.now() - last.at >= REPEAT_MS)
        last = { ask, at: Date.now(), answer: answer(asked, ask, askId) }
      return last.answer
    },
  }
}

function projectSaid(reply: string, projects: readonly NamedProject[]): NamedProject | undefined {
  const named = startPlaceOf({ goal: 'work on it', target: reply, trigger: 'explicit' }, projects)
  return named?.kind === 'project' ? named.project : undefined
}
