import type { ChildProcess, SpawnOptions } from 'node:child_process'
import type { PlatformPath } from 'node:path'
import type { Readable } from 'node:stream'

export type SystemName = 'darwin' | 'win32' | 'linux'

export const SYSTEM_LABELS: Record<SystemName, string> = {
  darwin: 'macOS',
  win32: 'Windows',
  linux: 'Linux',
}

export interface ToolOptions {
  timeoutMs?: number
  /** The time limit counts from the tool's last output. */
  isSilenceLimited?: boolean
  /** More output than this kills the tool and rejects the run. */
  maxBytes?: number
  /** Variables for this run only, on top of the process's own. Undefined removes a variable. */
  environment?: Record<string, string | undefined>
  /** The tool gets only `environment`, and none of the process's own variables. */
  cleanEnvironment?: boolean
  /** The working folder. */
  cwd?: string
  input?: string
  /** Ends the tool; the run then fails with the code "ABORT_ERR". */
  signal?: AbortSignal
}

export interface ToolResult {
  /** The exit code; null when a signal ended the tool. */
  code: number | null
  /** The signal that ended it, where one did. */
  signal?: string
  stdout: string
  stderr: string
}

/** A process that runs a script of the application. It is sent messages through `process.parentPort`. */
export interface ScriptProcess {
  stdout: Readable | null
  stderr: Readable | null
  postMessage(message: unknown): void
  kill(): unknown
  on(event: 'message', listener: (message: unknown) => void): unknown
  on(event: 'exit', listener: (code: number | null) => void): unknown
}

/** Where Windows keeps the user's usual folders, by their English names in lower case ("documents"). */
export type KnownFolders = Readonly<Record<string, string>>

export interface OperatingSystem {
  /** The practice Mac is "darwin", whatever it runs on. */
  readonly name: SystemName
  readonly version: string
  /** Path rules of this system, not of the one that the code was built on. */
  readonly path: PlatformPath
  readonly homeFolder: string
  /** Lacks those that are missing on the disk. Empty on other systems, where the folders lie in home by these names. */
  readonly knownFolders: KnownFolders
  /** The languages that the user has set in the system, the most preferred first, such as "nl-NL". */
  languages(): string[]
  /** The folders whose contents are scratch. The home folder lies in none of them. */
  readonly temporaryRoots: readonly string[]
  /**
   * Runs a program until it exits. A system tool is named by its full path ("/usr/bin/open"). Rejects when
   * the program can't start, times out or prints too much; the error's `code` says which. After a timeout
   * ("ETIMEDOUT") its `stdout` and `stderr` hold the output so far.
   */
  run(tool: string, args: readonly string[], options?: ToolOptions): Promise<ToolResult>
  /** Starts a program. The caller owns the child process, whose id may be known only once it emits "spawn". */
  spawn(tool: string, args: readonly string[], options?: SpawnOptions): ChildProcess
  /**
   * Starts a script that lies beside the application's own, such as "node-script-host", with only these variables. Throws
   * when no process can be started.
   */
  startScript(name: string, environment: Record<string, string | undefined>): ScriptProcess
  /** The name of the application that opens links of the scheme ("https"); empty when there is none. */
  applicationFor(scheme: string): string
  /** Opens an address in its default application. Rejects when no application handles it. */
  openAddress(address: string): Promise<void>
  /** Opens a file or folder in its default application. Rejects with the system's message when none handles it. */
  openPath(path: string): Promise<void>
  /** Shows a file or folder, selected, in the system's file manager. */
  showInFolder(path: string): Promise<void>
  /** Moves a file or folder to the system's Trash. */
  trash(path: string): Promise<void>
}
