import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { powerShellPath } from '../../../platform/power-shell.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import { startMenuIn } from './installed-apps.ts'
import { isCoherenceMacEntry } from './windows-app-names.ts'
import { powerShellArgs } from './windows-tools.ts'

const WIN_START_MENU_TTL_MS = 60_000
const FOLDER_LEVELS_MAX = 4
const CATALOG_TIMEOUT_MS = 20_000
const CATALOG_MAX_BYTES = 4 * 1024 * 1024
const SHORTCUT = /\.(?:lnk|url)$/i

const PS_START_APPS = "Get-StartApps | ForEach-Object { $_.Name + '|' + $_.AppID }"

interface StartMenuShortcut {
  name: string
  path: string
}

interface StartApp {
  name: string
  /** The application user model id, by which it is opened. */
  aumid: string
}

export interface StartMenuDeps {
  os: Pick<OperatingSystem, 'name' | 'path' | 'run'>
  folders?(): readonly string[]
  now?(): number
}

/** The folders for all users and for this user, where Windows provides them. */
const namedFolders = ({ path }: StartMenuDeps['os']) =>
  [process.env.ProgramData, process.env.APPDATA].flatMap((folder) =>
    folder ? [startMenuIn(path, folder)] : [],
  )

async function shortcutsIn(folder: string, levels: number): Promise<StartMenuShortcut[]> {
  const found: StartMenuShortcut[] = []
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) {
      if (levels > 0) found.push(...(await shortcutsIn(path, levels - 1)))
    } else if (SHORTCUT.test(entry.name)) found.push({ name: entry.name.replace(SHORTCUT, ''), path })
  }
  return found.filter(({ name }) => !isCoherenceMacEntry(name))
}

function parseCatalog(printed: string): StartApp[] {
  return printed
    .split(/\r?\n/)
    .map((line) => {
      const [, name = '', aumid = ''] = /^([^|]+)\|(.+)$/.exec(line) ?? []
      return { name: name.trim(), aumid: aumid.trim() }
    })
    .filter(({ name, aumid }) => name && aumid && !isCoherenceMacEntry(name))
}

/** Lists the entries of the Windows Start menu, with their launch targets. */
export function createStartMenu({ os, folders = () => namedFolders(os), now = Date.now }: StartMenuDeps) {
  let shortcuts: { at: number; items: StartMenuShortcut[] } | undefined
  let catalog: Promise<StartApp[]> | undefined

  async function readCatalog(): Promise<StartApp[]> {
    const options = { timeoutMs: CATALOG_TIMEOUT_MS, maxBytes: CATALOG_MAX_BYTES }
    const apps = parseCatalog(await toolOutput(os, powerShellPath(), powerShellArgs(PS_START_APPS), options))
    if (apps.length > 0) {
      console.log(
        `[jarn-desktop] win app catalogue: ${apps.length} apps (Coherence "(Mac)" entries excluded)`,
      )
    } else catalog = undefined
    return apps
  }

  return {
    async winStartMenuShortcuts(): Promise<StartMenuShortcut[]> {
      if (shortcuts && now() - shortcuts.at < WIN_START_MENU_TTL_MS) return shortcuts.items
      const items: StartMenuShortcut[] = []
      for (const folder of folders()) items.push(...(await shortcutsIn(folder, FOLDER_LEVELS_MAX)))
      shortcuts = { at: now(), items }
      return items
    },

    /** The first call takes seconds. A non-empty result is cached permanently. */
    winStartAppsCatalog(): Promise<StartApp[]> {
      catalog ??= readCatalog()
      return catalog
    },
  }
}
