import type { workspacesMembers } from '../../../preload/workspaces.ts'
import type { DesktopInventory, OpenBrowserTab } from '../../../shared/ipc/desktop.ts'

/** A question that waits on the island for its answer. */
export interface HeldQuestion {
  question: string
  /** Empty for a question that isn't spoken. */
  spoken: string
  holdMs: number
  /** The answers offered as buttons. */
  choices?: string[]
  /** Those of the choices that a plain yes and no pick, and the verbs that a yes may repeat. */
  asked?: { choices: string[]; verbs: string[] }
  /** The applications that it is about. */
  members?: string[]
}

interface StepReply {
  ok: boolean
}

/** The operations that a workspace command uses while it runs. */
export interface CommandHost {
  platform: 'darwin' | 'win32'
  /** True once the user has asked for something else. */
  stale(): boolean
  islandShow(): unknown
  /** Shows what is being done. */
  narrate(text: string): unknown
  voice(line: string): unknown
  /** Ends the ask with an answer. */
  finish(message: string, ok: boolean): unknown
  askQuestion(question: HeldQuestion): unknown

  openApp(name: string): Promise<StepReply>
  openUrl(url: string, app: string, options: { newWindow: boolean }): Promise<StepReply>
  inputType(text: string): Promise<StepReply>
  inputKey(chord: string): Promise<StepReply>
  /** The name of the application in front. */
  frontmostApp(): Promise<string>
}

/** The bridge members that workspaces use. A missing member only disables its feature. */
export type WorkspacesBridge = Partial<
  ReturnType<typeof workspacesMembers> & {
    desktopInventory(): Promise<DesktopInventory>
    openBrowserTabs(): Promise<OpenBrowserTab[]>
    getWorkContext(): Promise<{ terminals: { cwd: string }[] }>
  }
>
