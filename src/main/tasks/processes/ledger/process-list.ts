import { spawnSync } from 'node:child_process'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { withoutEscapes } from '../../../desktop/terminals/processes.ts'

const COLUMNS = ['-ww', '-o', 'pid=,ppid=,pgid=,lstart=,command=']
const ALL = ['-ax', ...COLUMNS]
const LIST_TIMEOUT_MS = 3000
const FOLDERS_TIMEOUT_MS = 5000
const MAX_BYTES = 16 * 1024 * 1024
/** A later run must read the same start times, also in another time zone. */
const ENVIRONMENT = { LC_ALL: 'C', TZ: 'UTC' }

export interface ProcessRow {
  pid: number
  ppid: number
  /** Its process group: the pid of the process that leads it. */
  pgid: number
  /** In milliseconds, to the second. */
  startedAt: number
  command: string
}

export const parseProcessRows = (listing: string): ProcessRow[] =>
  listing.split('\n').flatMap((line) => {
    const [, pid, ppid, pgid, time, command] =
      /^\s*(\d+)\s+(\d+)\s+(\d+)\s+((?:\S+\s+){4}\S+)\s+(.*)$/.exec(line) ?? []
    const startedAt = Date.parse(`${time} UTC`)
    if (command === undefined || Number.isNaN(startedAt)) return []
    return [{ pid: Number(pid), ppid: Number(ppid), pgid: Number(pgid), startedAt, command: command.trim() }]
  })

type Run = Pick<OperatingSystem, 'run'>

/** A tool that fails or takes too long may have printed most of what is needed. */
const outputOf = (os: Run, tool: string, args: readonly string[], timeoutMs: number): Promise<string> =>
  os.run(tool, args, { timeoutMs, maxBytes: MAX_BYTES, environment: ENVIRONMENT }).then(
    ({ stdout }) => stdout,
    (error: { stdout?: string }) => error.stdout ?? '',
  )

/** Every process of this computer, or one. */
export const listProcesses = async (os: Run, pid?: number): Promise<ProcessRow[]> =>
  parseProcessRows(
    await outputOf(os, 'ps', pid === undefined ? ALL : [...COLUMNS, '-p', String(pid)], LIST_TIMEOUT_MS),
  )

/** The same within this call, for the end of the application. */
export const listProcessesNow = (): ProcessRow[] =>
  parseProcessRows(
    spawnSync('ps', ALL, {
      encoding: 'utf8',
      timeout: LIST_TIMEOUT_MS,
      maxBuffer: MAX_BYTES,
      env: { ...process.env, ...ENVIRONMENT },
    }).stdout ?? '',
  )

/** The working folders of the processes. */
export async function workingFolders(os: Run, pids: readonly number[]): Promise<Map<number, string>> {
  const folders = new Map<number, string>()
  if (pids.length === 0) return folders
  let pid = 0
  const args = ['-w', '-Fpn', '-a', '-d', 'cwd', '-p', pids.join(',')]
  for (const line of (await outputOf(os, 'lsof', args, FOLDERS_TIMEOUT_MS)).split('\n')) {
    if (line.startsWith('p')) pid = Number(line.slice(1))
    else if (line.startsWith('n')) folders.set(pid, withoutEscapes(line.slice(1)))
  }
  return folders
}

/** The TCP ports on which processes wait for connections, by process. */
export async function listenersOf(os: Run): Promise<Map<number, number[]>> {
  const ports = new Map<number, number[]>()
  let pid = 0
  const args = ['-w', '-nP', '-iTCP', '-sTCP:LISTEN', '-Fpn']
  for (const line of (await outputOf(os, 'lsof', args, LIST_TIMEOUT_MS)).split('\n')) {
    const port = Number(/^n.*:(\d+)$/.exec(line)?.[1])
    if (line.startsWith('p')) pid = Number(line.slice(1))
    else if (port) ports.set(pid, [...(ports.get(pid) ?? []), port])
  }
  return ports
}

/** The process group of a process that leads one, and the groups of everything that it started. */
export function groupsBelow(rows: readonly ProcessRow[], leader: number): number[] {
  const found = new Set(rows.filter(({ pgid }) => pgid === leader))
  // The loop also visits the children that it adds.
  for (const { pid } of found) for (const row of rows) if (row.ppid === pid) found.add(row)
  return [...new Set([leader, ...[...found].map(({ pgid }) => pgid)])]
}
