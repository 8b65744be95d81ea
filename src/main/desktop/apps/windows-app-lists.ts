import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { powerShellPath } from '../../../platform/power-shell.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import { withoutExe } from './app-identity.ts'
import { isCoherenceMacEntry } from './windows-app-names.ts'
import { powerShellArgs, systemTool } from './windows-tools.ts'

const PROCESS_TTL_MS = 20_000
const START_APPS_TTL_MS = 10 * 60_000
const PROCESS_TIMEOUT_MS = 5000
const START_APPS_TIMEOUT_MS = 15_000
const PROCESSES_MAX = 600
const START_APPS_MAX = 800
/** Shorter names too often match something else. */
const TRAY_KEY_MIN = 4

const uniqueUpTo = (names: readonly string[], max: number) =>
  [...new Set(names.map((name) => name.trim()).filter(Boolean))].slice(0, max)

export function parseTasklist(csv: string): string[] {
  const names = csv.split(/\r?\n/).map((line) => /^"([^"]*)"/.exec(line.trim())?.[1] ?? '')
  return uniqueUpTo(names.map(withoutExe), PROCESSES_MAX)
}

const parseStartApps = (printed: string) =>
  uniqueUpTo(
    printed.split(/\r?\n/).filter((name) => !isCoherenceMacEntry(name)),
    START_APPS_MAX,
  )

const key = (name: string) => name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')

/** The installed applications that run without a window, such as those beside the clock. */
export function trayApps(
  running: readonly string[],
  installed: readonly string[],
  processes: readonly string[],
): string[] {
  const present = new Set(running.map(key))
  const byKey = new Map<string, string>()
  for (const name of installed) {
    if (key(name).length >= TRAY_KEY_MIN && !byKey.has(key(name))) byKey.set(key(name), name)
  }
  const found: string[] = []
  for (const process of processes.map(key)) {
    const app = byKey.get(process)
    if (app === undefined || present.has(process)) continue
    present.add(process)
    found.push(app)
  }
  return found
}

interface ListRead {
  ttlMs: number
  timeoutMs: number
  tool: string
  args: readonly string[]
  parse(printed: string): string[]
}

interface WindowsAppListsDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  now?(): number
}

/** The names of running processes and Start menu entries. Reading takes seconds, so callers don't wait for it. */
export function createWindowsAppLists({ os, now = Date.now }: WindowsAppListsDeps) {
  const list = ({ ttlMs, timeoutMs, tool, args, parse }: ListRead) => {
    let names: string[] = []
    let readAt = Number.NEGATIVE_INFINITY
    return {
      names: () => names,
      isDue: () => now() - readAt > ttlMs,
      async read() {
        const printed = await toolOutput(os, tool, args, { timeoutMs })
        if (!printed) return
        names = parse(printed)
        readAt = now()
      },
    }
  }

  const processes = list({
    ttlMs: PROCESS_TTL_MS,
    timeoutMs: PROCESS_TIMEOUT_MS,
    tool: systemTool('tasklist.exe'),
    args: ['/FO', 'CSV', '/NH'],
    parse: parseTasklist,
  })
  const startApps = list({
    ttlMs: START_APPS_TTL_MS,
    timeoutMs: START_APPS_TIMEOUT_MS,
    tool: powerShellPath(),
    args: powerShellArgs('Get-StartApps | ForEach-Object { $_.Name }'),
    parse: parseStartApps,
  })
  let refreshing: Promise<void> | undefined

  return {
    processNames: processes.names,
    startAppNames: startApps.names,

    /** Refreshes the lists that are due, and settles when done. */
    async refreshNativeApps(): Promise<void> {
      if (os.name !== 'win32') return
      const due = [processes, startApps].filter((each) => each.isDue())
      if (!refreshing && due.length > 0) {
        refreshing = Promise.all(due.map((each) => each.read())).then(() => {
          refreshing = undefined
        })
      }
      await refreshing
    },
  }
}
