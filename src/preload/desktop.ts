import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** What is installed and what is open on the user's desktop. */
export function desktopMembers({ invokeOp }: IpcClient) {
  const { workspaces } = IPC_DOMAIN
  return {
    desktopInventory: () => invokeOp(workspaces, 'jarn:desktopInventory'),
    openBrowserTabs: () => invokeOp(workspaces, 'jarn:openBrowserTabs'),
    /** Returns the address of the front browser's page, or an empty string when no browser is in front. */
    frontmostBrowserUrl: () => invokeOp(workspaces, 'jarn:frontmostBrowserUrl'),
    getWorkContext: () => invokeOp(workspaces, 'jarn:getWorkContext'),
    installedApps: () => invokeOp(workspaces, 'jarn:installedApps'),
    /** Finds the application that an ask names. The result includes a picture of its window unless `peek` is set. */
    namedAppWindow: (ask: string, options?: { peek?: boolean }) =>
      invokeOp(workspaces, 'jarn:namedAppWindow', ask, options),
  }
}
