/*
 * Turns the process table into rows for the open shells, each with its app, folder and running
 * command. `openTerminals` picks the shells first, asks for their folders in one call and takes
 * the rest from the process tree. A nested shell keeps its own row and can also supply what the
 * outer shell's row shows. The functions at the end reduce rows to distinct places of work.
 */
import type { WorkTerminal } from '../../../../shared/coding/work-context.ts'
import {
  commandName,
  isInteractiveShellComm,
  type ProcessReaders,
  type PsRow,
  processTree,
} from '../processes.ts'

const SHELLS_MAX = 24
const MAX_TERMINALS = 12
const CODING_AGENT_CLIS = new Set([
  'claude',
  'codex',
  'gemini',
  'opencode',
  'aider',
  'cursor-agent',
  'amp',
  'goose',
])

export interface TerminalShellRow extends WorkTerminal {
  /** It is the top shell of a terminal tab. */
  tab: boolean
  /** What the tab shows, which is a nested shell's place when one is in the foreground. */
  shown: { cwd: string; command: string }
}

const newestFirst = (a: PsRow, b: PsRow) => b.pid - a.pid
const isShell = ({ comm }: PsRow) => isInteractiveShellComm(comm)

/** The shells that Jarn did not start, newest first. */
export async function openTerminals(processes: ProcessReaders, ownPid: number): Promise<TerminalShellRow[]> {
  const rows = await processes.all()
  const tree = processTree(rows, ownPid)
  const shells = rows
    .filter((row) => isShell(row) && !tree.startedByJarn(row))
    .sort(newestFirst)
    .slice(0, SHELLS_MAX)
  const folders = await processes.folders(shells.map(({ pid }) => pid))
  if (folders.size === 0) return []

  /** An agent from npm can run below a Node.js process that only started it. */
  function nameOf(program: PsRow): string {
    // The program itself comes first, so node with a child codex gives "codex", while npm with a
    // child node stays "npm".
    const names = [program, ...tree.children(program)].map(({ comm }) => commandName(comm))
    return names.find((name) => CODING_AGENT_CLIS.has(name)) ?? names[0]!
  }

  function placeOf(shell: PsRow) {
    const programs = tree
      .children(shell)
      .filter((child) => !isShell(child))
      .sort(newestFirst)
    return {
      cwd: folders.get(shell.pid) ?? '',
      command: programs.map(nameOf).find(Boolean) ?? '',
    }
  }

  function rootOf(shell: PsRow): PsRow {
    // The climb ends at the first ancestor that is no shell. In zsh → zsh the outer one is the
    // root of both, but in zsh → npm → sh the sh is its own root.
    let root = shell
    for (const ancestor of tree.ancestors(shell)) {
      if (!isShell(ancestor)) break
      root = ancestor
    }
    return root
  }

  // In the output of ps, a `+` marks the terminal's foreground process group.
  const inForeground = (shell: PsRow) =>
    [shell, ...tree.children(shell)].some(({ stat }) => stat?.includes('+'))
  const nested = shells.filter(
    (shell) => rootOf(shell) !== shell && folders.has(shell.pid) && inForeground(shell),
  )

  // `nested` is still sorted newest first, so the highest pid wins when several nested shells have
  // the same root.
  return shells.map((shell) => ({
    app: tree.terminalApp(shell) || 'shell',
    ...placeOf(shell),
    ...(tree.ancestors(shell).some(({ comm }) => CODING_AGENT_CLIS.has(commandName(comm))) && {
      byAgent: true as const,
    }),
    tab: tree.isTabShell(shell),
    shown: placeOf(nested.find((inner) => rootOf(inner) === shell) ?? shell),
  }))
}

export const isWorkFolder = (cwd: string, home: string): boolean => cwd !== '' && cwd !== '/' && cwd !== home

export function uniqueWorkTerminals(rows: readonly WorkTerminal[], home: string): WorkTerminal[] {
  // The copies have the same fields in the same order, without `tab` and `shown`, so rows for the
  // same work give the same JSON and merge into one.
  const terminals = rows
    .filter(({ cwd }) => isWorkFolder(cwd, home))
    .map(({ app, cwd, command, byAgent }) => ({ app, cwd, command, ...(byAgent && { byAgent }) }))
  return [...new Map(terminals.map((each) => [JSON.stringify(each), each])).values()].slice(0, MAX_TERMINALS)
}
