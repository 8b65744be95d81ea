/*
 * Answers common questions about ports, processes, memory, disks and the battery with fixed
 * commands instead of the typed line. systemProbeFor maps a line to a key, and systemProbesFor
 * gives the platform's commands for each key. The remaining functions turn raw output into a short
 * answer. Both platforms' memory commands must print the same three numbers in the same order,
 * because memoryText reads them by position.
 */
import type { SystemName } from '../../../../platform/operating-system.ts'

export type ProbeKey = 'ports' | 'processes' | 'memory' | 'disk' | 'battery'

/** Alternatives, tried in order. Each is a program and its arguments. */
type Probes = Record<ProbeKey, string[][]>

const LINE_MAX = 200

/**
 * Absolute paths keep PATH from deciding which program runs.
 */
const SYSTEM_PROBES: Probes = {
  ports: [['/usr/sbin/lsof', '+c', '0', '-nP', '-iTCP', '-sTCP:LISTEN']],
  processes: [['/bin/ps', '-axr', '-o', 'pid,pcpu,pmem,etime,comm']],
  memory: [
    [
      '/usr/sbin/sysctl',
      '-n',
      'kern.memorystatus_vm_pressure_level',
      'kern.memorystatus_level',
      'hw.memsize',
    ],
  ],
  disk: [['/bin/df', '-h']],
  battery: [['/usr/bin/pmset', '-g', 'batt']],
}

/**
 * The size that Windows reports is in kilobytes, so the memory script multiplies it by 1024 to
 * give bytes, as sysctl does.
 */
const WIN_PROBE_SCRIPTS: Record<ProbeKey, string> = {
  ports:
    "Get-NetTCPConnection -State Listen -ErrorAction Stop | ForEach-Object { '{0} {1} {2}:{3}' -f (Get-Process -Id $_.OwningProcess).ProcessName, $_.OwningProcess, $_.LocalAddress, $_.LocalPort }",
  processes: 'Get-Process | Sort-Object CPU -Descending | Format-Table Id, CPU, WorkingSet, ProcessName',
  // Windows has no pressure level, so the first number reads as "unknown".
  memory:
    "$s = Get-CimInstance Win32_OperatingSystem; '0 {0} {1}' -f [int](100 * $s.FreePhysicalMemory / $s.TotalVisibleMemorySize), ($s.TotalVisibleMemorySize * 1024)",
  disk: 'Get-PSDrive -PSProvider FileSystem | Format-Table Name, Used, Free',
  battery: 'Get-CimInstance Win32_Battery | Format-List EstimatedChargeRemaining, BatteryStatus',
}

/** Only lines that the probe's output answers as well. Any other read goes to the shell. */
const PROBE_LINES: readonly [RegExp, ProbeKey][] = [
  [
    /^lsof(?: -[np]+)* -[np]*i(?: ?(?:tcp)?(?::\d+)?)(?: -[np]+| -stcp:listen)*(?: \| grep(?: -i)? listen)?$/,
    'ports',
  ],
  [/^(?:netstat|ss)(?: -[anolptuv]+)*(?: \| (?:grep|findstr)(?: -i)? (?:listen(?:ing)?|:?\d+))?$/, 'ports'],
  [/^(?:ps(?: aux| -a| -ax| -ef)?|top(?: -l ?1)?|tasklist|get-process)$/, 'processes'],
  [/^(?:memory_pressure|vm_stat|free(?: -[hmg])?)$/, 'memory'],
  [/^(?:df(?: -h)?|get-psdrive|get-volume)$/, 'disk'],
  [/^pmset -g batt$/, 'battery'],
]
/**
 * Matched against text already in lower case. The values admit no quotes, brackets or braces, so
 * an argument cannot hold an expression.
 */
const TCP_HEAD =
  /^get-nettcpconnection(?: -(?:state|localaddress|localport|appliedsetting|erroraction) [\w.:,*-]+)*$/
/**
 * Without braces in the allowed characters, a segment can name columns and options but cannot
 * carry a script block.
 */
const SAFE_PS_PIPE_SEG = /^(?:select|sort|format)-(?:object|table|list)(?: [\w ,*-]+)?$/

export function systemProbesFor(platform: SystemName, systemRoot = 'C:\\Windows'): Probes | undefined {
  // Platforms other than Windows and macOS have no probes.
  if (platform !== 'win32') return platform === 'darwin' ? SYSTEM_PROBES : undefined
  // A trailing slash is dropped first, so "C:\Windows\" does not lead to a doubled separator.
  const system32 = `${systemRoot.replace(/[\\/]+$/, '')}\\System32`
  const script = (key: ProbeKey) => [
    `${system32}\\WindowsPowerShell\\v1.0\\powershell.exe`,
    ...['-NoProfile', '-NonInteractive', '-Command', WIN_PROBE_SCRIPTS[key]],
  ]
  // The order matters. NETSTAT comes second for ports because it also lists connections that are
  // not listening, which filterNetstatListening has to remove.
  return {
    ports: [script('ports'), [`${system32}\\NETSTAT.EXE`, '-ano', '-p', 'TCP']],
    processes: [[`${system32}\\TASKLIST.EXE`, '/FO', 'TABLE'], script('processes')],
    memory: [script('memory')],
    disk: [script('disk')],
    battery: [script('battery')],
  }
}

/** The fixed probe that stands for a line. The line itself is not run. */
export function systemProbeFor(given: string): ProbeKey | undefined {
  // "/usr/sbin/LSOF  -i :3000" becomes "lsof -i :3000". Line breaks inside the line are kept, so
  // that the next check can refuse them.
  const line = given
    .trim()
    .toLowerCase()
    .replace(/[ \t]+/g, ' ')
    .replace(/^(?:\/usr\/s?bin|\/bin)\//, '')
  // A single pipe is let through here, because the patterns below decide what may follow it.
  if (line.length > LINE_MAX || /[;&`><\r\n]|\$\(|invoke-|\biex\b/.test(line)) return undefined
  const [head = '', ...piped] = line.split('|').map((segment) => segment.trim())
  // With no pipe the list is empty and every() is true, so the bare command counts too.
  if (TCP_HEAD.test(head) && piped.every((segment) => SAFE_PS_PIPE_SEG.test(segment))) return 'ports'
  return PROBE_LINES.find(([pattern]) => pattern.test(line))?.[1]
}

export function filterNetstatListening(text: string): string {
  // The heading stays with the listening rows. If no line matches, the whole text is returned
  // rather than nothing.
  const kept = text.split(/\r\n?|\n/).filter((line) => /^\s*proto\s+local address|\blistening\b/i.test(line))
  return kept.map((line) => line.trimEnd()).join('\n') || text.trim()
}

/** The listeners, narrowed to one port when the line names it. */
export function portsText(listing: string, line: string): string {
  // Finds 3000 in ":3000", "-localport 3000" and "findstr 3000". A number after another option, as
  // in "-First 20", is not a port.
  const port = /(?::|-localport\s+|\b(?:grep|findstr)(?:\s+-\w+)*\s+)(\d{2,5})\b/i.exec(line)?.[1]
  if (!port) return listing.trim() || 'nothing is listening on a TCP port'
  // The port must end at a space or at the end of the row, or 3000 would also match 30001.
  const rows = listing.split(/\r?\n/).filter((row) => new RegExp(`:${port}(?:\\s|$)`).test(row))
  return rows.length > 0
    ? `listening on TCP port ${port}:\n${rows.join('\n')}`
    : `nothing is listening on TCP port ${port}`
}

export function memoryText(text: string): string {
  // "2 37 17179869184" reads as warning, 37% and 16 GB. Empty text gives "unknown" for all three,
  // since its one empty piece counts as level 0 and the other two take their defaults.
  const [level = 0, free = Number.NaN, bytes = 0] = text.trim().split(/\s+/).map(Number)
  const pressure = { 1: 'normal', 2: 'warning', 4: 'critical' }[level] ?? 'unknown'
  const installed = bytes > 0 ? `${Math.round(bytes / 2 ** 30)} GB` : 'unknown'
  return `memory pressure: ${pressure}; memory free: ${Number.isNaN(free) ? 'unknown' : `${free}%`}; installed RAM: ${installed}`
}
