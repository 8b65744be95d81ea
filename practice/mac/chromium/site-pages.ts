import type { PageDialog } from '../apps/browser/calls.ts'
import type { DevTools } from './devtools.ts'
import type { ScreenPage } from './screen-page.ts'

const DIALOG_PATH = '/.page-dialog'

/**
 * Runs in every page of a site, as its source text. Chromium's own dialogs would block the whole screen, so a
 * page waits for a synchronous request instead, which the Mac answers once the person has.
 */
function replaceDialogs(path: string) {
  const ask = (kind: PageDialog['kind'], message: unknown = '', text: unknown = ''): string | null => {
    const request = new XMLHttpRequest()
    const query = new URLSearchParams({ kind, message: String(message), text: String(text) })
    request.open('GET', `${location.origin}${path}?${query}`, false)
    request.send()
    return JSON.parse(request.responseText)
  }
  window.alert = (message) => void ask('alert', message)
  window.confirm = (message) => ask('confirm', message) !== null
  window.prompt = (message, text) => ask('prompt', message, text)
}

/** The pages in the practice browser's tabs, and the frames inside them. */
export function createSitePages(devtools: DevTools, screen: ScreenPage) {
  /** By session: its own frame, and the frame of the tab that it lies in. */
  const pages = new Map<string, { frameId: string; tabFrameId: string }>()
  const tabFrames = new Map<number, string>()

  async function frameOfTab(tab: number): Promise<string | undefined> {
    if (!tabFrames.has(tab)) {
      const expression = `document.querySelector('iframe[data-tab="${tab}"]')`
      const { objectId } = (await devtools.send('Runtime.evaluate', { expression }, screen.session)).result
      if (objectId)
        tabFrames.set(
          tab,
          (await devtools.send('DOM.describeNode', { objectId }, screen.session)).node.frameId,
        )
    }
    return tabFrames.get(tab)
  }

  async function answerDialog(tabFrameId: string, { host, searchParams }: URL): Promise<string | null> {
    const dialog = { ...Object.fromEntries(searchParams), host } as PageDialog
    const { windows } = await screen.call('browserState')
    for (const { id } of windows.flatMap(({ tabs }) => tabs))
      if ((await frameOfTab(id)) === tabFrameId) return screen.call('showPageDialog', { ...dialog, tab: id })
    return null
  }

  devtools.on('Fetch.requestPaused', async ({ requestId, request }, session) => {
    const page = pages.get(session ?? '')
    if (!page) return
    const answer = await answerDialog(page.tabFrameId, new URL(request.url)).catch(() => null)
    const body = Buffer.from(JSON.stringify(answer)).toString('base64')
    devtools.tell('Fetch.fulfillRequest', { requestId, responseCode: 200, body }, session)
  })

  return {
    /** Call before the session's document starts. */
    watch(session: string, frameId: string, parent: string): void {
      pages.set(session, { frameId, tabFrameId: pages.get(parent)?.tabFrameId ?? frameId })
      const source = `(${replaceDialogs})('${DIALOG_PATH}')`
      devtools.tell('Page.addScriptToEvaluateOnNewDocument', { source }, session)
      devtools.tell('Fetch.enable', { patterns: [{ urlPattern: `*${DIALOG_PATH}*` }] }, session)
      const frames = {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }],
      }
      devtools.tell('Target.setAutoAttach', frames, session)
    },
    leave: (session: string) => void pages.delete(session),

    /** As in a real Chromium browser, the script runs in a world of its own that lasts as long as the document. */
    async runInTab(tab: number, script: string): Promise<unknown> {
      const [frameId, geometry] = await Promise.all([frameOfTab(tab), screen.call('tabGeometry', { tab })])
      // A blank page lives in the screen's own process.
      const [session = screen.session] = [...pages].find(([, page]) => page.frameId === frameId) ?? []
      const world = await devtools.send(
        'Page.createIsolatedWorld',
        { frameId, worldName: 'apple-events' },
        session,
      )
      const expression = `Object.assign(window, ${JSON.stringify(geometry)}), void 0;\n${script}`
      const evaluation = { expression, contextId: world.executionContextId, returnByValue: true }
      return (await devtools.send('Runtime.evaluate', evaluation, session)).result.value
    },
  }
}
