import { lstat } from 'node:fs/promises'
import { win32 } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { powerShellPath } from '../../../platform/power-shell.ts'
import { toolOutput, toolSucceeds } from '../../../platform/tool-output.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { createStartMenu, type StartMenuDeps } from './start-menu.ts'
import {
  isCoherenceMacEntry,
  WIN_APP_ALIASES,
  WIN_APP_EXES,
  WIN_APP_URIS,
  winBestNameMatch,
  winNormalizeAppName,
} from './windows-app-names.ts'
import { explorerPath, powerShellArgs, systemTool } from './windows-tools.ts'

const REGISTRY_TIMEOUT_MS = 3000
const LAUNCH_TIMEOUT_MS = 8000
const ACTIVATE_TIMEOUT_MS = 8000
const TARGET_MAX = 120
const WIN_APP_PATHS_KEY = 'Software\\Microsoft\\Windows\\CurrentVersion\\App Paths'

/** "#" stands for a double quote, which a command line would mangle. */
const PS_ACTIVATE = `
$name = $env:JARN_WIN_TARGET
$apps = Get-Process | Where-Object { $_.MainWindowHandle -ne 0 }
$app = $apps | Where-Object { $name -in $_.ProcessName, $_.Description, $_.MainWindowTitle } | Select-Object -First 1
if (!$app) { $app = $apps | Where-Object { $_.MainWindowTitle.IndexOf($name, 'OrdinalIgnoreCase') -ge 0 } | Select-Object -First 1 }
if (!$app) { exit 1 }
$import = '[DllImport(#user32.dll#)] public static extern bool '.Replace('#', [string][char]34)
$members = $import + 'IsIconic(IntPtr window); ' + $import + 'ShowWindowAsync(IntPtr window, int how);'
$window = Add-Type -Namespace Jarn -Name Window -MemberDefinition $members -PassThru
if ($window::IsIconic($app.MainWindowHandle)) { [void]$window::ShowWindowAsync($app.MainWindowHandle, 9) }
if (!(New-Object -ComObject WScript.Shell).AppActivate($app.Id)) { exit 1 }`

/** What opens an application on Windows. */
export interface WindowsAppTarget {
  /** An address of the application's own, a file, or the id of an app of the Start menu. */
  kind: 'uri' | 'path' | 'aumid'
  value: string
  /** How it was found. */
  via: string
}

type LaunchResult = { ok: true } | { ok: false; error: string }

interface WindowsAppsDeps extends StartMenuDeps {
  os: StartMenuDeps['os'] & Pick<OperatingSystem, 'openAddress' | 'openPath'>
  isThere?(path: string): Promise<boolean>
}

/** Store links can be opened but not resolved. */
const exists = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  )

const winExpandEnv = (text: string) =>
  text.replace(/%([^%]+)%/g, (whole, name: string) => process.env[name] ?? whole)

const canonicalName = (normalName: string) => WIN_APP_ALIASES.get(normalName) ?? normalName

/** The names that an application's windows may have after it was opened by this name. */
export function winLaunchNames(name: string, target: WindowsAppTarget): string[] {
  const canonical = canonicalName(winNormalizeAppName(name))
  const file = target.kind === 'path' ? win32.parse(target.value).name : ''
  return [...new Set([name.trim(), canonical, file, ...(WIN_APP_EXES.get(canonical) ?? [])])].filter(Boolean)
}

/** Finds, opens and activates applications on Windows, which can't open one by name. */
export function createWindowsApps(deps: WindowsAppsDeps) {
  const { os, isThere = exists } = deps
  const { winStartMenuShortcuts, winStartAppsCatalog } = createStartMenu(deps)

  async function winExeFromAppPaths(exe: string): Promise<string | null> {
    for (const hive of ['HKCU', 'HKLM']) {
      const args = ['query', `${hive}\\${WIN_APP_PATHS_KEY}\\${exe}`, '/ve']
      const printed = await toolOutput(os, systemTool('reg.exe'), args, { timeoutMs: REGISTRY_TIMEOUT_MS })
      const value = /REG_(?:EXPAND_)?SZ[ \t]+(\S.*)/.exec(printed)?.[1]?.trim() ?? ''
      const path = winExpandEnv(value.replace(/^"|"$/g, ''))
      // Uninstalled applications leave their entry behind.
      if (path && (await isThere(path))) return path
    }
    return null
  }

  async function ownProgram(exe: string): Promise<string | null> {
    const { LOCALAPPDATA: own } = process.env
    const places = [systemTool(exe), win32.join(win32.dirname(explorerPath()), exe)]
    if (own) places.push(win32.join(own, 'Microsoft', 'WindowsApps', exe))
    for (const path of places) if (await isThere(path)) return path
    return null
  }

  async function findProgram(canonical: string): Promise<WindowsAppTarget | null> {
    const known = WIN_APP_EXES.get(canonical) ?? []
    const guessed = canonical.replace(/[^a-z0-9]/g, '')
    for (const exe of new Set([...known, ...(guessed ? [`${guessed}.exe`] : [])])) {
      // A guess must not start a Windows system program: "log off" would run at once.
      const path = (await winExeFromAppPaths(exe)) ?? (known.includes(exe) ? await ownProgram(exe) : null)
      if (path) return { kind: 'path', value: path, via: `exe:${exe}` }
    }
    return null
  }

  async function resolveWindowsApp(name: string): Promise<WindowsAppTarget | null> {
    const normal = winNormalizeAppName(name)
    if (!normal || isCoherenceMacEntry(normal)) return null
    const canonical = canonicalName(normal)
    const uri = WIN_APP_URIS.get(canonical)
    if (uri) return { kind: 'uri', value: uri, via: 'protocol' }
    const program = await findProgram(canonical)
    if (program) return program
    const shortcut = winBestNameMatch(canonical, await winStartMenuShortcuts())
    if (shortcut) return { kind: 'path', value: shortcut.path, via: 'start-menu' }
    const app = winBestNameMatch(canonical, await winStartAppsCatalog())
    if (app) return { kind: 'aumid', value: app.aumid, via: 'apps-folder' }
    return / host$/.test(normal) ? resolveWindowsApp(normal.replace(/ host$/, '')) : null
  }

  return {
    /** Null when no application of that name is installed. */
    resolveWindowsApp,

    async launchWindowsTarget({ kind, value }: WindowsAppTarget): Promise<LaunchResult> {
      try {
        if (kind === 'uri') await os.openAddress(value)
        else if (kind === 'path') await os.openPath(value)
        else {
          // Explorer exits with a failure code even on success.
          const options = { timeoutMs: LAUNCH_TIMEOUT_MS }
          await toolOutput(os, explorerPath(), [`shell:AppsFolder\\${value}`], options)
        }
        return { ok: true }
      } catch (error) {
        return { ok: false, error: messageOf(error) }
      }
    },

    /** Whether the application, named by its name or a window's title, came forward. */
    async winActivateRunning(target: string): Promise<boolean> {
      const name = target.trim().slice(0, TARGET_MAX)
      if (!name) return false
      const options = { timeoutMs: ACTIVATE_TIMEOUT_MS, environment: { JARN_WIN_TARGET: name } }
      return toolSucceeds(os, powerShellPath(), powerShellArgs(PS_ACTIVATE), options)
    },
  }
}
