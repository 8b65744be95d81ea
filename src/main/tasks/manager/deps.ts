import type { MailboxMessage, MailboxPost } from '../../../shared/mailbox/messages.ts'
import type { MemoryQuery, RetrievedMemory } from '../../../shared/memory/retrieval.ts'
import type { BackgroundTask, TaskPlanStep } from '../../../shared/tasks/task.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { CommandPolicy } from '../../safety/commands/policy.ts'
import type { Research } from '../cloud/research.ts'
import type { StepRunnerDeps } from '../commands/run-step.ts'
import type { AgentTerminals } from '../contract/agent-terminals.ts'
import type { ConnectedServices, ConnectorReport } from '../contract/connected-services.ts'
import type { Crews } from '../contract/crew-hooks.ts'
import type { RemoteMachines } from '../contract/remote-machines.ts'
import type { TaskStartOptions } from '../contract/task-manager.ts'
import type { CreateWorkerTools } from '../contract/worker-setting.ts'
import type { WorkerTools } from '../contract/worker-tool.ts'
import type { Redact } from '../redact.ts'
import type { RuntimeDeps } from '../runtime/task-runtime.ts'
import type { WorkerTurn } from '../worker/options.ts'

/** Follows a task's plan during one run. */
export interface PlanTracker {
  /** The tool "plan_step", for a task with a plan. */
  tools: WorkerTools
  nudge(calls: number): string | null
  note(text: string): void
  /** The worker has given its answer. */
  finished(): void
}

/** What a task is given beside its goal. */
export interface TaskInputs {
  parsePlan(goal: string): TaskPlanStep[]
  trackPlan(task: BackgroundTask, changed: () => void): PlanTracker
  /** Copies the task's sources into the folder. Returns what the worker is told of them and of where its result goes. */
  give(task: Pick<BackgroundTask, 'sources' | 'deliver' | 'job'>, folder: string): Promise<string>
}

/** Values that a setup step has a task collect. They must never be stored. */
export interface CollectedValues {
  expect(taskId: string, wanted: NonNullable<TaskStartOptions['setupValues']>): void
  /** Hands the values on, and returns the answer without them. */
  take(taskId: string, answer: string): string
  /** Removes them from the record. Returns whether the task's folder must be deleted, because it may hold them. */
  purgeCollectedValues(task: BackgroundTask): boolean
}

/** The user's other machines, and the folders that the system guards. */
export interface TaskPlaces {
  /** Rejects with a `BackgroundWorkerPause` while the system keeps the folder from the application. */
  folderGate(projectPath: string): Promise<void>
  /** The machines that a worker may reach. `facts` is what Jarn remembers of them. */
  remoteHosts(goal: string, facts: readonly string[]): Promise<RemoteMachines>
  rememberHostGrant(host: string): void
  /** The grants of earlier tasks, which every task begins with. */
  hostGrants(): readonly string[]
}

/** A kind of task that is a fixed list of commands. */
type CommandTask = (
  task: BackgroundTask,
  run: (label: string, command: string, args: readonly string[], timeoutMs?: number) => Promise<string>,
) => Promise<string>

export interface TaskMailboxAccess {
  post(message: MailboxPost): MailboxMessage
  closeTask(taskId: string, result?: string, more?: Pick<MailboxPost, 'account' | 'data'>): MailboxMessage
}

export interface TaskManagerDeps {
  /** Holds a folder for each task. */
  folder: string
  /** Keeps the records. Without it nothing is stored. */
  historyPath?: string
  runtime: Omit<RuntimeDeps, 'keepsApproval' | 'policy'>
  policy: Pick<CommandPolicy, 'classifyCommand' | 'classifyText' | 'terminalCallDecision'>
  turn: WorkerTurn
  createTools: CreateWorkerTools
  /** The connected services that a task may use. */
  connectedServices?(task: BackgroundTask): Promise<ConnectedServices | undefined>
  /** Whether the goal names a site on which the user has an account. */
  namesAccountSite?(goal: string): boolean
  /** Searches the public web. Rejects with a sentence for the model. */
  searchWeb(input: JsonObject, signal: AbortSignal): Promise<string>
  /** Has a cloud session answer a question from the web. Only tasks that run in the cloud are offered it. */
  research?: Research
  inputs: TaskInputs
  places: TaskPlaces
  /** Throws for a path in a folder that the user blocked. */
  assertNotBlocked(path: string): void
  mailbox: TaskMailboxAccess
  /** The account that is signed in. */
  accountId(): string | undefined
  memory: {
    /** Null while memory is off. */
    scope(): Promise<string | null | undefined>
    retrieve(query: MemoryQuery, scope: string): Promise<readonly RetrievedMemory[]>
  }
  /** Describes this computer and the project to the worker. Begins with a space. */
  environmentNote(task: BackgroundTask, root: string): Promise<string>
  /** Returns a function that masks the values of the project's secrets. */
  projectSecrets(root: string): (text: string) => string
  redact: Redact
  /** The outcome in words that can be said aloud. */
  spokenOutcomeOf(summary: string): string
  /** Writes the report of a finished task that is one. Returns the record's fields about it. */
  fileReport?(task: BackgroundTask): Promise<void>
  /** For analytics: the connected services that a finished run used. */
  connectorReport?(report: ConnectorReport): void
  values?: CollectedValues
  crews?: Crews
  agentTerminals?: AgentTerminals
  stepRunner: StepRunnerDeps
  commandTasks?: Readonly<Record<string, CommandTask>>
  /** A task failed or was canceled. */
  onCancel?(id: string): void
  onDismiss?(id: string): void
  now?(): number
}
