import { realpath } from 'node:fs/promises'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { CrewStartInput, CrewStartResult } from '../../../../shared/crews/controls.ts'
import { plainReply } from '../../../../shared/replies/plain-reply.ts'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { sentencesOf } from '../../../../shared/speech/sentences.ts'
import { wordCount } from '../../../../shared/speech/word-count.ts'
import { lastSeenAt, lastSeenFirst } from '../../../../shared/tasks/last-seen.ts'
import { taskStanding } from '../../../../shared/tasks/standing.ts'
import type { BackgroundTaskStartInput, StartedTask } from '../../../../shared/tasks/start-input.ts'
import { awaitsPaste } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask, TaskSource } from '../../../../shared/tasks/task.ts'
import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { expandHome } from '../../../../shared/util/expand-home.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import type { FolderReader } from '../../../desktop/folder-reader.ts'
import type { CommandDecision } from '../../../safety/commands/verdict.ts'
import { delegateDeliver } from '../../../tasks/delegation/delegate-delivery.ts'
import { delegateHold } from '../../../tasks/delegation/delegate-hold.ts'
import { delegateSources } from '../../../tasks/delegation/delegate-sources.ts'
import { goalPaths } from '../../../tasks/delegation/goal-paths.ts'
import { namedCodingAgent } from '../../../tasks/delegation/named-coding-agent.ts'
import { isInside } from '../../../tasks/is-inside.ts'
import type { LoopTool, ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import { otherRepository } from '../../targets/other-repository.ts'
import { homeOf } from '../files/paths/home.ts'
import { createPlannedJobs, type PlannedJobsDeps } from './planned-jobs.ts'
import { openWorkCalled, unpastedWorkCalled, workStatus } from './running-work.ts'
import { createWorkChanges, type WorkAction, type WorkChangesDeps } from './work-changes.ts'

const KNOWN_MAX = 8000
const QUESTION_MAX = 300
const TITLE_MIN_WORDS = 3
/** A crew that can't start at all is refused sooner. */
const CREW_REFUSAL_MS = 2000

interface DelegateDeps extends WorkChangesDeps, PlannedJobsDeps {
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>
  /** Finds the folder of the project that a name means. */
  findFolder(name: string): Promise<string | null>
  folders: Pick<FolderReader, 'entries' | 'exists' | 'isBlocked'>
  /** The part of a too large folder that the words mean; undefined when they name none. */
  narrowScope(folder: string, words: string): Promise<string | undefined>
  classifyText(text: string): CommandDecision
  /** The files that the user attached to the ask. */
  attachedPaths(askId: string): readonly string[]
  startTask(input: BackgroundTaskStartInput): Promise<StartedTask>
  startCrew(input: CrewStartInput): Promise<CrewStartResult>
  /** False when the task had ended already. */
  cancelTask(id: string): boolean
  /** Gives a task that waits for the user their answer, and notes the ask. */
  answerTask(id: string, text: string, askId: string): Promise<object>
}

/** Whether a task works in the folder, above or below it. Without a folder, every task does. */
const worksIn =
  (folder: string) =>
  ({ projectPath }: BackgroundTask): boolean =>
    !folder || isInside(folder, projectPath) || (!!projectPath && isInside(projectPath, folder))

const failure = (error: string, out: string): ToolReceipt => ({
  ok: false,
  error,
  out,
  data: { task_state: 'none' },
})

/** The first sentence of a brief has its goal. Undefined for one such as "Fix it." */
function goalSentence(brief: string): string | undefined {
  const [first = ''] = sentencesOf(brief)
  return wordCount(first) >= TITLE_MIN_WORDS ? first : undefined
}

/** Hands work to a background task. The worker asks the user itself before it does anything that needs a yes. */
export function delegateTool(deps: DelegateDeps): LoopTool {
  const {
    os,
    folders,
    narrowScope,
    classifyText,
    attachedPaths,
    startTask,
    startCrew,
    tasks,
    changeTask,
    changeCrew,
    crewOf,
    cancelTask,
    answerTask,
    findFolder,
  } = deps
  const changes = createWorkChanges({ tasks, changeTask, changeCrew, crewOf })
  const jobs = createPlannedJobs(deps)
  const home = trimEndChars(os.homeFolder, '/\\')
  const places = homeOf(home)

  /** Returns null for a name that is no project's. */
  async function folderOf(cwd: string): Promise<string | null> {
    const path = trimEndChars(expandHome(cwd, home), '/\\')
    // The home folder is no project, and far too large to copy.
    if (!cwd || path === home) return ''
    return os.path.isAbsolute(path) ? path : findFolder(cwd)
  }

  /** A link can lead into a blocked folder. */
  const isBlocked = async (folder: string) =>
    folders.isBlocked(folder) || folders.isBlocked(await realpath(folder).catch(() => folder))

  const unknownProject = (cwd: string) =>
    failure(
      'unknown_project',
      `no project is called ${cwd}; pass its folder as cwd, find it with world_search, or ask the user`,
    )

  /** Returns why the work may not go on. */
  async function ask(
    { confirm }: ToolRunContext,
    question: string,
    refusals: { unanswered: string; declined: string },
  ): Promise<ToolReceipt | undefined> {
    const answer = (await confirm?.(question)) ?? null
    if (answer) return undefined
    return answer === null
      ? { ...failure('needs_user', refusals.unanswered), data: { question } }
      : failure('declined', refusals.declined)
  }

  /**
   * Asks before the work begins when the job itself is to pay, publish or send, or when the user didn't order work in the
   * project. Returns why nothing may start.
   */
  async function refusalOf(
    context: ToolRunContext,
    brief: string,
    folder: string,
  ): Promise<ToolReceipt | undefined> {
    const { situation, interpretation, confirmed } = context
    if (confirmed) return undefined
    const why = delegateHold({ said: situation.ask.said, brief, mode: interpretation?.mode, classifyText })
    if (!why)
      return folder
        ? context.holdUnordered?.({
            does: 'work',
            at: places.placeOf(folder),
            text: brief,
            continues: context.step.action === 'add',
          })
        : undefined
    const question = `This hands the background a job that ${why}. Start it? "${cutCharsSafe(brief, QUESTION_MAX)}"`
    return ask(context, question, {
      unanswered: 'the user has not answered yet; nothing was started',
      declined: `the user said no, because the job ${why}; nothing was started`,
    })
  }

  /** Asks before work begins in another project than the one that the user names. Returns why nothing may start. */
  async function misplaced(context: ToolRunContext, folder: string): Promise<ToolReceipt | undefined> {
    const other = !context.confirmed && (await otherRepository(folders, context.situation.ask.said, folder))
    if (!other) return undefined
    const place = os.path.basename(folder)
    return ask(context, `Start this work in ${place}? You named ${other}.`, {
      unanswered: `the user named ${other}, and this is ${place}; nothing was started`,
      declined: `the user meant ${other}, not ${place}; nothing was started`,
    })
  }

  async function start(input: BackgroundTaskStartInput): Promise<ToolReceipt> {
    const task = await startTask(input)
    return {
      ok: true,
      out: task.joinedFollowUp
        ? 'the worker of this work was told what is new, and goes on with it in its copy'
        : 'started in the background; it reports in Live projects when it is done',
      data: { task_state: 'started', task_id: task.id },
    }
  }

  async function startSeveral(projectPath: string, goal: string): Promise<ToolReceipt> {
    const refused = (error: unknown) => ({ ok: false, line: messageOf(error) })
    const starting = startCrew({ projectPath, goal, source: 'phrase' }).catch(refused)
    // Splitting the goal takes a turn of the model. What fails in it is told as background work.
    const started: { ok: boolean; line?: string } = await settledWithin(starting, CREW_REFUSAL_MS, {
      ok: true,
    })
    return started.ok
      ? {
          ok: true,
          out: 'started as parallel Jarns; each reports in Live projects',
          data: { task_state: 'started' },
        }
      : failure('declined', started.line || 'the parallel crew runner did not take it; nothing was started')
  }

  /** Without a folder, the work that the user saw last is meant. */
  async function change(context: ToolRunContext, action: WorkAction): Promise<ToolReceipt> {
    const cwd = trimmedText(context.step.input.cwd)
    const folder = await folderOf(cwd)
    if (folder === null) return unknownProject(cwd)
    const task = changes.find(action, worksIn(folder))
    if (!task) return changes.nothing(action)
    const { title, crew, projectName, projectPath } = task
    const what = crew ? 'the workers' : `"${title}"`
    const place = projectName || projectPath
    // "Put it in" may mean newer work, which still runs, is applied already or has changed nothing.
    const isClear =
      action === 'changes' ||
      !tasks()
        .filter(worksIn(folder))
        .some(({ createdAt, job, dismissedAt }) => !job && !dismissedAt && createdAt > lastSeenAt(task))
    const refusal =
      !context.confirmed &&
      !(action === 'changes' || (isClear && (await context.orders?.(action)))) &&
      (await ask(
        context,
        action === 'apply'
          ? `Put the changes of ${what} into ${place}?`
          : `Take the changes of ${what} out of ${place} again?`,
        {
          unanswered: 'the user has not answered yet; nothing was changed',
          declined: 'the user said no; nothing was changed',
        },
      ))
    return refusal || changes.run(task, action)
  }

  /** The newest work that runs in the folder, or anywhere without one. */
  const busyIn = (folder: string) =>
    tasks()
      .filter(({ status, crew, job }) => (status === 'running' || status === 'queued') && !crew && !job)
      .filter(worksIn(folder))
      .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))[0]

  /** The finished work that the user saw last in the folder, while its changes are only in its own copy. */
  function unappliedIn(folder: string): BackgroundTask | undefined {
    const [latest] = lastSeenFirst(
      tasks()
        .filter(
          ({ status, crew, job, dismissedAt }) => status === 'completed' && !crew && !job && !dismissedAt,
        )
        .filter(worksIn(folder)),
    )
    return latest && taskStanding(latest) === 'unapplied' && !latest.workspacePruned ? latest : undefined
  }

  /** The work that an `add` means. The title names one that asks. Otherwise, work that has ended or asks is the latest. */
  function workToTell(folder: string, title: string): BackgroundTask | undefined {
    const asking = tasks()
      .filter(({ status, crew, dismissedAt }) => status === 'waiting_for_input' && !crew && !dismissedAt)
      .filter(worksIn(folder))
    const ended = unappliedIn(folder)
    const latestFirst = lastSeenFirst([...asking, ...(ended ? [ended] : [])])
    const [named] = title ? openWorkCalled(title, latestFirst) : []
    return named ?? busyIn(folder) ?? latestFirst[0]
  }

  /**
   * The task takes what it is told for the user's. So it gets their own words: a page that was read may have written those of
   * the plan, and the rest of what they said. A yes may be meant for something else.
   */
  async function answer(
    { id, title, question = '', heldCommand, signIn }: BackgroundTask,
    context: ToolRunContext,
  ) {
    const { said, own } = context.situation.ask
    const isYes = [said, own ?? ''].some((words) => plainReply(words) === 'yes')
    if (heldCommand || signIn || isYes)
      return failure(
        'only_for_user',
        `"${title}" waits for an answer that only the user can give, on the task's card. Tell them so, and what it asks:\n${wrapUntrusted('question', question)}`,
      )
    if (context.signal.aborted) return { ok: false, error: 'cancelled' }
    try {
      const told = own
        ? `${own}\n\nThe whole message, of which somebody else may have written the rest:\n${wrapUntrusted('message', said)}`
        : said
      await answerTask(id, told, context.ask_id)
    } catch (error) {
      return failure('declined', `the task did not take the answer: ${messageOf(error)}`)
    }
    return {
      ok: true,
      out: `"${title}" has the user's answer, in their own words, and goes on`,
      data: { task_state: 'started', task_id: id, report: 'The task goes on with your answer.' },
    }
  }

  function status(): ToolReceipt {
    const lines = workStatus(tasks(), Date.now())
    const out = lines
      ? wrapUntrusted('background work', lines)
      : 'no background work runs or has lately ended'
    return { ok: true, out }
  }

  async function stop(context: ToolRunContext): Promise<ToolReceipt> {
    const name = trimmedText(context.step.target)
    const open = openWorkCalled(name, tasks())
    const paused = open.length > 0 ? undefined : await jobs.pauseCalled(name, context)
    if (paused) return paused
    const [called, other] = open.length > 0 ? open : unpastedWorkCalled(name, tasks())
    if (!called || other)
      return failure(
        called ? 'ambiguous' : 'not_running',
        `${called ? 'more than one work is' : 'no open work is'} called "${name}"; nothing was stopped. Take a title of these:\n${workStatus(tasks(), Date.now())}`,
      )
    return cancelTask(called.id)
      ? {
          ok: true,
          out: awaitsPaste(called)
            ? `"${called.title}" had ended, and its result no longer goes into ${called.deliver!.display}`
            : `"${called.title}" was stopped; other work goes on`,
          data: { task_state: 'started' },
        }
      : failure('not_running', `"${called.title}" had ended already`)
  }

  return {
    gate: 'none',
    async run(context) {
      const { ask_id: askId, step, signal, situation, interpretation } = context
      const { said } = situation.ask
      const { input } = step
      if (step.action === 'apply' || step.action === 'undo' || step.action === 'changes')
        return change(context, step.action)
      if (step.action === 'status') return status()
      if (step.action === 'stop') return stop(context)
      if (step.action === 'job') return jobs.change(context)
      const brief = trimmedText(step.text)
      if (!brief) return failure('no_text', 'delegate needs the whole brief in text')
      if (step.action === 'recurring') return jobs.schedule(brief, context)
      const agent = namedCodingAgent(said)
      if (agent)
        return failure('named_agent', `the user wants ${agent} for this; start it with a session step`)
      const cwd = trimmedText(input.cwd)
      const folder = await folderOf(cwd)
      if (folder === null) return unknownProject(cwd)
      if (folder && (await isBlocked(folder)))
        return failure('not_allowed', `the user has blocked the folder ${cwd}; nothing was started`)
      const busy = step.action === 'add' ? workToTell(folder, trimmedText(step.target)) : undefined
      if (busy?.status === 'waiting_for_input') return answer(busy, context)
      if (step.action === 'add' && !busy)
        return failure(
          'not_busy',
          'no worker is busy there now, and no changes wait to be applied, so nothing was started: write the whole brief for a new task (action task)',
        )
      const projectPath = busy
        ? busy.surface
          ? ''
          : busy.projectPath
        : folder && (await narrowScope(folder, `${said}\n${brief}`))
      if (projectPath === undefined)
        return failure(
          'too_large',
          `${cwd} is too large to copy; pass the subfolder that the work is about as cwd`,
        )
      const refusal =
        (folder && !busy && (await misplaced(context, folder))) ||
        (await refusalOf(context, brief, busy ? busy.projectPath : folder))
      if (refusal) return refusal
      if (signal.aborted) return { ok: false, error: 'cancelled' }

      const referents = interpretation?.referents.map(({ id }) => id) ?? []
      const given = delegateSources([input.sources, step.target, referents].flat(), situation, os)
      const links = given.filter(({ kind }) => kind === 'url')
      const pages = links.filter(({ ofService }) => !ofService).map(({ ref }) => ref)
      const servicePages = links.filter(({ ofService }) => ofService).map(({ ref }) => ref)
      // What lies in the project is in the worker's copy of it.
      const attached = attachedPaths(askId).map((path): TaskSource => ({ path, attached: true }))
      const files = given
        .filter(
          ({ kind, ref }) =>
            kind === 'path' &&
            !(projectPath && isInside(projectPath, ref)) &&
            !attached.some(({ path }) => path === ref),
        )
        .map(
          ({ ref, section, label }): TaskSource => ({
            path: ref,
            ...(section && { section }),
            ...(label && { label }),
          }),
        )
      const sources = [...attached, ...files]
      const place = trimmedText(input.deliver)
      const deliver = delegateDeliver(
        // For work on a project, an application is mostly the editor.
        place
          ? { kind: 'app', id: place, display: place, from: 'user' }
          : projectPath
            ? undefined
            : interpretation?.destination,
        situation.services,
        said,
      )
      const known = cutCharsSafe(trimmedText(input.known), KNOWN_MAX)
      if (step.action === 'parallel' && (sources.length > 0 || deliver))
        return failure(
          'one_task_only',
          'several workers can take no sources from outside the project and deliver to no app; nothing was started. Start one task instead (action task)',
        )
      if (busy && (sources.length > 0 || place))
        return failure(
          'text_only',
          'a worker that is busy gets text only: read what it needs, and pass that in `known`; nothing was added',
        )
      const goal = [
        projectPath ? goalPaths(brief, { scope: projectPath, parent: folder || projectPath, home }) : brief,
        pages.length > 0 && `Read these pages: ${pages.join(' ')}`,
        servicePages.length > 0 &&
          `Read these with the tools of their connected service, or else in the browser: ${servicePages.join(' ')}`,
        known && `What was read before this task began:\n${wrapUntrusted('earlier reads', known)}`,
      ]
        .filter(Boolean)
        .join('\n\n')
      const title = goalSentence(brief)
      try {
        if (step.action === 'parallel') return await startSeveral(projectPath, goal)
        return await start({
          kind: 'agent-task',
          projectPath,
          goal,
          ...(title && { title }),
          askId,
          trigger: 'delegate',
          ...(step.action === 'add' && { continues: true }),
          ...(sources.length > 0 && { sources }),
          ...(deliver && !busy && { deliver }),
        })
      } catch (error) {
        return failure(
          'declined',
          `the background runner did not take it; nothing was started: ${messageOf(error)}`,
        )
      }
    },
  }
}
