import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { RunGh } from '../../../desktop/toolchain/github/run-gh.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import type { Verdict } from '../../../safety/commands/verdict.ts'

export interface CommandResult {
  out: string
  code: number
}

/** `why` completes "it is …". */
export type FolderAnswer = { ok: true; root: string } | { ok: false; why: string }

export interface RunDeps {
  os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'spawn' | 'path'>
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'resolveExecutable' | 'backgroundEnvironment'>
  /** Allows only a line that reads. */
  judgeRead(askId: string, line: string, folder: string): Verdict
  /** Null when the program does not exist. */
  execOut(
    file: string,
    args: readonly string[],
    timeoutMs: number,
    options?: { cwd?: string; signal?: AbortSignal; environment?: Record<string, string | undefined> },
  ): Promise<CommandResult | null>
  runGh: RunGh
  /** Both take a path or a project's name. */
  readableFolder(asked: string): Promise<FolderAnswer>
  gitRoot(asked: string): Promise<FolderAnswer>
  /** A setting of the repository that would make a read start a program; null when it has none. */
  riskyGitSetting(root: string): Promise<string | null>
}
