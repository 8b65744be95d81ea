import type { ChildProcess, SpawnOptions } from 'node:child_process'
import type { PlatformPath } from 'node:path'

export type SystemName = 'darwin' | 'win32' | 'linux'

export interface ToolOptions {
  timeoutMs?: number
  /** More output than this ends the tool and fails the run. */
  maxBytes?: number
  /** Variables for this run only, on top of the process's own; undefined takes one away. */
  environment?: Record<string, string | undefined>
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

export interface OperatingSystem {
  /** The practice Mac is "darwin", whatever it runs on. */
  readonly name: SystemName
  readonly version: string
  /** Path rules of this system, not of the one that the code was built on. */
  readonly path: PlatformPath
  readonly homeFolder: string
  /**
   * Runs a program to its end: one of the system's own tools by its full path ("/usr/bin/open"), or any other.
   * Rejects when it can't start, runs out of time or says too much; the error's `code` names why.
   */
  run(tool: string, args: readonly string[], options?: ToolOptions): Promise<ToolResult>
  /** Starts a program and leaves it to the caller. */
  spawn(tool: string, args: readonly string[], options?: SpawnOptions): ChildProcess
  /** Whether some application opens links of the scheme ("https"). */
  hasApplicationFor(scheme: string): boolean
  /** Opens an address in its default application; rejects when nothing takes it. */
  openAddress(address: string): Promise<void>
  /** Opens a file or folder in its default application; rejects with the system's words when nothing takes it. */
  openPath(path: string): Promise<void>
}
