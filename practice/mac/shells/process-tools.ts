// `ps`, `pgrep` and `lsof` run the machine's own programs, and show only the practice Mac's processes.
import { readFileSync } from 'node:fs'
import { runTool } from '../../../src/platform/run-tool.ts'
import type { MacForTools } from '../helper/deps.ts'
import type { ToolRun } from '../helper/system-tools.ts'
import { macTtyName } from './shell.ts'

const TERMINAL_PROGRAM = '/System/Applications/Utilities/Terminal.app/Contents/MacOS/Terminal'
const COLUMNS = ['pid', 'ppid', 'pgid', 'tpgid', 'uid', 'stat', 'tty', 'etime', 'pcpu', 'pmem'] as const

type Row = Record<(typeof COLUMNS)[number] | 'comm' | 'command' | 'args', string>

function rowOf(line: string): Row {
  const words = line.trim().split(/\s+/)
  const command = words.slice(COLUMNS.length).join(' ')
  const row = Object.fromEntries(COLUMNS.map((name, at) => [name, words[at]])) as Row
  return { ...row, tty: macTtyName(row.tty), comm: words[COLUMNS.length] ?? '', command, args: command }
}

function hasSetting(pid: string, setting: string): boolean {
  try {
    return readFileSync(`/proc/${pid}/environ`, 'latin1').split('\0').includes(setting)
  } catch {
    return false
  }
}

/** Jarn, the shells and all that they started. Terminal has no real process, so its row is made up. */
export async function macProcesses({ shells, sight }: MacForTools): Promise<Row[]> {
  const [{ stdout }, apps] = await Promise.all([
    runTool('ps', ['-axww', '-o', [...COLUMNS, 'args'].map((name) => `${name}=`).join(',')]),
    sight.apps(),
  ])
  const all = stdout.trim().split('\n').map(rowOf)
  const shellPids = new Set(shells.list().map(({ pid }) => String(pid)))
  const setting = `JARN_PRACTICE_SOCKET=${shells.socketPath}`
  const own = new Set([...shellPids, ...all.map(({ pid }) => pid).filter((pid) => hasSetting(pid, setting))])
  // The loop also visits the children that it adds.
  for (const pid of own) for (const row of all) if (row.ppid === pid) own.add(row.pid)
  const rows = all.filter(({ pid }) => own.has(pid))
  const app = apps.find(({ name }) => name === 'Terminal')?.pid
  if (app === undefined) return rows
  return [
    rowOf(`${app} 1 ${app} 0 ${process.getuid?.()} S ? 00:00 0.0 0.0 ${TERMINAL_PROGRAM}`),
    ...rows.map((row) => (shellPids.has(row.pid) ? { ...row, ppid: String(app) } : row)),
  ]
}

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
  return printed(
    table.map((cells) =>
      cells
        .map((cell) => cell.padEnd(8))
        .join(' ')
        .trimEnd(),
    ),
  )
}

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
  if (pids.length === 0) return printed([])
  const others = args.filter((arg, at) => arg !== '-p' && args[at - 1] !== '-p')
  const { code, stdout, stderr } = await runTool('lsof', ['-w', '-a', '-p', pids.join(','), ...others])
  return { code: code ?? 1, stdout, stderr }
}

export const processTools = { '/bin/ps': ps, '/usr/bin/pgrep': pgrep, '/usr/sbin/lsof': lsof }
