import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import { findOrphans, isSameStart, type OrphanGroup } from './find-orphans.ts'
import { commandHash, readLedger, type TaskProcessEntry, writeLedger } from './ledger-file.ts'
import {
  groupsBelow,
  listProcesses,
  listProcessesNow,
  type ProcessRow,
  workingFolders,
} from './process-list.ts'
import { isGroupAlive, signalGroup } from './signal-group.ts'
import { endWindowsTree } from './windows-tree.ts'

/** Most commands end sooner, and a process may rename itself at its start. */
const IDENTIFY_AFTER_MS = 1000
const REAP_GRACE_MS = 3000

interface LedgerDeps {
  os: Pick<OperatingSystem, 'name' | 'run' | 'spawn'>
  /** The ledger's file. */
  path: string
}

export type ProcessLedger = ReturnType<typeof createProcessLedger>

/**
 * Keeps every process that a task started, so that none outlives its task or the application. Each leads a process
 * group of its own. The file tells the next run what a crash has left behind.
 */
export function createProcessLedger({ os, path }: LedgerDeps) {
  const live = new Map<number, TaskProcessEntry>()
  /** Processes that have exited while others of their group go on. */
  const exited = new Set<TaskProcessEntry>()
  let inherited: TaskProcessEntry[] = []
  let isLoaded = false
  let shutdown: string | undefined

  function save(): void {
    if (isLoaded) writeLedger(path, [...inherited, ...live.values()])
  }

  /** An id may belong to a later process by now. */
  const recorded = (entries: Iterable<TaskProcessEntry>) =>
    [...entries].filter((entry) => live.get(entry.pid) === entry)

  function release(entries: readonly TaskProcessEntry[]): void {
    for (const entry of entries) {
      live.delete(entry.pid)
      exited.delete(entry)
    }
    save()
  }

  /** Returns those of the processes that were reached. */
  function kill(entries: readonly TaskProcessEntry[], rows: readonly ProcessRow[]): TaskProcessEntry[] {
    return entries.filter((entry) => {
      const { pid } = entry
      // An id is free for another program only after the last process of its group has ended.
      if (exited.has(entry) && rows.some((row) => row.pid === pid)) return true
      const [own, ...below] = groupsBelow(rows, pid)
      for (const group of below) signalGroup(group, 'SIGKILL')
      return signalGroup(own!, 'SIGKILL')
    })
  }

  /** Kills the processes and all that they started, within this call. Returns how many were reached. */
  function stopNow(entries: Iterable<TaskProcessEntry>): number {
    const due = recorded(entries)
    if (due.length === 0) return 0
    if (os.name === 'win32') for (const { pid } of due) void endWindowsTree(os, pid)
    const reached = os.name === 'win32' ? due : kill(due, listProcessesNow())
    release(reached)
    return reached.length
  }

  async function identify(entry: TaskProcessEntry): Promise<void> {
    if (os.name === 'win32' || live.get(entry.pid) !== entry) return
    const row = (await listProcesses(os, entry.pid)).find(({ pid }) => pid === entry.pid)
    if (!row || live.get(entry.pid) !== entry) return
    entry.commandHash = commandHash(row.command)
    save()
  }

  /** Kills what the first signal did not end, unless the group's id belongs to others by now. */
  async function finishReap(targets: readonly OrphanGroup[]): Promise<void> {
    const rows = await listProcesses(os)
    for (const { group, leaderStartedAt } of targets) {
      const leader = rows.find(({ pid }) => pid === group)
      const isOther = leader && !(leaderStartedAt && isSameStart(leader.startedAt, leaderStartedAt))
      if (!isOther && rows.some(({ pgid }) => pgid === group)) signalGroup(group, 'SIGKILL')
    }
  }

  return {
    /** Reads what an earlier run has left. Called once, at the start. */
    load(): void {
      inherited = readLedger(path).filter(({ ownerPid }) => ownerPid !== process.pid)
      isLoaded = true
      save()
    },

    /** Call it right after the start of a process that leads a process group. The other calls take what it returns. */
    record(
      started: Pick<TaskProcessEntry, 'pid' | 'cwd' | 'label' | 'retained' | 'taskId' | 'crewId'>,
    ): TaskProcessEntry {
      const entry: TaskProcessEntry = { ...started, startedAt: Date.now(), ownerPid: process.pid }
      if (shutdown !== undefined) {
        if (os.name === 'win32') void endWindowsTree(os, entry.pid)
        else signalGroup(entry.pid, 'SIGKILL')
        return entry
      }
      live.set(entry.pid, entry)
      save()
      unrefTimer(setTimeout(() => void identify(entry), IDENTIFY_AFTER_MS))
      return entry
    },

    /** The process has exited. What it left running in its group stays recorded. */
    exited(entry: TaskProcessEntry): void {
      if (live.get(entry.pid) !== entry) return
      if (os.name !== 'win32' && isGroupAlive(entry.pid)) exited.add(entry)
      else release([entry])
    },

    /** Kills the processes and all that they started. */
    async stop(entries: Iterable<TaskProcessEntry>): Promise<void> {
      const due = recorded(entries)
      if (due.length === 0) return
      if (os.name === 'win32') {
        await Promise.all(due.map(({ pid }) => endWindowsTree(os, pid)))
        release(due)
        return
      }
      const rows = await listProcesses(os)
      release(kill(recorded(due), rows))
    },

    stopNow,

    /** For the end of the application. From now on, a process that is recorded is killed. */
    killAll(reason: string): number {
      shutdown ??= reason
      const names = [...live.values()].map(({ pid, label }) => `${pid} (${label})`)
      const count = stopNow(live.values())
      if (names.length > 0)
        console.log(
          `[jarn-background] stopped ${count} task process group(s) on ${reason}: ${names.join(', ')}`,
        )
      return count
    },

    /**
     * Ends what an earlier run left behind. `roots` are the folders that hold the copies of tasks and crews. Never
     * rejects.
     */
    async reapOrphans({
      roots = [],
      graceMs = REAP_GRACE_MS,
    }: {
      roots?: readonly string[]
      graceMs?: number
    } = {}): Promise<OrphanGroup[]> {
      if (os.name === 'win32') return []
      try {
        const rows = await listProcesses(os)
        const ownGroup = rows.find(({ pid }) => pid === process.pid)?.pgid ?? process.pid
        const { targets, leftAlone } = await findOrphans(rows, {
          entries: inherited,
          ownGroups: new Set([process.pid, ownGroup, ...live.keys()]),
          roots,
          foldersOf: (pids) => workingFolders(os, pids),
        })
        const reached = targets.filter(({ group }) => signalGroup(group, 'SIGTERM'))
        inherited = []
        save()
        if (reached.length > 0) {
          const names = reached.map(({ group, label, why }) => `${group} (${label}, ${why})`)
          console.log(
            `[jarn-background] reaped ${reached.length} orphaned task process group(s) from a previous run: ${names.join(', ')}`,
          )
          unrefTimer(setTimeout(() => void finishReap(reached), graceMs))
        }
        if (leftAlone > 0)
          console.log(
            `[jarn-background] left ${leftAlone} recorded process(es) alone: the pid is now another process or could not be verified`,
          )
        return reached
      } catch (error) {
        console.warn(`[jarn-background] orphan reap skipped: ${messageOf(error).slice(0, 160) || 'error'}`)
        return []
      }
    },
  }
}
