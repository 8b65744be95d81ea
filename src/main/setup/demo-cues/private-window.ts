import { existsSync } from 'node:fs'
import { canonicalBrowserApp } from '../../desktop/focus/browsers.ts'
import { type DemoDesktop, log, warn } from './demo-desktop.ts'

const PRIVATE_OPEN_HANDOFF_MS = 1500

/** The browsers that open a private window from the command line, by canonical name. */
const PRIVATE_WINDOW_BROWSERS: Record<string, { executable: string; flag: string }> = {
  'Google Chrome': { executable: 'Google Chrome', flag: '--incognito' },
  'Brave Browser': { executable: 'Brave Browser', flag: '--incognito' },
  Chromium: { executable: 'Chromium', flag: '--incognito' },
}

export interface PrivateOpener {
  app: string
  open(address: string): Promise<boolean>
}

/** Returns null for a browser whose private window can't be opened this way. */
export function privateOpenerFor({ os }: DemoDesktop, browser: string): PrivateOpener | null {
  const app = canonicalBrowserApp(browser)
  const row = PRIVATE_WINDOW_BROWSERS[app]
  if (os.name !== 'darwin' || !row) return null
  const executable = ['/Applications', os.path.join(os.homeFolder, 'Applications')]
    .map((folder) => os.path.join(folder, `${app}.app`, 'Contents', 'MacOS', row.executable))
    .find((file) => existsSync(file))
  if (!executable) {
    log(
      `replit: ${JSON.stringify(app)} takes ${row.flag} but its binary is not in /Applications or ~/Applications — using an ordinary tab`,
    )
    return null
  }
  return {
    app,
    /** A browser that runs already gets the address and this process ends; otherwise it becomes the browser. */
    open: (address) =>
      new Promise((resolve) => {
        const child = os.spawn(executable, [row.flag, address], { detached: true, stdio: 'ignore' })
        child.unref()
        const handedOver = setTimeout(resolve, PRIVATE_OPEN_HANDOFF_MS, true)
        function settle(problem: string | undefined) {
          clearTimeout(handedOver)
          if (problem) warn(`${app} ${row!.flag} window FAILED: ${problem}`)
          resolve(!problem)
        }
        child.once('error', ({ message }) => settle(message))
        child.once('exit', (code) => settle(code === 0 ? undefined : `exit code ${code}`))
      }),
  }
}
