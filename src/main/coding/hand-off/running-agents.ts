import { pause } from '../../../shared/util/pause.ts'
import { normalFolder } from '../../desktop/terminals/host-terminal.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import { NO_TTY, type PsRow, processTree } from '../../desktop/terminals/processes.ts'
import { AGENT_PROGRAMS, type StartableAgent } from '../agent-programs.ts'
import { hasKeyboard } from '../session-work/typing.ts'

const START_WAIT_MS = 12_000
const START_POLL_MS = 400

export interface RunningAgent {
  tty: string
  app: string
}

const isProgramOf = (agent: StartableAgent, { comm }: PsRow) =>
  comm
    .split('/')
    .at(-1)!
    .replace(/\.exe$/, '') === AGENT_PROGRAMS[agent].command

/**
 * The terminals in which an agent runs in this folder or inside it. The process table also shows an agent that has just
 * started and has no transcript yet.
 */
export async function runningAgents(
  processes: Terminals['processes'],
  agent: StartableAgent,
  dir: string,
): Promise<RunningAgent[]> {
  const rows = await processes.all()
  const tree = processTree(rows, process.pid)
  const programs = rows.filter(
    (row) => row.tty !== NO_TTY && isProgramOf(agent, row) && !tree.startedByJarn(row),
  )
  const folders = await processes.folders(programs.map(({ pid }) => pid))
  const inside = programs.filter(({ pid }) =>
    `${normalFolder(folders.get(pid))}/`.startsWith(`${normalFolder(dir)}/`),
  )
  const byTty = new Map(inside.map((row) => [row.tty, tree.terminalApp(row)]))
  return [...byTty].map(([tty, app]) => ({ tty: `/dev/${tty}`, app }))
}

/** Waits until the agent runs in the foreground of the tab. */
export async function agentStarted(
  processes: Terminals['processes'],
  agent: StartableAgent,
  tty: string,
  sleep: (ms: number) => Promise<unknown> = pause,
): Promise<boolean> {
  for (let waited = 0; ; waited += START_POLL_MS) {
    if (await hasKeyboard(processes, tty, agent)) return true
    if (waited >= START_WAIT_MS) return false
    await sleep(START_POLL_MS)
  }
}
