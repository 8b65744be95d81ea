/*
 * Connects the access flow to the operating system and to Jarn's windows. `createShellHooks`
 * returns three functions: one opens a Settings page, one sends the granted event to the character
 * window, and one subscribes to the user's return to the application.
 */
import type { Application } from '../../../../platform/application.ts'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { toolSucceeds } from '../../../../platform/tool-output.ts'
import type { AppWindow, Windows } from '../../../../platform/windows.ts'
import type { LocalAccessSource } from '../../../../shared/connectors/local-access.ts'
import { CONNECTORS_IPC } from '../../../../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../../../ipc/domain-events.ts'
import { createAppActivity } from '../../../lifecycle/app-activity.ts'

/**
 * Limits how long the open command may take, so that a stuck one can't hold up the caller's
 * answer.
 */
const OPEN_TIMEOUT_MS = 5000

interface ShellHooksDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  application: Pick<Application, 'on'>
  windows: Pick<Windows, 'all'>
  getCharacterWindow(): AppWindow | null
}

/** What getting an access needs of the system and of Jarn's windows. */
export function createShellHooks(deps: ShellHooksDeps) {
  const { os, getCharacterWindow } = deps
  return {
    /** Returns whether the page of System Settings opened. */
    async openSettings(address: string): Promise<boolean> {
      // Other platforms get false before any command runs, which the caller treats like a page
      // that failed to open.
      if (os.name !== 'darwin') return false
      return toolSucceeds(os, '/usr/bin/open', [address], { timeoutMs: OPEN_TIMEOUT_MS })
    },
    // The window is looked up on each send, so an event goes to the one that exists then, not the
    // one at creation.
    send: (event: { source: LocalAccessSource }) =>
      emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.connectors, CONNECTORS_IPC.accessGranted, event),
    onAppActive: createAppActivity(deps),
  }
}
