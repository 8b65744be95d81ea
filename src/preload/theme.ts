import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

function stampTheme(theme: unknown): void {
  const stamp = () => {
    const root = document.documentElement
    if (root) root.dataset.theme = theme === 'light' ? 'light' : 'dark'
    return root !== null
  }
  if (stamp()) return
  // The bridge starts before the root element exists. Waiting for the whole document would be too late,
  // because the page's scripts read the attribute.
  new MutationObserver((_changes, observer) => {
    if (stamp()) observer.disconnect()
  }).observe(document, { childList: true })
}

/** Keeps the root element's theme attribute current. */
export function followTheme({ invokeOp, onDomainEvent }: IpcClient, bootTheme: unknown): void {
  const { settings } = IPC_DOMAIN
  stampTheme(bootTheme)
  onDomainEvent(settings, 'jarn:themeChanged', stampTheme)
  // A reloaded page starts with the boot theme, which may be out of date.
  invokeOp(settings, 'jarn:theme:get').then(stampTheme, () => {})
}
