import { mkdirSync, readFileSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import type { SignInPrompt } from '../../../shared/speech/tasks/sign-in.ts'
import type { BackgroundTask, ConflictFile, TaskResource } from '../../../shared/tasks/task.ts'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'
import type { PolicyContext } from '../../safety/commands/context.ts'
import type { CommandPolicy } from '../../safety/commands/policy.ts'
import type { ReadOrders } from '../../safety/orders/reading.ts'
import { moveAside } from '../../storage/atomic-files.ts'
import { OrderedCheckpointWriter } from '../../storage/checkpoint-writer.ts'
import type { TaskPipSource } from '../../surfaces/task-view/deps.ts'
import type { BrowserWishes } from '../browser/browser-place.ts'
import { type Approvals, createApprovals } from '../contract/approvals.ts'
import type { WorkerCheckpoint } from '../contract/checkpoint.ts'
import type { CrewHooks } from '../contract/crew-hooks.ts'
import type { ProjectCopies, SettledChange, TaskWorkspace } from '../contract/project-copies.ts'
import type { CreateRuntimeResources, RuntimeResource } from '../contract/runtime-resource.ts'
import type { CreateTaskProcesses, TaskProcesses } from '../contract/task-processes.ts'
import type { WorkerTool, WorkerTools } from '../contract/worker-tool.ts'
import type { OutlivingCalls } from '../worker/calls/turn-calls.ts'
import type { FailureNotes } from '../worker/tools/failure-notes.ts'
import { resumedConversation, toolTextsOf } from '../worker/turns/messages.ts'
import { createTaskCommands } from './commands.ts'
import { conflictNote } from './conflict-note.ts'
import type { IdleWatch } from './idle-watch.ts'
import { createPrivateTexts, type PrivateTexts } from './private-texts.ts'
import { isRestoreNote, restoreNote } from './restore-note.ts'
import { interruptedCalls, readTaskState, stateFileOf, type TaskRuntimeState } from './state-file.ts'

const REVIEW_CHARS = 100_000
const ONE_TIME = /^once:/
const EARLIER_READS = 'an earlier step'

/** For a finished task, a state that can't be read is kept aside. */
function stateIn(folder: string, result: TaskWorkspace | undefined): TaskRuntimeState | null {
  try {
    return readTaskState(folder)
  } catch (error) {
    if (!result) throw error
    moveAside(stateFileOf(folder))
    return null
  }
}

/** The model is not offered this tool, but may know of it. */
const DESK: WorkerTool = {
  isReadOnly: () => true,
  run: async () => JSON.stringify({ ok: false, refusal: 'disabled', message: 'Jarn Desk is not available.' }),
}

export interface RuntimeDeps {
  copies: ProjectCopies
  createProcesses: CreateTaskProcesses
  createResources: CreateRuntimeResources
  policy: Pick<CommandPolicy, 'classifyCommand' | 'terminalCallDecision'>
  /** Returns the function that explains the failed commands of a folder. */
  createFailureNotes(root: string): FailureNotes
  /** Whether a stored approval still counts: the user may have taken it back. */
  keepsApproval(key: string): boolean
  idle: IdleWatch
  /** Reads what the user's own words order. Without it, they order nothing. */
  readOrders?: ReadOrders
}

interface RuntimeSetting {
  taskId: string
  goal: string
  /** The task's own folder. */
  folder: string
  projectPath: string
  crew: CrewHooks | null
  /** The copy that the task's record names. With it, a damaged state doesn't keep the result from the user. */
  result?: TaskWorkspace
  browser: BrowserWishes
  window?: BackgroundTask['window']
  /** Whether a run of the task uses the runtime now. */
  isRunning(): boolean
  onChange(): void
  resumeAfterSignIn(note: string): Promise<boolean>
}

/** The live side of one worker's task: its copy of the project, its checkpoint, its processes and other resources. */
export class TaskRuntime {
  readonly #deps: RuntimeDeps
  readonly #setting: RuntimeSetting
  readonly #writer: OrderedCheckpointWriter
  readonly approvals: Approvals
  readonly privateTexts: PrivateTexts
  readonly outlivingCalls: OutlivingCalls = new Map()
  readonly #processes: TaskProcesses
  readonly #resources: RuntimeResource[]
  readonly #commands: ReturnType<typeof createTaskCommands>
  readonly policyContext: PolicyContext
  #workspace: TaskWorkspace
  #checkpoint: WorkerCheckpoint | undefined
  #inbox: string[]
  /** Texts that the worker took, and that no checkpoint holds yet. */
  #taken: string[] = []
  #durablePending = new Set<string>()
  #stopped = false
  #closing: Promise<void> = Promise.resolve()

  /** Restores the task, or makes its private copy at its first start. */
  static async open(deps: RuntimeDeps, setting: RuntimeSetting): Promise<TaskRuntime> {
    const { folder, projectPath, crew, result } = setting
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const state = stateIn(folder, result)
    const workspace =
      crew?.workspace ??
      state?.workspace ??
      result ??
      (await deps.copies.createBackgroundWorkspace(projectPath, folder))
    const runtime = new TaskRuntime(deps, setting, workspace, state)
    await runtime.save()
    return runtime
  }

  private constructor(
    deps: RuntimeDeps,
    setting: RuntimeSetting,
    workspace: TaskWorkspace,
    state: TaskRuntimeState | null,
  ) {
    const { taskId, goal, folder, crew, onChange } = setting
    this.#deps = deps
    this.#setting = setting
    this.#workspace = workspace
    this.privateTexts = createPrivateTexts(deps.readOrders)
    this.#checkpoint = state?.checkpoint
    this.#inbox = state
      ? [...state.inbox.filter((text) => !isRestoreNote(text)), restoreNote(state.checkpoint, workspace.path)]
      : []
    // A command that was cut off may have used its one-time approval.
    const isCutOff = state?.checkpoint && interruptedCalls(state.checkpoint).length > 0
    this.approvals = createApprovals(
      state?.approvals?.filter((key) => !(isCutOff && ONE_TIME.test(key)) && deps.keepsApproval(key)),
    )
    for (const text of toolTextsOf(this.#checkpoint?.messages ?? []))
      this.privateTexts.read({ text, from: EARLIER_READS })
    this.#writer = new OrderedCheckpointWriter(stateFileOf(folder))
    this.policyContext = {
      workspace: workspace.path,
      sourcePath: workspace.sourcePath,
      allowSafeInlineCode: true,
      ...(crew && {
        crew: true,
        scratch: [join(crew.artifactsRoot, crew.link.workerId)],
        readable: [crew.artifactsRoot],
        crewSimulator: () => this.list().find(({ kind }) => kind === 'simulator')?.id,
      }),
    }
    this.#processes = deps.createProcesses({
      folder: workspace.path,
      logsFolder: join(folder, 'logs'),
      policy: this.policyContext,
      owner: { taskId, ...(crew && { crewId: crew.link.crewId }) },
      onChange,
    })
    this.#resources = deps.createResources({
      taskId,
      goal,
      root: workspace.path,
      folder,
      sourcePath: workspace.sourcePath,
      crew,
      privateTexts: this.privateTexts,
      browser: setting.browser,
      window: setting.window,
      tell: (note) => this.message(note),
      onChange,
      resumeAfterSignIn: setting.resumeAfterSignIn,
    })
    this.#commands = createTaskCommands({
      processes: this.#processes,
      ownDependencies: () => deps.copies.ownDependencies(this.#workspace),
      approvals: this.approvals,
      policy: deps.policy,
      context: this.policyContext,
      failureNotes: deps.createFailureNotes(workspace.path),
      privateTexts: this.privateTexts,
    })
    this.#deps.idle.renew(this.#onIdle)
  }

  get stopped(): boolean {
    return this.#stopped
  }

  get workspace(): TaskWorkspace {
    return this.#workspace
  }

  get checkpoint(): WorkerCheckpoint | undefined {
    return this.#checkpoint
  }

  get run() {
    return this.#commands.run
  }

  /** The terminal, and the tools of the task's browser and simulator. */
  get tools(): WorkerTools {
    const tools: WorkerTools = Object.assign(
      { terminal: this.#commands.terminal, desk: DESK },
      ...this.#resources.map((resource) => resource.tools),
    )
    const surfaces = { list: () => this.list(), outputOf: (id: string) => this.#processes.bounded(id) }
    return this.#setting.crew?.ownTools(tools, surfaces) ?? tools
  }

  list(): TaskResource[] {
    return [...this.#processes.list(), ...this.#resources.flatMap((resource) => resource.list())]
  }

  /** Closes an unused runtime after a while, but never one that works or that keeps a program running for the user. */
  readonly #onIdle = (): void => {
    const { isRunning, crew } = this.#setting
    const keepsProgram = crew ? this.#isProcessRunning() : this.#processes.hasKeptRunning()
    if (isRunning() || keepsProgram) this.#deps.idle.renew(this.#onIdle)
    else void this.close()
  }

  #isProcessRunning(): boolean {
    return this.#processes.list().some(({ status }) => status === 'running')
  }

  /**
   * Stores the task's state. A call that is about to run must be on the disk first, so that it is never repeated
   * unnoticed after a crash; with a full disk that rejects, and anything else is kept in memory and tried again.
   */
  async save(checkpoint?: WorkerCheckpoint): Promise<void> {
    if (checkpoint) {
      this.#checkpoint = checkpoint
      this.#taken = []
    }
    const approvals = this.approvals.list()
    const state: TaskRuntimeState = {
      workspace: this.#workspace,
      ...(this.#checkpoint && { checkpoint: this.#checkpoint }),
      inbox: [...this.#taken, ...this.#inbox],
      ...(approvals.length > 0 && { approvals }),
    }
    const pending = new Set(this.#checkpoint?.pending.map(({ id }) => id))
    const requireDurable = [...pending].some((id) => !this.#durablePending.has(id))
    await this.#writer.write(JSON.stringify(state), { requireDurable })
    if (!this.#writer.inMemoryOnly) this.#durablePending = pending
  }

  /** Keeps a text for the worker's next turn. */
  async message(text: string): Promise<void> {
    this.#inbox.push(text)
    this.#deps.idle.renew(this.#onIdle)
    await this.save()
  }

  takeMessages(): string[] {
    const texts = this.#inbox
    this.#inbox = []
    this.#taken.push(...texts)
    return texts
  }

  /** Whether the user wrote something that no run has taken yet. */
  hasMessages(): boolean {
    return this.#inbox.some((text) => !isRestoreNote(text))
  }

  signInFor(question: string, isSignIn?: boolean): SignInPrompt | null {
    return this.#resources.map((resource) => resource.signInFor?.(question, isSignIn)).find(Boolean) ?? null
  }

  /** Lets the browser act on the user's reply about a sign-in. Returns what the worker is told, or the next prompt. */
  async signInReply(reply: string): Promise<string | SignInPrompt> {
    const resource = this.#resources.find(({ signInReply }) => signInReply)
    return (await resource?.signInReply?.(reply)) ?? reply
  }

  /** What the worker should know of its browser from the start. */
  async openingNote(): Promise<string> {
    const notes = await Promise.all(this.#resources.map((resource) => resource.openingNote?.()))
    return notes.join('')
  }

  /** Resolves to the web address that the task was on when it finished, once its windows have closed. */
  async lastHandoffPage(): Promise<string> {
    const pages = await Promise.all(this.#resources.map((resource) => resource.lastHandoffPage?.()))
    return pages.find(Boolean) ?? ''
  }

  async #relocated(): Promise<string | undefined> {
    const moved = await this.#deps.copies.relocateSourceRoot(this.#workspace)
    if (!moved) return undefined
    this.#workspace = moved
    await this.save()
    return moved.sourcePath
  }

  baseNote(): Promise<string> {
    return this.#deps.copies.baseFreshness(this.#workspace, this.#setting.folder)
  }

  /** After a crash during an apply or undo. */
  async settleChange(action: 'apply' | 'undo'): Promise<SettledChange> {
    await this.#relocated()
    return this.#deps.copies.settle(this.#workspace, this.#setting.folder, action)
  }

  /** The worker goes on from the user's version of the files that clash, and is told both. */
  async takeUserVersions(clashing: readonly ConflictFile[]): Promise<void> {
    await this.#relocated()
    const paths = clashing.map(({ path }) => path)
    const { base, taken } = await this.#deps.copies.takeUserVersions(
      this.#workspace,
      this.#setting.folder,
      paths,
    )
    this.#workspace = { ...this.#workspace, base }
    const { sourceRoot, sourcePath } = this.#workspace
    // The project may be a folder of a repository, from whose top these paths are.
    const inProject = (path: string) => relative(sourcePath, join(sourceRoot, path)).split(sep).join('/')
    const files = clashing.map((file) => ({ ...file, path: inProject(file.path) }))
    await this.message(conflictNote(files, taken.map(inProject)))
  }

  hasChanges(): Promise<boolean> {
    return this.#deps.copies.workspaceHasChanges(this.#workspace)
  }

  async control(action: string, given: unknown): Promise<JsonObject> {
    this.#deps.idle.renew(this.#onIdle)
    const { copies } = this.#deps
    const { folder } = this.#setting
    const input = asObject(given) ?? {}
    const id = textOr(input.resourceId, '')
    switch (action) {
      case 'review': {
        await this.#relocated()
        const path = await copies.workspaceDiff(this.#workspace, folder)
        return { path, text: readFileSync(path, 'utf8').slice(0, REVIEW_CHARS) }
      }
      case 'apply': {
        const relocated = await this.#relocated()
        const { openIn = [], note } = await copies.applyBackgroundWorkspace(this.#workspace, folder)
        return {
          applied: true,
          ...(openIn.length > 0 && { openIn }),
          ...(note && { note }),
          ...(relocated && { relocated }),
        }
      }
      case 'undo': {
        const relocated = await this.#relocated()
        const { merged = [], note } = await copies.undoBackgroundWorkspace(this.#workspace, folder)
        return {
          applied: false,
          ...(merged.length > 0 && { merged }),
          ...(note && { note }),
          ...(relocated && { relocated }),
        }
      }
      case 'process-input':
        await this.#processes.input(id, textOr(input.text, ''))
        return {}
      case 'stop-resource':
      case 'preview':
      case 'browser-input':
      case 'simulator-input': {
        const isProcess = this.#processes.list().some((row) => row.id === id)
        const owner = this.#resources.find((resource) => resource.list().some((row) => row.id === id))
        if (action === 'stop-resource' && isProcess) await this.#processes.stop(id)
        else if (owner) return { ...(await owner.control(action, id, input)) }
        else throw new Error('Resource does not belong to this task.')
        return {}
      }
      default:
        throw new Error('Unsupported control.')
    }
  }

  /** The live pictures of the page that the task works in. */
  pipSource(): TaskPipSource | undefined {
    return this.#resources.map((resource) => resource.pipSource?.()).find(Boolean)
  }

  /**
   * The task is done, and may go on later: ends its browser, and its processes but those that the user wants to keep. The
   * next worker of a crew may need a server of this one, which ends with the crew.
   */
  async finish(): Promise<void> {
    await Promise.allSettled([
      this.#setting.crew ? undefined : this.#processes.finish(),
      ...this.#resources.map((resource) => resource.suspend?.()),
    ])
  }

  /** Whether something that the task started still runs. */
  isBusy(): boolean {
    return this.list().some(({ status }) => status === 'running')
  }

  /** After a pause the worker is told which calls were cut off, so the user need not check them. */
  async settleInterrupted(): Promise<void> {
    // The next run begins at the checkpoint, which lacks these texts.
    this.#inbox = [...this.#taken, ...this.#inbox]
    this.#taken = []
    if (!this.#checkpoint?.pending.length && !this.#checkpoint?.running?.length) return
    const { running, messages, ...rest } = this.#checkpoint
    await this.save({ ...rest, messages: resumedConversation({ messages, running }), pending: [] })
  }

  stopProcesses(): Promise<number> {
    return this.#processes.stopAll()
  }

  #end(): void {
    this.#stopped = true
    this.#deps.idle.forget(this.#onIdle)
    this.#setting.crew?.end()
  }

  /** Resolves when everything has ended and the last checkpoint is written. Never rejects. */
  async close(): Promise<void> {
    if (this.#stopped) return this.#closing
    this.#end()
    this.#closing = Promise.allSettled([
      this.#processes.close(),
      ...this.#resources.map((resource) => resource.close()),
      this.#writer.settled(),
    ]).then(() => {
      this.#writer.dispose()
      this.#setting.onChange()
    })
    return this.#closing
  }

  /** For the end of the application: stops everything within this call. */
  shutdownNow(): void {
    if (this.#stopped) return
    this.#end()
    this.#processes.closeNow()
    for (const resource of this.#resources) resource.closeNow()
    this.#writer.endNow()
  }
}
