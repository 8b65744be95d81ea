import type { SystemName } from '../../../platform/operating-system.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { isHelperMissing } from '../accessibility/helper-reads.ts'
import { APP_NAME_MAX, withoutExe } from '../apps/app-identity.ts'
import { isCoherenceMacEntry } from '../apps/windows-app-names.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { isId } from '../helper/system-id.ts'

const WIN_SNAPSHOT_TTL_MS = 1000
/** After a failed read, a snapshot up to this old is returned. */
const WIN_SNAPSHOT_STALE_FALLBACK_MS = 10_000
const WIN_RUNNINGAPPS_TIMEOUT_MS = 3000
const MAX_WIN_APPS = 60
const TITLE_MAX = 200

/** Programs whose description differs from their common name, by file name. */
const WIN_HOST_PROCESS_NAMES: ReadonlyMap<string, string> = new Map([
  ['cmd', 'Command Prompt'],
  ['explorer', 'File Explorer'],
  ['mmc', 'Management Console'],
  ['msedge', 'Microsoft Edge'],
  ['mspaint', 'Paint'],
  ['powershell', 'Windows PowerShell'],
  ['pwsh', 'PowerShell'],
  ['systemsettings', 'Settings'],
  ['taskmgr', 'Task Manager'],
  ['windowsterminal', 'Windows Terminal'],
])

interface WinAppRow {
  /** The name by which the application can be opened. */
  name: string
  /** Its executable in lower case, without ".exe". */
  exe: string
  pid: number
  /** Its window's title. */
  title: string
  hwnd?: number
  overlay?: true
}

interface WinDesktopSnapshot {
  /** Without a name when no application is in front. */
  front: WinAppRow
  /** The one in front comes first. */
  apps: WinAppRow[]
}

/** Removes invisible characters and the file extension from a Windows app name. */
const cleanWinAppName = (name: string) =>
  withoutExe(oneLine(name.replace(/\p{Cf}/gu, ''), APP_NAME_MAX)).trim()

const winLaunchableAppName = (name: string, exe: string) =>
  cleanWinAppName(WIN_HOST_PROCESS_NAMES.get(exe.toLowerCase()) || name || exe)

/** The executable as a bundle, the way it stands in a `FrontmostAppInfo`. */
export const exeBundle = (exe: string): string => exe && `${withoutExe(exe)}.exe`

function parseWinApp(row: JsonObject | null): WinAppRow | null {
  const exe = withoutExe(textOr(row?.exe, '')).toLowerCase()
  const name = winLaunchableAppName(textOr(row?.name, ''), exe)
  const pid = Math.floor(Number(row?.pid))
  if (!name || !isId(pid) || isCoherenceMacEntry(name)) return null
  const hwnd = Math.trunc(Number(row?.hwnd))
  return {
    name,
    exe,
    pid,
    title: textOr(row?.title, '').slice(0, TITLE_MAX),
    ...(isId(hwnd) && { hwnd }),
    ...(row?.overlay === true && { overlay: true }),
  }
}

/** Reads what the helper prints: the applications, or a record that also names the one in front. */
function parseSnapshot(stdout: string): WinDesktopSnapshot | null {
  const reply = parseJson(stdout)
  if (reply === undefined) return null
  const rows = Array.isArray(reply) ? reply : asObject(reply)?.apps
  const front = parseWinApp(asObject(asObject(reply)?.front))
  const apps = new Map<number, WinAppRow>()
  if (front) apps.set(front.pid, front)
  for (const row of Array.isArray(rows) ? rows : []) {
    if (apps.size >= MAX_WIN_APPS) break
    const app = parseWinApp(asObject(row))
    if (app && !apps.has(app.pid)) apps.set(app.pid, app)
  }
  return { front: front ?? { name: '', exe: '', pid: 0, title: '' }, apps: [...apps.values()] }
}

interface WindowsDesktopDeps {
  os: { name: SystemName }
  runHelper: RunHelper
  now(): number
}

export type WindowsDesktop = ReturnType<typeof createWindowsDesktop>

/** Lists the applications with windows on a Windows desktop. Concurrent callers share one read. */
export function createWindowsDesktop({ os, runHelper, now }: WindowsDesktopDeps) {
  let kept: { at: number; snapshot: WinDesktopSnapshot } | undefined
  let reading: Promise<WinDesktopSnapshot | null> | undefined
  let failureLogged = false

  async function read(): Promise<WinDesktopSnapshot | null> {
    let stdout: string
    try {
      ;({ stdout } = await runHelper(['runningapps'], { timeout: WIN_RUNNINGAPPS_TIMEOUT_MS }))
    } catch (error) {
      if (!failureLogged && !isHelperMissing(error)) {
        failureLogged = true
        console.warn(
          '[jarn-frontmost] win32: jarn-ax-win runningapps is unavailable — frontmost falls back to frontapp and running-apps resolves []',
        )
      }
      return null
    }
    if (!stdout.trim()) return null
    failureLogged = false
    const snapshot = parseSnapshot(stdout)
    if (snapshot) kept = { at: now(), snapshot }
    return snapshot
  }

  function startWinSnapshot(): Promise<WinDesktopSnapshot | null> {
    reading ??= read().finally(() => {
      reading = undefined
    })
    return reading
  }

  return {
    /** 0 accepts only a fresh snapshot. */
    async winDesktopSnapshot(maxAgeMs = WIN_SNAPSHOT_TTL_MS): Promise<WinDesktopSnapshot | null> {
      if (os.name !== 'win32') return null
      const keptSince = (ms: number) => (maxAgeMs > 0 && kept && now() - kept.at <= ms ? kept.snapshot : null)
      return keptSince(maxAgeMs) ?? (await startWinSnapshot()) ?? keptSince(WIN_SNAPSHOT_STALE_FALLBACK_MS)
    },

    /** Takes a snapshot in advance, because the first read is the slowest. */
    primeWinDesktopSnapshot(): void {
      if (os.name !== 'win32' || kept || reading !== undefined) return
      setImmediate(async () => {
        const startedAt = now()
        const snapshot = await startWinSnapshot()
        const found = snapshot
          ? `${snapshot.apps.length} app(s) visible`
          : 'UNAVAILABLE (frontmost stays empty, running-apps stays [])'
        console.log(
          `[jarn-frontmost] win32: desktop snapshot warmed via jarn-ax-win in ${Math.round(now() - startedAt)}ms — ${found}`,
        )
      }).unref()
    },

    /** What the helper alone says is in front. */
    async winFrontAppViaHelper(timeoutMs: number): Promise<{ name: string; exe: string } | null> {
      const { stdout } = await runHelper(['frontapp'], { timeout: timeoutMs }).catch(() => ({ stdout: '' }))
      const reply = asObject(parseJson(stdout))
      if (reply?.ok !== true) return null
      const exe = withoutExe(textOr(reply.exe, ''))
      const name = winLaunchableAppName(textOr(reply.name, '').trim(), exe)
      return name ? { name, exe } : null
    },
  }
}
