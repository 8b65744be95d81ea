import type { Application } from '../../platform/application.ts'
import type { OperatingSystem } from '../../platform/operating-system.ts'
import { toolSucceeds } from '../../platform/tool-output.ts'
import type { AppWindow, Windows } from '../../platform/windows.ts'
import { type ArgumentsOf, type ConnectorsEvents, IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { createAppActivity } from '../lifecycle/app-activity.ts'

const OPEN_TIMEOUT_MS = 5000

interface LocalAccessHooksDeps<GrantedEvent> {
  os: Pick<OperatingSystem, 'name' | 'run'>
  application: Pick<Application, 'on'>
  windows: Pick<Windows, 'all'>
  /** The user's choice to let Jarn read messages; null without local sources. */
  readMessagesChoice(): { on: boolean } | null
  getCharacterWindow(): AppWindow | null
  /** The event that announces a grant. */
  grantedEvent: GrantedEvent
}

/** The shell hooks for access to calendars, reminders, contacts and messages. */
export function createLocalAccessHooks<Ev extends keyof ConnectorsEvents & string>(
  deps: LocalAccessHooksDeps<Ev>,
) {
  const { os } = deps
  return {
    /** Whether the page of System Settings opened. */
    async openSettings(address: string): Promise<boolean> {
      if (os.name !== 'darwin') return false
      return toolSucceeds(os, '/usr/bin/open', [address], { timeoutMs: OPEN_TIMEOUT_MS })
    },
    messagesRead: () => ({ enabled: deps.readMessagesChoice()?.on === true }),
    send: (...event: ArgumentsOf<ConnectorsEvents[Ev]>) =>
      emitDomainEvent(deps.getCharacterWindow(), IPC_DOMAIN.connectors, deps.grantedEvent, ...event),
    onAppActive: createAppActivity(deps),
  }
}
