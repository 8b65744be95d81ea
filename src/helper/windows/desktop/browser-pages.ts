import type { Elements } from '../../program/back.ts'
import type { Command } from '../../program/commands/command.ts'
import type { OpenWindows } from './open-windows.ts'
import type { Processes } from './processes.ts'

const BROWSERS = ['arc', 'brave', 'chrome', 'chromium', 'firefox', 'msedge', 'opera', 'vivaldi']
const READ_MS = 1000

interface BrowserPagesDeps {
  openWindows: Pick<OpenWindows, 'list' | 'front'>
  processes: Pick<Processes, 'programOf'>
  elements: Pick<Elements, 'dump'>
}

/** Reads from a window's elements which page it shows. */
export function createBrowserPageCommands({ openWindows, processes, elements }: BrowserPagesDeps) {
  async function pageOf(window: number, signal: AbortSignal): Promise<string> {
    const asked = { window, focusedWindow: true, budgetMs: READ_MS }
    const read = await elements.dump(asked, signal).catch(() => undefined)
    return read?.elements.find(({ tag }) => tag === 'webarea')?.url ?? ''
  }

  return {
    url: async ({ signal }) => ({ ok: true, url: await pageOf(openWindows.front(), signal) }),
    async browserurls({ signal }) {
      const pages = []
      for (const { id, pid, minimized } of openWindows.list()) {
        const { name, exe } = processes.programOf(pid)
        if (minimized || !BROWSERS.includes(exe.toLowerCase().replace(/\.exe$/, ''))) continue
        pages.push({ app: name, url: await pageOf(id, signal) })
      }
      return pages.filter(({ url }) => url)
    },
  } satisfies Record<string, Command>
}
