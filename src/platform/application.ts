import type { Page, ProcessGone } from './pages.ts'
import type { AppWindow } from './windows.ts'

export interface ChildProcessGone extends ProcessGone {
  /** "GPU", "Utility" and so on. */
  type: string
  serviceName?: string
}

export interface DrawnPage {
  address: string
  /** Absent for a page without a window of its own, such as the developer tools. */
  window?: { title: string; visible: boolean }
}

export interface ProcessUse {
  pid: number
  /** "Browser" for the main process, "Tab", "GPU" and so on. */
  type: string
  /** The average since the previous reading. */
  cpuPercent: number
  workingSetKb: number
  pages: DrawnPage[]
}

export interface ApplicationEvents {
  /** Emitted when a second launch was refused, with its arguments and identity. */
  'second-instance': (argv: string[], identity: unknown) => void
  /** Emitted when the user opens the running application again on a Mac, which starts no second process. */
  reopened: () => void
  /** Emitted when the system delivers a link of a registered scheme. */
  'open-url': (address: string) => void
  /** The application came to the front. */
  activated: () => void
  'before-quit': () => void
  'will-quit': () => void
  quit: () => void
  'all-windows-closed': () => void
  'window-created': (window: AppWindow) => void
  'page-process-gone': (page: Page, details: ProcessGone) => void
  'child-process-gone': (details: ChildProcessGone) => void
}

/** The application's icon in the macOS Dock. */
export interface DockIcon {
  isVisible(): boolean
  show(): Promise<void>
  hide(): void
}

interface ApplicationPaths {
  /** The folder (or archive) that holds package.json. */
  readonly application: string
  readonly resources: string
  readonly executable: string
  /** What the user sees as the application: on a Mac its bundle ("Jarn.app"), elsewhere the executable. */
  readonly bundle: string
  readonly userData: string
  readonly logs: string
}

export interface Application {
  readonly name: string
  readonly version: string
  readonly packaged: boolean
  /** The name and version of the shell's runtime, for the log. */
  readonly runtime: string
  readonly paths: ApplicationPaths
  isReady(): boolean
  whenReady(): Promise<void>
  /** Sets the work that quitting waits for, before its first event. */
  beforeQuitting(work: () => Promise<unknown>): void
  on<E extends keyof ApplicationEvents>(event: E, listener: ApplicationEvents[E]): () => void
  /** The ids of the application's own processes, the main process first. */
  processIds(): number[]
  processUse(): ProcessUse[]
  /** Takes the single-instance lock. If another instance holds it, that instance receives `identity`. */
  requestSingleInstanceLock(identity: Record<string, unknown>): boolean
  /** Registers this application for links of the scheme. A development build passes its runtime's command. */
  registerScheme(scheme: string, command?: { executable: string; args: string[] }): boolean
  /** Whether the system hands links of the scheme to this application. */
  handlesScheme(scheme: string): boolean
  /** Names the application to Windows, which files its notifications and taskbar buttons by this identifier. */
  setIdentifier(id: string): void
  /** Brings the application forward, taking focus from others. */
  focus(): void
  /** Quits through the events; `exit` ends the process at once, without them. */
  quit(): void
  exit(code: number): void
  /** Starts the application again once this process has ended, without a link that it was started for. */
  relaunch(): void
  /** Reads a command-line switch of the web engine. Changes take effect only before the application is ready. */
  engineSwitch(name: string): string
  setEngineSwitch(name: string, value: string): void
  /** Which parts of the application's own accessibility tree are exposed. */
  accessibilityFeatures(): string[]
  setAccessibilityFeatures(features: string[]): void
  /** Absent where the system has no Dock. */
  readonly dockIcon?: DockIcon
  /** The native look of menus, dialogs and frames. */
  setTheme(theme: 'dark' | 'light'): void
}
