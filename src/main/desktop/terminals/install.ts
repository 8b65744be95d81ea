/*
 * Builds the terminal features from shared parts: one set of process readers, one AppleScript
 * runner and one layout object are made first and then handed to the factories for tabs, ttys and
 * work context. Besides this wiring it adds a start hook, which registers the IPC operation for
 * the work context. Text of a tab comes by two routes, through a script when its tty is known and
 * through accessibility for the front tab.
 */
import { stripVTControlCharacters } from 'node:util'
import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import type { Accessibility } from '../accessibility/install.ts'
import type { Apps } from '../apps/install.ts'
import type { FolderReader } from '../folder-reader.ts'
import type { Helper } from '../helper/install.ts'
import { createLocalFactsReader } from './machines.ts'
import { createProcessReaders } from './processes.ts'
import { createTabGroups, createTerminalSlots } from './tabs/tab-layout.ts'
import { createTermTabs } from './tabs/term-tabs.ts'
import { createTerminalShells } from './tabs/terminal-shells.ts'
import { createShellRunner, createTtyIo, type Osa, selectedTerminalTty, ttyHostOf } from './tabs/tty-io.ts'
import { createWorkContextCache, gatherWorkContext } from './work-context/work-context.ts'

const SESSION_TEXT_MAX = 6000

interface TerminalsDeps {
  platform: Platform
  lifecycle: Lifecycle
  helper: Helper
  apps: Apps
  accessibility: Accessibility
  /** Reads for the work context, which nobody has asked for. */
  folders: { inBackground: FolderReader }
}

/**
 * Derived from the returned object, so a key added there appears here without a second
 * declaration.
 */
export type Terminals = ReturnType<typeof installTerminals>

/** The user's terminal tabs, and the developer work that goes on in them. */
export function installTerminals({
  platform,
  lifecycle,
  helper,
  apps,
  accessibility,
  folders,
}: TerminalsDeps) {
  const { os, messages } = platform
  const processes = createProcessReaders(os)
  const { terminalShells, terminalShellTabs, ttyForegroundState } = createTerminalShells(processes)
  const getActiveWorkContext = createWorkContextCache(() =>
    gatherWorkContext(os, processes, terminalShells, folders.inBackground),
  )

  // Gives null for another system, for accessibility control that is not allowed, for a rejected
  // run and for a non-zero exit code. An empty string is different: the script ran and printed
  // nothing.
  const osa: Osa = async (script, args, timeoutMs, maxBytes) => {
    if (os.name !== 'darwin' || !axControlAllowed()) return null
    // `osascript` takes one source line per `-e`, so two lines become `-e`, first, `-e`, second.
    // What follows them reaches the script's `argv` and is not parsed as source.
    const lines = script.flatMap((line) => ['-e', line])
    const result = await os
      .run('/usr/bin/osascript', [...lines, ...args], { timeoutMs, maxBytes })
      .catch(() => null)
    return result?.code === 0 ? result.stdout : null
  }
  const layout = { os, runHelper: helper.runHelper, axControlAllowed }
  const termTabs = createTermTabs({
    home: os.homeFolder,
    osa,
    processes,
    runningApps: apps.runningAppsDetailed,
    isAutomationDecided: apps.isAutomationDecided,
    frontAppName: async () => (await apps.getFrontmostAppInfo({ quiet: true })).name,
    tabGroups: createTabGroups(layout),
    terminalShells,
  })
  const ttyIo = createTtyIo(osa)
  const frontTerminalText = async (app: string) => (await accessibility.getTerminalText(app)).text

  /** The end of a tab's text. Without a tty it is the text of the application's front tab. */
  async function sessionText({ app, tty, sessionId }: { app: string; tty?: string; sessionId?: string }) {
    // A session that is known but has no tty can't be matched to a tab. The front tab might show
    // another session, so its text must not stand in.
    if (!tty && sessionId) return null
    // Control sequences go before the cut, so they use up none of the 6000 characters and can't be
    // split by it. Text that is blank after trimming becomes null.
    const text = tty ? await ttyIo.text(tty, app) : await frontTerminalText(app)
    return (
      stripVTControlCharacters(text ?? '')
        .trimEnd()
        .slice(-SESSION_TEXT_MAX) || null
    )
  }

  lifecycle.onStart('terminals', () => {
    // Restoring a workspace asks which terminals are open now, so the cache would mislead it.
    registerDomainOp(messages, IPC_DOMAIN.workspaces, 'jarn:getWorkContext', { callers: TASK_PAGES }, () =>
      getActiveWorkContext({ fresh: true }),
    )
  })
  return {
    processes,
    getActiveWorkContext,
    terminalShellTabs,
    ttyForegroundState,
    ...termTabs,
    terminalSlots: createTerminalSlots(layout),
    osa,
    ttyIo,
    // The body calls the imported function and not itself, because a key of an object literal
    // creates no binding.
    selectedTerminalTty: (app: string) => selectedTerminalTty(osa, app),
    runInShellTab: createShellRunner({
      osa,
      ttyForegroundState,
      // Asks for a fresh list, since an older one could still name a terminal that has quit.
      isRunning: async (host) =>
        (await apps.runningAppsDetailed({ fresh: true })).some(({ name }) => ttyHostOf(name) === host),
    }),
    frontTerminalText,
    sessionText,
    readLocalFacts: createLocalFactsReader(os),
  }
}
