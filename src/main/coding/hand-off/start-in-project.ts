/*
 * Finds a place for one agent in a folder by trying, in order, a session that already runs there,
 * an idle shell tab in the folder, and a new window. The tab and the window get the same shell
 * line, so the window can take over when the tab took nothing. Expected failures come back as
 * results with an error name. A process table that can't be read rejects instead, before anything
 * is started.
 */
import { basename } from 'node:path'
import { normalFolder } from '../../desktop/terminals/host-terminal.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import type { ShellTab } from '../../desktop/terminals/tabs/terminal-shells.ts'
import type { StartableAgent } from '../agent-programs.ts'
import { agentStarted, type RunningAgent, runningAgents } from './running-agents.ts'
import { terminalHandoffCommand } from './start-command.ts'

export interface StartRequest {
  agent: StartableAgent
  dir: string
  promptFile?: string
  /** Opens a new window although the agent runs there already or an idle tab is open. */
  newWindow?: boolean
  /** The tab that the caller wants used. */
  wantTty?: string
}

export type StartResult =
  | { ok: true; tty: string; app: string; inOpenTab: boolean }
  | { ok: false; error: 'several-sessions'; sessions: RunningAgent[] }
  | { ok: false; error: 'session-running'; session: RunningAgent; raised: boolean }
  | { ok: false; error: 'terminal' }

export interface StartDeps {
  terminals: Pick<Terminals, 'terminalShellTabs' | 'runInShellTab' | 'ttyForegroundState' | 'processes'>
  raise(session: RunningAgent): Promise<{ ok: boolean }>
  hasTranscript(agent: StartableAgent, dir: string): Promise<boolean>
  openWindow(dir: string, command: string): Promise<{ ok: true; tty: string; app: string } | { ok: false }>
}

/** Starts a coding agent in the idle tab that stands in the folder, or in a new window. Never beside a running one. */
export async function startInProject(request: StartRequest, deps: StartDeps): Promise<StartResult> {
  const { agent, dir, promptFile, newWindow = false, wantTty } = request
  const { terminals } = deps
  const folder = basename(dir)
  const log = (line: string) => console.log(`[jarn-handoff] ${line}`)

  // Sessions are counted by terminal, so two matching processes on one tty are one entry and don't
  // end in 'several-sessions'.
  const running = newWindow ? [] : await runningAgents(terminals.processes, agent, dir)
  if (running.length > 1) return { ok: false, error: 'several-sessions', sessions: running }
  if (running[0]) {
    const { ok: raised } = await deps.raise(running[0]).catch(() => ({ ok: false }))
    log(
      `${agent} already runs in ${folder}; ${raised ? 'brought it to the front' : 'could not raise it'}, nothing new started`,
    )
    return { ok: false, error: 'session-running', session: running[0], raised }
  }
  // A failed look at the transcripts only means that the agent starts without its earlier session.
  const continueSession = !newWindow && (await deps.hasTranscript(agent, dir).catch(() => false))
  const command = terminalHandoffCommand({ agent, dir, promptFile, continueSession })

  /** Returns undefined when nothing was handed to the tab. */
  async function runIn(tab: ShellTab, background: boolean): Promise<StartResult | undefined> {
    // A rejection becomes 'error', the one result that leaves open whether the line reached the
    // shell.
    const result = await terminals.runInShellTab(tab, command, { background }).catch(() => 'error' as const)
    const where = `the open ${tab.app} tab ${tab.tty}`
    log(
      background
        ? `${agent} started in ${where} (${folder}) in the background: ${result}`
        : `${agent} in ${where} already in ${folder}: ${result}`,
    )
    const started = { ok: true, tty: tab.tty, app: tab.app, inOpenTab: true } as const
    if (result === 'ok') return started
    // Undefined lets the caller go on to a new window. After an 'error', a shell that is still
    // idle counts as not having taken the line.
    if (result !== 'error' || (await terminals.ttyForegroundState(tab.tty)) === 'idle') return undefined
    // The script can run out of time after it has typed the line, and a second agent must not start beside the first.
    return (await agentStarted(terminals.processes, agent, tab.tty))
      ? started
      : { ok: false, error: 'terminal' }
  }

  const tabs = newWindow ? [] : await terminals.terminalShellTabs().catch(() => [])
  // Only a shell in the folder itself counts, while runningAgents also finds agents in folders
  // inside it.
  const idle = tabs.filter((tab) => tab.idle && normalFolder(tab.cwd) === normalFolder(dir))
  const wanted = idle.find(({ tty }) => tty === wantTty)
  if (wantTty && !wanted) log(`the tab ${wantTty} is no longer an idle shell in ${folder}`)
  const [only, ...others] = idle
  if (!newWindow && idle.length !== 1 && !wanted)
    log(`no single idle terminal tab in ${folder} → a new Terminal window`)
  // Two idle tabs without a wanted one leave this undefined, since others then holds one entry,
  // and a window opens.
  const tab = wanted ?? (others.length === 0 ? only : undefined)
  const started = tab && (await runIn(tab, tab === wanted))
  // This also returns a failure from the tab. Only undefined may reach openWindow.
  if (started) return started

  const opened = await deps.openWindow(dir, command).catch(() => ({ ok: false }) as const)
  return opened.ok
    ? { ok: true, tty: opened.tty, app: opened.app, inOpenTab: false }
    : { ok: false, error: 'terminal' }
}
