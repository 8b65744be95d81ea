import type { OperatingSystem } from '../../platform/operating-system.ts'

export interface BrowserTabDeps {
  os: Pick<OperatingSystem, 'name'>
  /** The name of the application in front; empty when it can't be told. */
  frontmostApp(): Promise<string>
  /** The address of the browser's front tab, read afresh; empty when it is no browser or can't be read. */
  frontmostBrowserUrl(app: string): Promise<string>
  pressKeyCombo(combo: string): Promise<unknown>
}

/** Closes the browser tab in front when it shows `page`, and never another one. */
export async function closeFrontmostBrowserTab(
  page: string,
  { os, frontmostApp, frontmostBrowserUrl, pressKeyCombo }: BrowserTabDeps,
): Promise<void> {
  if (os.name !== 'darwin') return
  try {
    const app = await frontmostApp()
    const address = app && (await frontmostBrowserUrl(app))
    if (address.split('?')[0] === page) await pressKeyCombo('cmd+w')
  } catch {
    // The page says that it can be closed.
  }
}
