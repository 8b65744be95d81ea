/*
 * Works out from `ps` rows which terminal tabs exist, where they are and whether a prompt is
 * waiting in them. Rows are grouped by tty and each group is reduced to its foreground, then the
 * working folders and a check for running scripts complete the picture. The list reads all
 * processes, while the state of a single tty reads only that terminal's. Nothing is kept between
 * calls, so an answer holds only for the moment of its reads.
 */
import type { CodingAgent } from '../../../../shared/coding/live-work.ts'
import { isInteractiveShellComm, NO_TTY, type ProcessReaders, type PsRow, processTree } from '../processes.ts'

/**
 * Bounds the folder lookups, not the list: a shell past this number can still be listed, with an
 * empty `cwd`.
 */
const TAB_SHELLS_MAX = 48

/** A terminal tab, represented by its top shell. */
export interface ShellTab {
  app: string
  /** "/dev/…" */
  tty: string
  /**
   * Empty when no folder could be read.
   */
  cwd: string
  /** Its foreground process is a shell. */
  idle: boolean
}

/**
 * `pid` and `comm` describe the leader alone, `shell` the whole foreground.
 */
interface TtyForeground {
  pid: number
  comm: string
  /** Every foreground process is a shell. */
  shell: boolean
}

export type TtyState = 'idle' | 'busy' | 'unknown'

/**
 * A row without `tpgid` counts as 0 and fails the first test, as does a reported -1.
 */
const isInForegroundGroup = ({ pgid, tpgid = 0 }: PsRow) => tpgid > 0 && tpgid === pgid

/** The foreground of one terminal's processes. */
function foregroundOf(rows: readonly PsRow[]): TtyForeground | null {
  const inGroup = rows.filter(isInForegroundGroup)
  // A `+` in `stat` also marks the foreground, and is consulted only when no row passes the group
  // test.
  const foreground = inGroup.length > 0 ? inGroup : rows.filter(({ stat }) => stat?.includes('+'))
  // With `ls | less` as 700 and 701 in group 700, 700 leads; once it has exited, the lowest pid
  // left, 701, stands in. The sort works on a filtered copy, so `rows` keeps its order.
  const leader =
    foreground.find(({ pid, pgid }) => pid === pgid) ?? foreground.sort((a, b) => a.pid - b.pid)[0]
  if (!leader) return null
  return {
    pid: leader.pid,
    comm: leader.comm,
    shell: foreground.every(({ comm }) => isInteractiveShellComm(comm)),
  }
}

function foregroundByTty(rows: readonly PsRow[]): Map<string, TtyForeground> {
  // Processes without a terminal share one placeholder tty and would otherwise form a group of
  // unrelated programs.
  const byTty = Map.groupBy(
    rows.filter(({ tty }) => tty !== NO_TTY),
    ({ tty }) => tty,
  )
  return new Map(
    [...byTty].flatMap(([tty, own]) => {
      const foreground = foregroundOf(own)
      return foreground ? [[tty, foreground] as const] : []
    }),
  )
}

/** The coding agent that has the keyboard of a terminal, from the terminal's processes. */
export function agentInForeground(rows: readonly PsRow[]): CodingAgent | 'agy' | null {
  // Compares the last part of the path, so `/usr/local/bin/codex` counts as `codex`.
  const names = rows.filter(isInForegroundGroup).map(({ comm }) => comm.split('/').at(-1))
  // The npm package calls its program "claude.exe" on every system.
  if (names.includes('claude') || names.includes('claude.exe')) return 'claude-code'
  return (['codex', 'agy'] as const).find((name) => names.includes(name)) ?? null
}

function shellTabsFromPs(
  rows: readonly PsRow[],
  cwdByPid: ReadonlyMap<number, string>,
  scripts: ReadonlySet<number>,
  ownPid: number,
): ShellTab[] {
  const tree = processTree(rows, ownPid)
  const foregrounds = foregroundByTty(rows)
  return rows.filter(tree.isTabShell).flatMap((shell) => {
    const app = tree.terminalApp(shell)
    if (!app || tree.startedByJarn(shell)) return []
    const foreground = foregrounds.get(shell.tty)
    // If zsh 500 has started bash 620 and bash is in front, the tab reports the folder of 620.
    // Behind any other program, the top shell's folder is used.
    const innerFolder = foreground?.shell ? cwdByPid.get(foreground.pid) : undefined
    return {
      app,
      tty: `/dev/${shell.tty.replace(/^\/dev\//, '')}`,
      cwd: innerFolder ?? cwdByPid.get(shell.pid) ?? '',
      idle: foreground ? foreground.shell && !scripts.has(foreground.pid) : tree.children(shell).length === 0,
    }
  })
}

export function createShellTabs(processes: ProcessReaders, ownPid = process.pid) {
  /** A login shell never runs a script. */
  const scriptsAmong = (foregrounds: Iterable<TtyForeground>) =>
    processes.scripts(
      [...foregrounds].filter(({ comm, shell }) => shell && !comm.startsWith('-')).map(({ pid }) => pid),
    )

  return {
    async terminalShellTabs(): Promise<ShellTab[]> {
      const rows = await processes.all()
      const foregrounds = foregroundByTty(rows)
      const shells = rows.filter(processTree(rows, ownPid).isTabShell).slice(0, TAB_SHELLS_MAX)
      // Asks for the inner shell's folder in the same lookup. The pid repeats when the top shell
      // is itself in front, and `folders` removes repeats.
      const pids = shells.flatMap(({ pid, tty }) => {
        const foreground = foregrounds.get(tty)
        return foreground?.shell ? [pid, foreground.pid] : [pid]
      })
      const [folders, scripts] = await Promise.all([
        processes.folders(pids),
        scriptsAmong(foregrounds.values()),
      ])
      return shellTabsFromPs(rows, folders, scripts, ownPid)
    },

    /** Nothing may be typed into a tab whose state is "unknown". */
    async ttyForegroundState(tty: string): Promise<TtyState> {
      const name = tty.replace(/^\/dev\//, '')
      // A name of another form never reaches `ps` and ends as "unknown", like a terminal without a
      // foreground.
      const foreground = /^ttys?\d+$/.test(name) ? foregroundOf(await processes.onTty(name)) : null
      if (!foreground) return 'unknown'
      // `bash deploy.sh` looks like a shell by its name, and only its arguments show that typed
      // text would go to the script, so it counts as busy.
      const isIdle = foreground.shell && !(await scriptsAmong([foreground])).has(foreground.pid)
      return isIdle ? 'idle' : 'busy'
    },
  }
}
