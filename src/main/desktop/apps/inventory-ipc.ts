import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { DesktopInventory, OpenBrowserTab } from '../../../shared/ipc/desktop.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { emptyInventory } from './desktop-inventory.ts'
import { type NamedAppWindowDeps, namedAppWindowHandler } from './named-app-window.ts'

const fromTask = { callers: TASK_PAGES }

interface InventoryIpcDeps extends NamedAppWindowDeps {
  messages: MessageEndpoint
  desktopInventory(): Promise<DesktopInventory>
  openBrowserTabs(): Promise<OpenBrowserTab[]>
  frontmostBrowserUrl(app: string): Promise<string>
}

/** Registers the ops that list what is installed and what is open on the desktop. */
export function registerInventoryIpc(deps: InventoryIpcDeps): void {
  const { messages, os } = deps
  const { workspaces } = IPC_DOMAIN
  registerDomainOp(messages, workspaces, 'jarn:desktopInventory', fromTask, () =>
    deps.desktopInventory().catch(() => emptyInventory(os.name, 'inventory-failed')),
  )
  registerDomainOp(messages, workspaces, 'jarn:openBrowserTabs', fromTask, () => deps.openBrowserTabs())
  registerDomainOp(messages, workspaces, 'jarn:frontmostBrowserUrl', fromTask, async () => {
    const { name } = await deps.getFrontmostAppInfo({ quiet: true })
    return deps.frontmostBrowserUrl(name)
  })
  registerDomainOp(messages, workspaces, 'jarn:installedApps', fromTask, () => deps.installedApps())
  registerDomainOp(messages, workspaces, 'jarn:namedAppWindow', fromTask, namedAppWindowHandler(deps))
}
