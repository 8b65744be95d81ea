import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** What is installed and what is open on the user's desktop. */
export function desktopMembers({ invokeOp }: IpcClient) {
  const { workspaces } = IPC_DOMAIN
  return {
    desktopInventory: () => invokeOp(workspaces, 'jarn:desktopInventory'),
    openBrowserTabs: () => invokeOp(workspaces, 'jarn:openBrowserTabs'),
    /** The page that the browser in front shows; empty when no browser is. */
    frontmostBrowserUrl: () => invokeOp(workspaces, 'jarn:frontmostBrowserUrl'),
    installedApps: () => invokeOp(workspaces, 'jarn:installedApps'),
    /** The application that an ask names, with a picture of its window unless it is only a peek. */
    namedAppWindow: (ask: string, options?: { peek?: boolean }) =>
      invokeOp(workspaces, 'jarn:namedAppWindow', ask, options),
  }
}
