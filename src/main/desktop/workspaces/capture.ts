/*
 * Turns what is open on the desktop into a saved workspace, and can tell beforehand which
 * applications a save would take. Both paths read the system in parallel and pass the readings
 * through one selection step, the preview without a choice of applications. A save also narrows
 * tabs and terminals to that choice, then looks for a workspace of the same name, whose identity
 * it keeps, and writes one row. Between calls, state lives only in the store.
 */
import { randomUUID } from 'node:crypto'
import type { OpenBrowserTab } from '../../../shared/ipc/desktop.ts'
import type { DisplayIdentity } from '../../../shared/ipc/windows.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { sanitizeWorkspaceUrl } from '../../../shared/workspaces/address.ts'
import {
  cleanTerminalCommand,
  isTerminalApp,
  safeAbsoluteDir,
  terminalAppOf,
} from '../../../shared/workspaces/terminals.ts'
import {
  type AppKey,
  MAX_NAME_LEN,
  MAX_TABS,
  MAX_TERMINALS,
  type SavedWorkspace,
  type WorkspaceReply,
  type WorkspaceTab,
  type WorkspaceTerminal,
} from '../../../shared/workspaces/workspaces.ts'
import { isSameName } from '../apps/app-names.ts'
import { canonicalBrowserApp } from '../focus/browsers.ts'
import type { RunningApp } from '../focus/running-apps.ts'
import type { WindowFrame } from '../windows/window-frames.ts'
import { appKeyOf, canonicalApp, framesByPid, type SelectedApp, selectWorkspaceApps } from './select-apps.ts'
import { toSavedWindows, toWorkspaceDisplay } from './workspace-records.ts'
import type { WorkspaceStore } from './workspace-store.ts'

/** A terminal that is open now, with what runs in it. */
export interface OpenTerminal {
  app: string
  cwd: string
  command: string
}

export interface CaptureDeps {
  store: WorkspaceStore
  runningAppsDetailed(): Promise<RunningApp[]>
  listWindowFrames(): Promise<WindowFrame[]>
  currentDisplayIdentities(): Promise<DisplayIdentity[]>
  /** The page that each window of a browser shows. */
  openBrowserTabs(): Promise<OpenBrowserTab[]>
  getActiveWorkContext(options?: { fresh?: boolean }): Promise<{ terminals: readonly OpenTerminal[] }>
  isJunkApp(name: string, bundle: string): boolean
}

/** An address of this length was truncated by its reader. */
const CUT_URL_LENGTH = 300

/**
 * A reading that rejects becomes an empty list, so one broken source costs its own part of the
 * workspace and doesn't reject the whole Promise.all.
 */
const orNone = <Item>(read: Promise<Item[]>): Promise<Item[]> => read.catch(() => [])

/** Captures what is open as a new workspace. */
export function createCapture(deps: CaptureDeps) {
  const { store, runningAppsDetailed, listWindowFrames, currentDisplayIdentities, openBrowserTabs } = deps
  const { getActiveWorkContext, isJunkApp } = deps

  // A save asks for a fresh reading, the preview doesn't. A rejection counts as no open terminals.
  const openTerminals = (fresh: boolean) =>
    getActiveWorkContext({ fresh }).then(
      ({ terminals }) => terminals,
      () => [],
    )

  function select(
    running: RunningApp[],
    frames: WindowFrame[],
    terminals: readonly OpenTerminal[],
    chosen: ReadonlySet<AppKey>,
  ): SelectedApp[] {
    // A failed reading of the frames looks the same here as no frames at all: geometryCaptured is
    // false for both.
    return selectWorkspaceApps({
      running,
      isJunkApp,
      chosen,
      frames: framesByPid(frames),
      geometryCaptured: frames.length > 0,
      terminalsInUse: new Set(terminals.map(({ app }) => terminalAppOf(app).toLowerCase())),
    })
  }

  // An empty choice means no filter. The key joins browser and address, so a page open in two
  // windows of one browser is saved once, but in two browsers twice. The limit applies after that,
  // so duplicates take no places.
  function tabsOf(open: readonly OpenBrowserTab[], chosen: ReadonlySet<AppKey>): WorkspaceTab[] {
    const tabs = new Map<string, WorkspaceTab>()
    for (const { browser, url } of open) {
      // The longest address that passes has 299 characters; a truncated one would open a different
      // page.
      const kept = url.length < CUT_URL_LENGTH && sanitizeWorkspaceUrl(url)
      if (kept && (chosen.size === 0 || chosen.has(appKeyOf(browser))))
        tabs.set(`${appKeyOf(browser)}\n${kept}`, { browser: canonicalApp(browser), url: kept })
    }
    return [...tabs.values()].slice(0, MAX_TABS)
  }

  // Terminals are duplicates only when application, directory and command all agree. One whose
  // directory fails the check is left out, whatever runs in it.
  function terminalsOf(open: readonly OpenTerminal[], chosen: ReadonlySet<AppKey>): WorkspaceTerminal[] {
    const terminals = new Map<string, WorkspaceTerminal>()
    for (const terminal of open) {
      const app = terminalAppOf(terminal.app)
      const command = cleanTerminalCommand(terminal.command)
      const { cwd } = terminal
      if (safeAbsoluteDir(cwd) && (chosen.size === 0 || chosen.has(app.toLowerCase())))
        terminals.set([app, cwd, command].join('\n'), { app, cwd, command })
    }
    return [...terminals.values()].slice(0, MAX_TERMINALS)
  }

  return {
    /** The names of the applications that a save would take now. */
    async previewWorkspaceApps(): Promise<string[]> {
      const [running, frames, terminals] = await Promise.all([
        orNone(runningAppsDetailed()),
        orNone(listWindowFrames()),
        openTerminals(false),
      ])
      return select(running, frames, terminals, new Set()).map(({ name }) => name)
    },

    /** Saves what is open; a workspace of that name is replaced. */
    async saveWorkspace(given: string, apps: readonly AppKey[] = []): Promise<WorkspaceReply> {
      const name = oneLine(given, MAX_NAME_LEN)
      if (!name) return { ok: false, error: 'no name' }
      const chosen = new Set(apps.map(appKeyOf))
      // The displays have no fallback here, so their reader must not reject.
      const [running, frames, terminals, displays, tabs] = await Promise.all([
        orNone(runningAppsDetailed()),
        orNone(listWindowFrames()),
        openTerminals(true),
        currentDisplayIdentities(),
        orNone(openBrowserTabs()),
      ])
      // The browser test comes first, so an application that passed both would be saved as a
      // browser.
      const captured: Pick<SavedWorkspace, 'apps' | 'tabs' | 'terminals' | 'geometryCaptured' | 'displays'> =
        {
          apps: select(running, frames, terminals, chosen).map(({ name: app, bundle, windows }) => ({
            name: app,
            bundle,
            role: canonicalBrowserApp(app) ? 'browser' : isTerminalApp(app) ? 'terminal' : 'app',
            windows: toSavedWindows(windows, displays),
          })),
          tabs: tabsOf(tabs, chosen),
          terminals: terminalsOf(terminals, chosen),
          geometryCaptured: frames.length > 0,
          displays: displays.map(toWorkspaceDisplay),
        }

      // Nothing is awaited from here to the write, so no other save in this process can come
      // between lookup and write.
      const before = store.readAll().find((workspace) => isSameName(workspace.name, name))
      const isEmpty = captured.apps.length + captured.tabs.length + captured.terminals.length === 0
      // Keeps a good workspace from being overwritten with nothing, for instance after failed
      // readings. Under a new name an empty workspace is still saved.
      if (before && isEmpty) return { ok: false, error: 'nothing open' }
      const now = Date.now()
      const { id, createdAt } = before ?? { id: randomUUID(), createdAt: now }
      // The raw row goes first: its other fields survive, while those captured now replace the old
      // ones.
      const workspace = { ...store.findRawRow(id), id, name, createdAt, updatedAt: now, ...captured }
      return store.writeRow(workspace) ? { ok: true, workspace } : { ok: false, error: 'store write failed' }
    },
  }
}
