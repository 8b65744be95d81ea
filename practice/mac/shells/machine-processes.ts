import { readdirSync, readFileSync, statSync } from 'node:fs'
import { totalmem } from 'node:os'
import { attempt } from '../../../src/shared/util/attempt.ts'

const TICKS_PER_SECOND = 100
const PAGE_BYTES = 4096
/** The device number of /dev/pts/0. */
const FIRST_PTY = 136 << 8
/** The parent of all threads of the kernel. */
const KERNEL_PID = 2

const two = (value: number) => String(value).padStart(2, '0')

/** As `ps` prints it: "05:07", "01:05:07" or "2-01:05:07". */
function elapsedText(seconds: number): string {
  const whole = Math.floor(seconds)
  const [days, hours] = [Math.floor(whole / 86_400), Math.floor(whole / 3600) % 24]
  const minutes = `${two(Math.floor(whole / 60) % 60)}:${two(whole % 60)}`
  if (days > 0) return `${days}-${two(hours)}:${minutes}`
  return hours > 0 ? `${two(hours)}:${minutes}` : minutes
}

/** Reads a file under /proc. Returns undefined when the process has ended or belongs to somebody else. */
const readOf = (pid: number, file: string) => attempt(() => readFileSync(`/proc/${pid}/${file}`, 'utf8'))

function readProcess(pid: number, uptime: number) {
  const stat = readOf(pid, 'stat')
  if (!stat) return undefined
  const name = stat.slice(stat.indexOf('(') + 1, stat.lastIndexOf(')'))
  const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
  const [ppid = 0, group = 0, session = 0, terminal = 0, foreground = 0] = fields.slice(1, 6).map(Number)
  if (ppid === KERNEL_PID) return undefined
  const [processorTime, startedAt] = [Number(fields[11]) + Number(fields[12]), Number(fields[19])]
  const seconds = Math.max(0, uptime - startedAt / TICKS_PER_SECOND)
  const marks = [session === pid && 's', Number(fields[17]) > 1 && 'l', group === foreground && '+']
  return {
    pid,
    ppid,
    pgid: group,
    tpgid: foreground,
    stat: [fields[0], ...marks.filter(Boolean)].join(''),
    terminal: terminal >= FIRST_PTY ? `pts/${terminal - FIRST_PTY}` : '?',
    etime: elapsedText(seconds),
    pcpu: seconds > 0 ? processorTime / seconds : 0,
    pmem: (100 * Number(fields[21]) * PAGE_BYTES) / totalmem(),
    /** Read only when asked for, as most processes are none of the practice Mac's. */
    uid: () => attempt(() => statSync(`/proc/${pid}`).uid) ?? 0,
    args(): string {
      const words = readOf(pid, 'cmdline')
      // A process can replace its arguments with free text, and one that has ended has none.
      return words
        ? words
            .replace(/\0+$/, '')
            .replace(/\0/g, ' ')
            .replace(/\p{Cc}/gu, '?')
        : `[${name}]`
    },
    hasSetting: (setting: string) => readOf(pid, 'environ')?.split('\0').includes(setting) ?? false,
  }
}

export type MachineProcess = NonNullable<ReturnType<typeof readProcess>>

/** All processes of the machine, without the kernel's. It starts no `ps`, which would block the practice Mac for 30 ms. */
export function machineProcesses(): MachineProcess[] {
  const uptime = Number.parseFloat(readFileSync('/proc/uptime', 'utf8'))
  return readdirSync('/proc')
    .map(Number)
    .filter(Number.isInteger)
    .sort((a, b) => a - b)
    .flatMap((pid) => readProcess(pid, uptime) ?? [])
}
