import type { OperatingSystem } from '../../../platform/operating-system.ts'

const OUTPUT_MAX_BYTES = 1024 * 1024
const PS_TIMEOUT_MS = 900
const LSOF_TIMEOUT_MS = 1200
const PGREP_TIMEOUT_MS = 600
const PS_COLUMNS = 'pid=,ppid=,pgid=,tpgid=,stat=,tty=,comm='
/** Editors start their terminals' shells with something to read before the first prompt. */
const STARTS_PROMPT = /^--(?:init-file|rcfile|init-command)(?:=|$)/
const ANCESTOR_HOPS = 12
const COMMAND_NAME_MAX = 40

/** The tty of a process that has no terminal. */
export const NO_TTY = '??'

export interface PsRow {
  pid: number
  ppid: number
  pgid?: number
  /** The foreground process group of its terminal. */
  tpgid?: number
  stat?: string
  /** Without "/dev/". */
  tty: string
  comm: string
}

const TERMINAL_PROCESSES: readonly [RegExp, string][] = [
  [/(?:^|\/)Terminal$/, 'Terminal'],
  [/(?:^|\/)iTerm(?:2$|Server|\.app\/)/, 'iTerm'],
  [/\/Warp\.app\//, 'Warp'],
  [/(?:^|\/)ghostty$/i, 'Ghostty'],
  [/(?:^|\/)kitty$/, 'kitty'],
  [/(?:^|\/)alacritty$/i, 'Alacritty'],
  [/(?:^|\/)wezterm-gui$/, 'WezTerm'],
  [/\/Hyper\.app\//, 'Hyper'],
  [/\/Tabby\.app\//, 'Tabby'],
  [/\/Visual Studio Code\.app\//, 'Visual Studio Code'],
  [/\/Cursor\.app\//, 'Cursor'],
]

const baseName = (comm: string) =>
  comm
    .slice(comm.lastIndexOf('/') + 1)
    .replace(/^-/, '')
    .trim()

/** The terminal application that a process belongs to, or an empty string. */
const appOfComm = (comm: string): string =>
  TERMINAL_PROCESSES.find(([pattern]) => pattern.test(comm))?.[1] ?? ''

export const isInteractiveShellComm = (comm: string): boolean => /^(?:zsh|bash|fish|sh)$/.test(baseName(comm))

/** Terminal starts each shell through `login`, which stays on the tty. */
export const isLoginComm = (comm: string): boolean => baseName(comm) === 'login'

/** A program's short name; empty when the process has replaced it with free text. */
export function commandName(comm: string): string {
  const text = comm.trim()
  const packageManager = /^(?:npm|pnpm|yarn|bun)(?=\s|$)/.exec(text)
  if (packageManager) return packageManager[0]
  if (!text.startsWith('/') && /\s/.test(text)) return ''
  // The npm package of Claude Code calls its program "claude.exe" on every system.
  const name = baseName(text).replace(/\.exe$/, '')
  return name.length <= COMMAND_NAME_MAX && /^[\w.+-]+$/.test(name) ? name : ''
}

/** Whether a shell with these arguments runs a script or a command instead of a prompt. */
function runsScript(args: readonly string[]): boolean {
  const [first = '', ...rest] = args
  if (!first || STARTS_PROMPT.test(first)) return false
  return /^[-+]/.test(first) ? runsScript(/^[-+]o$/i.test(first) ? rest.slice(1) : rest) : true
}

/** Reads the seven columns that `ps` is asked for, or "pid ppid tty comm". */
export function parsePsRows(psOut: string): PsRow[] {
  return psOut.split('\n').flatMap((line): PsRow[] => {
    const full = /^\s*(\d+)\s+(\d+)\s+(\d+)\s+(-?\d+)\s+(\S+)\s+(\S+)\s+(\S.*)$/.exec(line)
    if (full) {
      const [pid, ppid, pgid, tpgid] = full.slice(1, 5).map(Number)
      return [{ pid: pid!, ppid: ppid!, pgid, tpgid, stat: full[5], tty: full[6]!, comm: full[7]!.trim() }]
    }
    const short = /^\s*(\d+)\s+(\d+)\s+(\S+)\s+(\S.*)$/.exec(line)
    return short
      ? [{ pid: Number(short[1]), ppid: Number(short[2]), tty: short[3]!, comm: short[4]!.trim() }]
      : []
  })
}

/** An application that was not started from a terminal has no UTF-8 locale, and `lsof` then prints "ü" as "\xc3\xbc". */
export const withoutEscapes = (name: string) =>
  /\\x[\da-f]{2}/.test(name)
    ? Buffer.from(
        name.replace(/\\x([\da-f]{2})/g, (_escape, byte) => String.fromCharCode(Number.parseInt(byte, 16))),
        'latin1',
      ).toString()
    : name

/** Answers who started whom. */
export function processTree(rows: readonly PsRow[], ownPid: number) {
  const byPid = new Map(rows.map((row) => [row.pid, row]))

  /** Nearest first. */
  function ancestors(row: PsRow): PsRow[] {
    const found: PsRow[] = []
    for (let up = byPid.get(row.ppid); up && found.length < ANCESTOR_HOPS; up = byPid.get(up.ppid))
      found.push(up)
    return found
  }

  return {
    ancestors,
    children: ({ pid }: PsRow) => rows.filter(({ ppid }) => ppid === pid),
    startedByJarn: (row: PsRow) => [row, ...ancestors(row)].some(({ ppid }) => ppid === ownPid),
    terminalApp: (row: PsRow) =>
      ancestors(row)
        .map(({ comm }) => appOfComm(comm))
        .find(Boolean) ?? '',
  }
}

export type ProcessReaders = ReturnType<typeof createProcessReaders>

/** The `ps`, `lsof` and `pgrep` reads. They never reject, and find nothing off macOS. */
export function createProcessReaders(os: Pick<OperatingSystem, 'name' | 'run'>) {
  /** Keeps the output of a failed run too: `lsof` fails when one of the processes has exited. */
  async function run(tool: string, args: string[], timeoutMs: number, keepPartial = false): Promise<string> {
    if (os.name !== 'darwin') return ''
    try {
      const { code, stdout } = await os.run(tool, args, { timeoutMs, maxBytes: OUTPUT_MAX_BYTES })
      return code === 0 || keepPartial ? stdout : ''
    } catch (error) {
      return keepPartial ? ((error as { stdout?: string }).stdout ?? '') : ''
    }
  }

  return {
    all: async () => parsePsRows(await run('/bin/ps', ['-axo', PS_COLUMNS], PS_TIMEOUT_MS)),

    onTty: async (tty: string) =>
      parsePsRows(await run('/bin/ps', ['-t', tty, '-o', PS_COLUMNS], PS_TIMEOUT_MS)),

    /** Which of these shells run a script. What is typed there goes to the script, not to a prompt. */
    async scripts(shells: readonly number[]): Promise<Set<number>> {
      if (shells.length === 0) return new Set()
      const lines = await run('/bin/ps', ['-p', shells.join(), '-o', 'pid=,args='], PS_TIMEOUT_MS)
      const rows = lines.split('\n').map((line) => line.trim().split(/\s+/))
      return new Set(rows.filter(([, , ...args]) => runsScript(args)).map(([pid]) => Number(pid)))
    },

    /** The working folder of each process. */
    async folders(pids: readonly number[]): Promise<Map<number, string>> {
      const folders = new Map<number, string>()
      if (pids.length === 0) return folders
      const args = ['-a', '-p', [...new Set(pids)].join(','), '-d', 'cwd', '-Fn']
      let pid = 0
      for (const line of (await run('/usr/sbin/lsof', args, LSOF_TIMEOUT_MS, true)).split('\n')) {
        const value = line.slice(1).trim()
        if (line.startsWith('p')) pid = Number(value)
        else if (line.startsWith('n') && value && !folders.has(pid)) folders.set(pid, withoutEscapes(value))
      }
      return folders
    },

    /** The number of processes with exactly this name. */
    async count(name: string): Promise<number> {
      const lines = (await run('/usr/bin/pgrep', ['-x', name], PGREP_TIMEOUT_MS)).split('\n')
      return lines.filter((line) => /^\d+$/.test(line.trim())).length
    },
  }
}
