import { realpath } from 'node:fs/promises'
import { relative } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type { BrowserContext, Page, Route } from 'playwright-core'
import { isInside } from '../is-inside.ts'
import type { ProjectPaths } from '../worker/tools/project-paths.ts'

const isFile = ({ protocol }: URL): boolean => protocol === 'file:'

export type OwnFiles = ReturnType<typeof createOwnFiles>

/** Lets the pages of a task show the files of the task's folder, and no other file of this computer. */
export function createOwnFiles(root: string, paths: Pick<ProjectPaths, 'pathFor'>) {
  async function pathOf(address: string): Promise<string> {
    const path = fileURLToPath(address)
    const folder = [root, await realpath(root)].find((each) => isInside(each, path))
    const own = folder === undefined ? path : relative(folder, path)
    const { absolute, display } = await paths.pathFor(own)
    if (!display) throw new Error('The folder itself is no page.')
    return absolute
  }

  async function answer(route: Route): Promise<void> {
    const isOwn = await pathOf(route.request().url()).then(
      () => true,
      () => false,
    )
    await (isOwn ? route.continue() : route.abort('accessdenied')).catch(() => {})
  }

  return {
    /** Returns the address of the file that the worker may open. Rejects with a sentence for the worker. */
    async addressOf(address: URL): Promise<string> {
      const path = await pathOf(address.href).catch(() => {
        throw new Error(
          `A file:// page opens only from your own folder (${root}); open the copy there by its name.`,
        )
      })
      return pathToFileURL(path).href + address.hash
    },

    /**
     * Checks every file that a page asks for: a frame, a picture or a link could name any. Pages of the web get no files at
     * all, so this is needed only once a file is open. `owns` tells the task's pages in a browser that other tasks use too.
     */
    async guard(context: BrowserContext, owns?: (page: Page) => boolean): Promise<void> {
      await context.route(isFile, async (route) => {
        if (!owns) return answer(route)
        let page: Page
        try {
          page = route.request().frame().page()
        } catch {
          // The first request of a new window. Nobody knows yet whose it is.
          return route.abort('accessdenied')
        }
        return owns(page) ? answer(route) : route.fallback()
      })
    },
  }
}
