import { realpathSync } from 'node:fs'
import { basename, sep } from 'node:path'
import { commandHash, type TaskProcessEntry } from './ledger-file.ts'
import { groupsBelow, type ProcessRow } from './process-list.ts'

/** `ps` rounds to seconds, and computes the time from the clock, which may have been corrected. */
const SAME_START_MS = 2000
const FOLDERS_MAX = 2000
/** They detach from the terminal in which they were started, and hold the user's open sessions. */
const KEEPS_SESSIONS = /^(?:tmux|screen|zellij|dtach|abduco|mosh-server|emacs)\b/i

export interface OrphanGroup {
  group: number
  /** When the process that leads the group started. Undefined when it has ended. */
  leaderStartedAt?: number
  label: string
  why: 'record' | 'workspace'
}

interface Search {
  /** What an earlier run recorded. */
  entries: readonly TaskProcessEntry[]
  /** The groups of this run. */
  ownGroups: ReadonlySet<number>
  /** The folders that hold the copies of tasks and crews. */
  roots: readonly string[]
  foldersOf(pids: readonly number[]): Promise<Map<number, string>>
}

export const isSameStart = (one: number, other: number): boolean => Math.abs(one - other) <= SAME_START_MS

function realPath(path: string): string {
  try {
    return realpathSync(path)
  } catch {
    return path
  }
}

/** Finds what an earlier run of the application left behind, also when it is not in the ledger. */
export async function findOrphans(rows: readonly ProcessRow[], search: Search) {
  const { entries, ownGroups, foldersOf } = search
  const byPid = new Map(rows.map((row) => [row.pid, row]))
  const targets = new Map<number, OrphanGroup>()
  function add(leader: number, label: string, why: OrphanGroup['why']): void {
    for (const group of groupsBelow(rows, leader))
      if (group > 1 && !ownGroups.has(group) && !targets.has(group))
        targets.set(group, { group, leaderStartedAt: byPid.get(group)?.startedAt, label, why })
  }

  const listed = entries.flatMap((entry) => {
    const row = byPid.get(entry.pid)
    return row ? [{ entry, row }] : []
  })
  const candidates = listed.filter(
    ({ entry, row }) =>
      isSameStart(entry.startedAt, row.startedAt) && row.pgid === row.pid && row.ppid !== entry.ownerPid,
  )
  const isSameCommand = ({ entry, row }: (typeof listed)[number]) =>
    entry.commandHash === commandHash(row.command)
  const folders = await foldersOf(candidates.filter((each) => !isSameCommand(each)).map(({ row }) => row.pid))
  const same = candidates.filter(
    (each) => isSameCommand(each) || folders.get(each.row.pid) === realPath(each.entry.cwd),
  )
  for (const { entry } of same) add(entry.pid, entry.label, 'record')

  // On Linux another process than pid 1 may adopt orphans. The recorded ones show which.
  const reapers = new Set([1, ...same.map(({ row }) => row.ppid)])
  const roots = search.roots.filter((root) => root.length > 1).map((root) => realPath(root) + sep)
  const orphaned =
    roots.length === 0
      ? []
      : [...Map.groupBy(rows, ({ pgid }) => pgid)].filter(([group, members]) => {
          if (group <= 1 || ownGroups.has(group) || targets.has(group)) return false
          const leader = byPid.get(group)
          if (leader) return reapers.has(leader.ppid)
          return members.every(({ ppid }) => reapers.has(ppid) || members.some(({ pid }) => pid === ppid))
        })
  const memberFolders = await foldersOf(
    orphaned.flatMap(([, members]) => members.map(({ pid }) => pid)).slice(0, FOLDERS_MAX),
  )
  for (const [group, members] of orphaned) {
    const [program = ''] = (byPid.get(group) ?? members[0]!).command.split(/\s/)
    const label = basename(program)
    const isInside = members.some(({ pid }) =>
      roots.some((root) => `${memberFolders.get(pid) ?? ''}${sep}`.startsWith(root)),
    )
    if (isInside && !KEEPS_SESSIONS.test(label)) add(group, label || 'process', 'workspace')
  }
  return { targets: [...targets.values()], leftAlone: listed.length - same.length }
}
