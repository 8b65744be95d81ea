import type { SignInPrompt } from '../../../shared/speech/tasks/sign-in.ts'
import type { BackgroundTask, TaskResource } from '../../../shared/tasks/task.ts'
import type { TaskPipSource } from '../../surfaces/task-view/deps.ts'
import type { BrowserWishes } from '../browser/browser-place.ts'
import type { PrivateTexts } from '../runtime/private-texts.ts'
import type { CrewHooks } from './crew-hooks.ts'
import type { WorkerTools } from './worker-tool.ts'

/** What a task's runtime holds for it beside its processes: a browser, a simulator or a window of the user's. */
export interface RuntimeResource {
  /** The tools through which the worker uses it. */
  tools: WorkerTools
  /** Its pages or devices on the task's card. */
  list(): TaskResource[]
  /** A control of the card for one of the listed ids: "preview", "browser-input", "simulator-input", "stop-resource". */
  control(action: string, id: string, input: object): Promise<object>
  /** Whether the worker's question is about a sign-in that the user can do here. The worker may have said that it is. */
  signInFor?(question: string, isSignIn?: boolean): SignInPrompt | null
  /**
   * Takes the user's reply to that question. Returns what the worker is told, or the prompt with which the task goes on
   * waiting while the user signs in.
   */
  signInReply?(reply: string): Promise<string | SignInPrompt>
  /** Added to the worker's first message. */
  openingNote?(): Promise<string>
  /** The live pictures of what the task works in. */
  pipSource?(): TaskPipSource | undefined
  /** The task has finished, and may go on later: what costs memory ends. */
  suspend?(): Promise<void>
  /** Resolves to the web address that the task was on when it finished, once its windows have closed. */
  lastHandoffPage?(): Promise<string>
  close(): Promise<void>
  /** The same within this call, for the end of the application. */
  closeNow(): void
}

/** Makes the resources of one task. They start nothing before their first use. */
export type CreateRuntimeResources = (setting: {
  taskId: string
  goal: string
  /** The folder in which the task works, and the task's own folder. */
  root: string
  folder: string
  /** The user's folder that `root` mirrors. */
  sourcePath: string
  crew: CrewHooks | null
  privateTexts: PrivateTexts
  browser: BrowserWishes
  window?: BackgroundTask['window']
  onChange(): void
  /** Resumes the waiting task as if the user had replied. */
  resumeAfterSignIn(note: string): Promise<boolean>
  /** Keeps a text for the worker's next turn. */
  tell(note: string): Promise<void>
}) => RuntimeResource[]
