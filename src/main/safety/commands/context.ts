import type { SystemName } from '../../../platform/operating-system.ts'
import type { Environment } from '../blocked-folders/windows-paths.ts'
import type { Disk } from './places/disk.ts'
import type { SimpleCommand } from './shell/parse.ts'
import type { WindowsShell } from './shell/windows.ts'
import type { ShellWord } from './shell/word.ts'
import type { CommandDecision, Verdict } from './verdict.ts'

export interface RunningProgram {
  pid: number
  /** The command line. */
  command: string
  /** The ports on which it waits for connections. */
  ports: readonly number[]
  /** The task whose line is judged has started it. */
  isOwn: boolean
}

/** What a caller tells the policy about the place where the command runs. */
export interface PolicyContext {
  workspace: string
  /**
   * For a task: the user's folder of which the workspace is a copy, or "" for a new one. The task has written the scripts
   * that differ there.
   */
  sourcePath?: string
  /** Further folders in which the task may write. */
  scratch?: readonly string[]
  /** Further folders that the task may read as a whole. */
  readable?: readonly string[]
  env?: Environment
  /** Database addresses that the task itself owns. */
  taskLocalDatabases?: readonly string[]
  blocked?: readonly string[]
  /** The folder in which Jarn keeps its own data, which no command may read. */
  ownData?: readonly string[]
  platform?: SystemName
  /** A crew worker, which must leave the user's screen alone. */
  crew?: boolean
  crewSimulator?(): string | undefined
  /** Key files count inside the workspace too, because it is the user's own folder. */
  guardWorkspaceSecrets?: boolean
  allowSafeInlineCode?: boolean
  /** What runs on this computer. Without it, every command that stops a program is asked about. */
  programs?: readonly RunningProgram[]
  /** Only commands that change nothing are allowed. */
  readOnly?: boolean
  /**
   * The files that the same ask has written, to which the policy adds those of this line. Programs that may run them
   * are asked about. A task needs none, because its workspace is a copy.
   */
  written?: Set<string>
  /** The user's other machines that run Windows, by the names in lower case under which ssh reaches them. */
  windowsHosts?: ReadonlySet<string>
  /** The folder in which the shell stands. Without it, that is the workspace. */
  cwd?: string
  /** The shell may stand anywhere, so a relative path does not lie in the workspace. */
  cwdUnknown?: boolean
}

/** A context with its defaults filled in. It lives for one decision. */
export interface Setting extends PolicyContext {
  blocked: readonly string[]
  platform: SystemName
  home: string
  /** The files of the user that Jarn has written. */
  ownFiles: ReadonlySet<string>
  tempRoots: readonly string[]
  /** The process's environment, overlaid with `env`. */
  fullEnv: Environment
  disk: Disk
  /** The words that may still be judged, so that no input blocks the main thread for long. */
  budget: { words: number }
}

/** What a substitution takes over from the script around it, at the place where it stands. */
export interface OuterScript {
  /** The variables whose values are certain. */
  variables: ReadonlyMap<string, ShellWord[]>
  /** Every value that a variable or an argument may have; null when that is known only at run time. */
  valuesOf(name: string): string[] | null
  /** Its commands, and those of the scripts around it. */
  commands: readonly SimpleCommand[]
}

export interface PolicyState {
  cwd: string
  cwdUnknown?: boolean
  /** In a task: the folder to which "cd -" leads back, and those that "pushd" has left, the last one at the end. */
  leftFolder?: string
  pushedFolders?: readonly string[]
  depth: number
  /** A script that the project itself defines. */
  project?: boolean
  /** The line has activated a virtual environment of Python in the project. */
  inVirtualEnv?: boolean
  /** The shell of Windows that reads the text. Without it, that is a POSIX shell. */
  shell?: WindowsShell
  /** The text may be no command at all, so an unknown first word is not a finding. */
  prose?: boolean
  /**
   * The folder of the project's shell script that the text comes from. What can't be followed there is not a finding,
   * as in the project's scripts in other languages.
   */
  scriptFolder?: string
  /** The script as it was called, and what it is given. */
  scriptArgs?: readonly ShellWord[]
  scriptVariables?: ReadonlyMap<string, string>
  /** Set for the commands of a substitution. */
  outer?: OuterScript
  /** "#" begins no comment, as in an interactive zsh. It holds for the line itself, not for nested scripts. */
  hashIsText?: boolean
}

export interface Where {
  state: PolicyState
  context: Setting
}

/** One command, without its wrappers, as a rule receives it. */
export interface Call extends Where {
  name: string
  /** The program and the subcommands that stood before `args`. */
  title: string
  /** The command word as it was written. */
  original: string
  args: string[]
  rawArgs: ShellWord[]
  /** The environment assignments in front of it. */
  prefix: ReadonlyMap<string, string>
  /** The line itself starts it: not a substitution, a wrapper or a nested script. */
  isDirect: boolean
  /** More arguments follow at run time, as under xargs. */
  fedArgs: boolean
  /** All commands of the script, and this one's position among them. */
  commands: readonly SimpleCommand[]
  index: number
  again(words: ShellWord[], changes?: Partial<Pick<Call, 'fedArgs' | 'state'>>): Verdict
  /** Judges a nested script with a copy of the state. */
  script(text: string, changes?: Partial<PolicyState>): Verdict
  prose(text: string): CommandDecision
}

export interface Rule {
  (call: Call): Verdict
  /** When the context is read-only, it allows only what changes nothing. */
  reads?: true
  /**
   * What it does with the files that are its operands: it reads them, works on them as tools of a project do, or
   * replaces what they hold. Or it deletes them, and looks itself at which they are. Not set when an operand may be
   * something else.
   */
  takesFiles?: 'read' | 'edit' | 'write' | 'delete'
  /** Its verdict, if that is the same for every call. */
  held?: Verdict
}

/** Makes a table entry for each of the space-separated program names. */
export const rulesFor = (table: Record<string, Rule>): [string, Rule][] =>
  Object.entries(table).flatMap(([list, rule]) =>
    list
      .trim()
      .split(/\s+/)
      .map((name): [string, Rule] => [name, rule]),
  )
