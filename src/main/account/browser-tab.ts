import type { OperatingSystem } from '../../platform/operating-system.ts'

export interface BrowserTabDeps {
  os: Pick<OperatingSystem, 'name'>
  /** The address that the application in front shows; empty when it shows none or can't be read. */
  frontPageAddress(): Promise<string>
  pressKeyComboOpen(combo: string): Promise<unknown>
}

/** Closes the browser tab in front when it shows `page`, and never another one. */
export async function closeFrontmostBrowserTab(
  page: string,
  { os, frontPageAddress, pressKeyComboOpen }: BrowserTabDeps,
): Promise<void> {
  if (os.name !== 'darwin') return
  try {
    const address = await frontPageAddress()
    if (address.split('?')[0] === page) await pressKeyComboOpen('cmd+w')
  } catch {
    // The page itself tells the user that it can be closed.
  }
}
