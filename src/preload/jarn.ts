import type { PageEndpoint } from '../platform/page-endpoint.ts'
import { IPC_DOMAIN } from '../shared/ipc.ts'
import type { Theme } from '../shared/ipc-settings.ts'
import { accountMembers } from './account.ts'
import { backendMembers } from './backend.ts'
import type { IpcClient } from './client.ts'
import { diagnosticsMembers } from './diagnostics.ts'

export function createJarn(client: IpcClient, platform: PageEndpoint['systemName']) {
  const { invoke, invokeOp, onDomainEvent } = client
  const { loop, settings } = IPC_DOMAIN
  return {
    platform,
    ...accountMembers(client),
    ...backendMembers(client),
    ...diagnosticsMembers(client),

    /** Null until the user first picks one. */
    getTheme: () => invokeOp(settings, 'jarn:theme:get'),
    setTheme: (theme: Theme) => invokeOp(settings, 'jarn:theme:set', theme),
    onThemeChanged: (callback: (theme: Theme) => void) =>
      onDomainEvent(settings, 'jarn:themeChanged', callback),

    frontmostApp: () => invoke('jarn:frontmostApp'),
    frontmostAppInfo: () => invokeOp(loop, 'jarn:frontmostAppInfo'),
    prepareInput: (intent: string) => invoke('jarn:prepareInput', intent),
    getAppIcon: (key: string) => invokeOp(loop, 'jarn:appIcon', key),
  }
}
