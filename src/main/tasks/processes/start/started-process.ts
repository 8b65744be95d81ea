import type { SpawnTarget } from '../../../desktop/toolchain/spawn/windows-launcher.ts'

export interface StartSetting {
  target: SpawnTarget
  cwd: string
  env: Record<string, string | undefined>
  /** When false, a program that reads its standard input finds the end of a file at once. */
  hasInput?: boolean
  onOutput(text: string): void
  /** The code is null when a signal ended the process. */
  onExit(exitCode: number | null): void
}

/** A process that leads a process group of its own. */
export interface StartedProcess {
  pid: number
  /** Missing when the process has no standard input. */
  write?(text: string): void
  /** Only a terminal has a size. */
  resize?(cols: number, rows: number): void
}
