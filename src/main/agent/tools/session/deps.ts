import type { SystemName } from '../../../../platform/operating-system.ts'
import type { StartableAgent } from '../../../coding/agent-programs.ts'
import type { StartedCommand } from '../../../coding/command-watch/watcher.ts'
import type { HandOffRequest, HandOffResult } from '../../../coding/hand-off/hand-off.ts'
import type { AgentTab, TypedResult } from '../../../coding/session-work/typing.ts'
import type { FolderReader } from '../../../desktop/folder-reader.ts'
import type { CommandDecision, Verdict } from '../../../safety/commands/verdict.ts'
import type { SessionHandle } from '../../names/handles.ts'
import type { FocusResult } from '../open/deps.ts'
import type { GitHubAccount } from './rules/git-identity.ts'

export type OpenedTab = { ok: true; tty: string; app: string } | { ok: false; error: string }

export interface TabVerdict extends Verdict {
  /** The line changes nothing. */
  onlyReads?: boolean
}

export interface ShellPlace {
  tty: string
  /** The folder in which the tab was last read. */
  cwd?: string
}

/** One ask's work in terminal tabs. */
export interface TabWork {
  /** The folder that a tab stands in now, else the one it was last read in. Empty when neither is known. */
  folderOf(tab: ShellPlace): Promise<string>
  /** The one tab whose shell stands in the folder now and waits for a line. The situation can be some seconds old. */
  idleShellIn(folder: string): Promise<AgentTab | undefined>
  /** Judges a line for the folder in which it is to run. */
  commandPolicy(line: string, folder: string): Promise<TabVerdict>
  /**
   * Runs a line that was judged for `folder`. Returns "moved" when the tab no longer stands there, and "busy" when its
   * shell doesn't wait for a line. Both type nothing.
   */
  runInShell(
    tab: AgentTab & ShellPlace,
    folder: string,
    line: string,
    signal: AbortSignal,
  ): Promise<'ok' | 'moved' | 'busy' | 'missing' | 'error'>
  newShellTab(folder: string, command: string, signal: AbortSignal): Promise<OpenedTab>
  /** The command goes on after its step. Unless a later step reads its end, the user is told of it after the ask. */
  noteRunning(command: StartedCommand): void
  /** A step has read how the command in this terminal ended. */
  noteEnded(tty: string): void
  handOff(request: HandOffRequest, signal: AbortSignal): Promise<HandOffResult>
}

interface InstallResult {
  state: 'installed' | 'running' | 'failed'
  /** The installer's output so far. */
  out: string
}

/** Installs coding agents. Each has one installation at a time, which later calls join. */
interface AgentSetup {
  probe(agent: StartableAgent): Promise<boolean>
  /** Empty for an agent that Jarn can't install. */
  installLine(agent: StartableAgent): string
  running(agent: StartableAgent): boolean
  install(agent: StartableAgent, signal: AbortSignal): Promise<InstallResult>
}

export interface SessionToolDeps {
  system: SystemName
  home: string
  work(askId: string): TabWork
  isBlockedPath(path: string): boolean
  folders: Pick<FolderReader, 'entries' | 'exists'>
  /** Null when no project, or more than one, has this name. */
  projectByName(name: string): Promise<string | null>
  /** The text of a terminal tab. */
  readTty(tty: string, app: string): Promise<string | null>
  /** What is known of a session that has no readable tab. */
  readText(handle: SessionHandle): Promise<string | null>
  tabIdle(tty: string): Promise<boolean>
  /** The name of the program that runs in a tab. */
  programIn(tty: string): Promise<string>
  /** Presses Control+C in a tab. */
  interrupt(tty: string, app: string): Promise<boolean>
  /** The exit code of the last command, where the tab records it. */
  tabExit?(tty: string): Promise<number | null>
  /** The address of the dev server that runs in a folder. */
  serverIn(folder: string): string | undefined
  /** Whether something answers at a local address. */
  serving(url: string): Promise<boolean>
  /** Whether an agent, and not the shell below it, gets what is typed into a tab. */
  hasKeyboard(tty: string, agent: StartableAgent): Promise<boolean>
  /**
   * Pastes a line into the tab in front and runs it, for a terminal that can't be scripted. "unsent" means that the line
   * may stand at the prompt.
   */
  pasteToTerminal(
    tab: { app: string; cwd: string },
    line: string,
    signal: AbortSignal,
  ): Promise<'ok' | 'busy' | 'missing' | 'unsent'>
  typeIntoAgent(tab: AgentTab, agent: StartableAgent, text: string): Promise<TypedResult>
  /** Hands a text to a session without a tab. Rejects with a message for the user. */
  sendFollowUp(sessionId: string, text: string): Promise<void>
  focus(handle: SessionHandle): Promise<FocusResult>
  briefPolicy(text: string): CommandDecision
  agentPresent(agent: StartableAgent): Promise<boolean>
  agentSetup?: AgentSetup
  /** Explains why this computer's shell can't run a line. */
  shellCheck?(line: string): string | null
  ghUser(): Promise<GitHubAccount | null>
  /** Resolves with false when the signal aborts. */
  sleep(ms: number, signal: AbortSignal): Promise<boolean>
}
