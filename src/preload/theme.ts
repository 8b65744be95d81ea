import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

function stampTheme(theme: unknown): void {
  const stamp = () => {
    const root = document.documentElement
    if (root) root.dataset.theme = theme === 'light' ? 'light' : 'dark'
    return root !== null
  }
  if (stamp()) return
  // The bridge begins before the root element is there. Waiting for the whole document would be too late: the
  // page's own scripts read the mark.
  new MutationObserver((_changes, observer) => {
    if (stamp()) observer.disconnect()
  }).observe(document, { childList: true })
}

/** Keeps the root element marked with the theme that the page's styles go by. */
export function followTheme({ invokeOp, onDomainEvent }: IpcClient, bootTheme: unknown): void {
  const { settings } = IPC_DOMAIN
  stampTheme(bootTheme)
  onDomainEvent(settings, 'jarn:themeChanged', stampTheme)
  // A reloaded page has the boot theme again, which may be an old one by now.
  invokeOp(settings, 'jarn:theme:get').then(stampTheme, () => {})
}
