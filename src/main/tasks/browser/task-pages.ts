import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import type { ConsoleMessage, Dialog, Download, Page, Request } from 'playwright-core'
import type { TaskResource } from '../../../shared/tasks/task.ts'
import { oneLine } from '../../../shared/util/one-line.ts'

const PAGES_MAX = 8
const ERRORS_MAX = 40
const ERROR_CHARS = 300
const TITLE_CHARS = 200
const RESTARTED =
  "Jarn's browser restarted since that page was opened, so it is gone. Open the page again; sign-ins are kept."
const UNKNOWN = 'Choose an open page ID owned by this task.'

/** A page that the task has opened, or that one of its pages has. */
export interface TaskPage {
  id: string
  page: Page
  dialog?: Dialog
  /** What went wrong in the page, oldest first. */
  errors: string[]
  /** Grows with each use of any page. */
  lastUsed: number
}

interface TaskPagesDeps {
  /** Takes the pages' downloads. */
  artifactsFolder: string
  onChange(): void
}

/** The pages of one task. Closed ones stay in the list until `clear`. */
export function createTaskPages({ artifactsFolder, onChange }: TaskPagesDeps) {
  const pages = new Map<string, TaskPage>()
  const downloads: string[] = []
  let uses = 0
  /** The browser ended while pages were open. */
  let wasRestarted = false
  const open = () => [...pages.values()].filter(({ page }) => !page.isClosed())

  function follow(entry: TaskPage): void {
    const { page, errors } = entry
    function failed(line: string): void {
      const text = oneLine(line, ERROR_CHARS)
      if (text && errors.length < ERRORS_MAX) errors.push(text)
    }
    page.on('console', (message: ConsoleMessage) => {
      if (['error', 'warning'].includes(message.type())) failed(`${message.type()}: ${message.text()}`)
    })
    page.on('pageerror', ({ message }) => failed(`pageerror: ${message}`))
    page.on('requestfailed', (request: Request) =>
      failed(`requestfailed: ${request.url()} (${request.failure()?.errorText ?? 'failed'})`),
    )
    page.on('response', (response) => {
      if (response.status() >= 400) failed(`http ${response.status()}: ${response.url()}`)
    })
    page.on('dialog', (dialog: Dialog) => {
      entry.dialog = dialog
      onChange()
    })
    page.on('download', (download: Download) => void keep(download).catch(() => {}))
    page.on('close', onChange)
    page.on('framenavigated', onChange)
  }

  async function keep(download: Download): Promise<void> {
    const name = download.suggestedFilename().replace(/[^\w.-]/g, '_')
    const path = join(artifactsFolder, `${randomUUID()}-${name}`)
    await download.saveAs(path)
    downloads.push(path)
    onChange()
  }

  return {
    /** The paths of all downloaded files. */
    downloads: downloads as readonly string[],

    /** Returns undefined for a page too many, which is closed at once. */
    register(page: Page): TaskPage | undefined {
      const known = [...pages.values()].find((entry) => entry.page === page)
      if (known) return known
      if (open().length >= PAGES_MAX) {
        void page.close().catch(() => {})
        return undefined
      }
      const entry: TaskPage = { id: randomUUID(), page, errors: [], lastUsed: ++uses }
      pages.set(entry.id, entry)
      follow(entry)
      onChange()
      return entry
    },

    /** Throws a sentence for the worker. */
    get(id: unknown): TaskPage {
      const entry = typeof id === 'string' ? pages.get(id) : undefined
      if (!entry || entry.page.isClosed()) throw new Error(wasRestarted ? RESTARTED : UNKNOWN)
      entry.lastUsed = ++uses
      return entry
    },

    has: (id: string): boolean => pages.has(id),
    owns: (page: Page): boolean => [...pages.values()].some((entry) => entry.page === page),

    /** Closes the page that was used the longest ago when there is no room for another. Returns its id. */
    async closeStalest(): Promise<string | undefined> {
      const all = open().sort((a, b) => a.lastUsed - b.lastUsed)
      if (all.length < PAGES_MAX) return undefined
      const stalest = all.find(({ dialog }) => !dialog) ?? all[0]!
      await stalest.page.close()
      return stalest.id
    },

    list: (): TaskResource[] =>
      [...pages.values()].map(({ id, page, dialog }) => ({
        id,
        kind: 'browser',
        title: dialog ? `Dialog: ${dialog.message().slice(0, TITLE_CHARS)}` : 'Jarn browser',
        status: page.isClosed() ? 'stopped' : 'running',
        url: page.url(),
      })),

    newest: (): TaskPage | undefined => open().at(-1),
    latestUsed: (): TaskPage | undefined => open().sort((a, b) => b.lastUsed - a.lastUsed)[0],

    restarted(): void {
      wasRestarted = true
      onChange()
    },

    async closeAll(): Promise<void> {
      await Promise.allSettled(open().map(({ page }) => page.close()))
    },

    clear: (): void => pages.clear(),
  }
}
