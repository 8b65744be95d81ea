// `ps`, `pgrep` and `lsof` show only the practice Mac's processes.
import { runTool } from '../../../src/platform/run-tool.ts'
import type { MacForTools } from '../helper/deps.ts'
import type { ToolRun } from '../helper/system-tools.ts'
import { type MachineProcess, machineProcesses } from './machine-processes.ts'
import { macTtyName } from './shell.ts'

const TERMINAL_PROGRAM = '/System/Applications/Utilities/Terminal.app/Contents/MacOS/Terminal'
const COLUMNS = ['pid', 'ppid', 'pgid', 'tpgid', 'uid', 'stat', 'tty', 'etime', 'pcpu', 'pmem'] as const

/**
 * All values are text, since they are printed and are compared with the options as they were
 * typed.
 */
type Row = Record<(typeof COLUMNS)[number] | 'comm' | 'command' | 'args', string>

/**
 * The arguments are read once, so the three columns made from them agree even if the process ends
 * meanwhile. `comm` is their first word.
 */
function rowOf(from: MachineProcess): Row {
  const args = from.args()
  return {
    pid: String(from.pid),
    ppid: String(from.ppid),
    pgid: String(from.pgid),
    tpgid: String(from.tpgid),
    uid: String(from.uid()),
    stat: from.stat,
    tty: macTtyName(from.terminal),
    etime: from.etime,
    pcpu: from.pcpu.toFixed(1),
    pmem: from.pmem.toFixed(1),
    comm: args.split(' ')[0]!,
    command: args,
    args,
  }
}

/**
 * Stands for an app that has no terminal and whose parent is process 1. Only its pid and user come
 * from outside.
 */
function terminalRow(pid: number): Row {
  const [command, uid] = [TERMINAL_PROGRAM, String(process.getuid?.())]
  const ids = { pid: String(pid), ppid: '1', pgid: String(pid), tpgid: '0', uid }
  const use = { stat: 'S', tty: macTtyName('?'), etime: '00:00', pcpu: '0.0', pmem: '0.0' }
  return { ...ids, ...use, comm: command, command, args: command }
}

/** Jarn, the shells and all that they started. Terminal has no real process, so its row is made up. */
export async function macProcesses({ shells, sight }: MacForTools): Promise<Row[]> {
  const apps = await sight.apps()
  const all = machineProcesses()
  const shellPids = new Set(shells.list().map(({ pid }) => pid))
  const setting = `JARN_PRACTICE_SOCKET=${shells.socketPath}`
  // The setting is inherited through the environment, so it also finds a process whose parent has
  // already ended. The loop below adds children that were started without it.
  const own = new Set(all.filter((each) => shellPids.has(each.pid) || each.hasSetting(setting)))
  // The loop also visits the children that it adds.
  for (const parent of own) for (const each of all) if (each.ppid === parent.pid) own.add(each)
  // Filters the full list instead of using the set's order, which keeps the rows sorted by pid.
  const rows = all.filter((each) => own.has(each)).map(rowOf)
  const app = apps.find(({ name }) => name === 'Terminal')?.pid
  if (app === undefined) return rows
  // The shells are really children of another process. Here they get Terminal as their parent, so
  // that a walk up the parents ends at the app.
  return [
    terminalRow(app),
    ...rows.map((row) => (shellPids.has(Number(row.pid)) ? { ...row, ppid: String(app) } : row)),
  ]
}

/**
 * No lines means code 1, by which these tools say that nothing was found.
 */
const printed = (lines: string[]): ToolRun => ({
  code: lines.length > 0 ? 0 : 1,
  stdout: lines.map((line) => `${line}\n`).join(''),
  stderr: '',
})

/** The values of an option, which may end a group ("-axo") and may be repeated. */
const valuesOf = (args: string[], letter: string) =>
  args.flatMap((arg, at) =>
    new RegExp(`^-[aAexw]*${letter}$`).test(arg) ? (args[at + 1]?.split(',') ?? []) : [],
  )

/**
 * For `-axo pid=,comm=` the columns are "pid=" and "comm=", the names "pid" and "comm", and the
 * header is left out because every column ends in "=". Without `-t` and `-p` all rows are printed.
 * With both, a row needs to match just one of them.
 */
async function ps(mac: MacForTools, args: string[]): Promise<ToolRun> {
  const [asked, ttys, pids] = [valuesOf(args, 'o'), valuesOf(args, 't'), valuesOf(args, 'p')]
  const columns = asked.length > 0 ? asked : ['pid', 'tty', 'etime', 'command']
  const names = columns.map((column) => column.replace(/=$/, '') as keyof Row)
  const unknown = names.find((name) => ![...COLUMNS, 'comm', 'command', 'args'].includes(name))
  if (unknown) return { code: 1, stdout: '', stderr: `ps: ${unknown}: keyword not found\n` }
  const rows = (await macProcesses(mac)).filter(
    ({ tty, pid }) => ttys.length + pids.length === 0 || ttys.includes(tty) || pids.includes(pid),
  )
  const header = columns.every((column) => column.endsWith('='))
    ? []
    : [names.map((name) => name.toUpperCase())]
  const table = [...header, ...rows.map((row) => names.map((name) => row[name]))]
  // Cells are padded to 8 characters but never cut, so a long command stays whole.
  return printed(
    table.map((cells) =>
      cells
        .map((cell) => cell.padEnd(8))
        .join(' ')
        .trimEnd(),
    ),
  )
}

/**
 * The matching is left to the real `pgrep`, and then each line that does not start with a pid of
 * the practice Mac is dropped. If none is left, the code is 1 although the tool itself succeeded.
 */
async function pgrep(mac: MacForTools, args: string[]): Promise<ToolRun> {
  const [rows, { code, stdout, stderr }] = await Promise.all([macProcesses(mac), runTool('pgrep', args)])
  if (code !== 0) return { code: code ?? 1, stdout: '', stderr }
  return printed(stdout.split('\n').filter((line) => rows.some(({ pid }) => pid === line.split(' ')[0])))
}

async function lsof(mac: MacForTools, args: string[]): Promise<ToolRun> {
  const asked = valuesOf(args, 'p')
  const pids = (await macProcesses(mac))
    .map(({ pid }) => pid)
    .filter((pid) => asked.length === 0 || asked.includes(pid))
  // Without this, the tool would be run with an empty list of pids.
  if (pids.length === 0) return printed([])
  // The caller's `-p` and its value give way to the filtered list: of `-p 12,99 -i` only `-i` is
  // passed on. `-a` requires the other conditions in addition to the pids, where `lsof` would
  // otherwise accept either.
  const others = args.filter((arg, at) => arg !== '-p' && args[at - 1] !== '-p')
  const { code, stdout, stderr } = await runTool('lsof', ['-w', '-a', '-p', pids.join(','), ...others])
  return { code: code ?? 1, stdout, stderr }
}

export const processTools = { '/bin/ps': ps, '/usr/bin/pgrep': pgrep, '/usr/sbin/lsof': lsof }
