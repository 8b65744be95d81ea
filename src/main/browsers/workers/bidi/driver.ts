/*
 * Opens a background window in a running Firefox and returns the driver through which a page
 * session works in it. Every tab that `create` makes goes into the set `made`, and the driver's
 * list, new tabs and final close all start from that set, so tabs of the user's are left out. Tabs
 * are told apart by object identity, while `context` is the id that Firefox knows. Failures of a
 * page operation reach the caller as a `BrowserRefusal`.
 */
import { writeFile } from 'node:fs/promises'
import type { BrowsingContext, Script } from 'webdriver-bidi-protocol'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { type LaunchedFirefox, topContexts } from '../../launch/user-firefox.ts'
import { BrowserRefusal, type TabDriver, type WorkerTab } from '../contract.ts'
import { MAYBE_ACTED } from '../lines.ts'

const MESSAGE_CHARS = 120
const TAB_GONE = 'That tab or the worker window is gone. Use browser list.'

interface BidiTab extends WorkerTab {
  context: string
}

/**
 * Returns the refusal instead of throwing it, so that `evaluate` can treat it like the one for
 * elapsed time. A timeout gets its own sentence because the script may already have run.
 */
function scriptRefusal(error: unknown): BrowserRefusal {
  const message = messageOf(error)
  if (/no such (?:frame|context)|disconnected|closed/i.test(message)) return new BrowserRefusal(TAB_GONE)
  if (/timeout/i.test(message)) return new BrowserRefusal(MAYBE_ACTED)
  return new BrowserRefusal(`The page script failed (${message.slice(0, MESSAGE_CHARS)}).`)
}

/** Opens a window for a worker in the Firefox that Jarn has started, and drives its tabs over WebDriver BiDi. */
export async function openFirefoxBidiWindow(
  { app, socket }: LaunchedFirefox,
  workerId: string,
): Promise<TabDriver<BidiTab>> {
  const made = new Set<BidiTab>()

  async function create(
    params: Partial<BrowsingContext.CreateParameters>,
    failure = 'The browser did not make the tab.',
  ): Promise<BidiTab> {
    const { context } = await socket.send<BrowsingContext.CreateResult>('browsingContext.create', {
      background: true,
      ...params,
    })
    if (typeof context !== 'string') throw new BrowserRefusal(failure)
    const tab = { context }
    made.add(tab)
    return tab
  }

  async function closeTab(tab: BidiTab): Promise<void> {
    // Forgotten first, so the tab leaves the set even when Firefox can't close it.
    made.delete(tab)
    await socket.send('browsingContext.close', { context: tab.context }).catch(() => {})
  }

  const firstTab = await create({ type: 'window' }, 'Firefox did not make the window.')
  return {
    window: { app, family: 'firefox', pid: 0, windowId: 0 },
    firstTab,
    pictureType: 'png',

    async listTabs() {
      const contexts = await topContexts(socket).catch((error) => {
        throw new BrowserRefusal(`The tabs could not be read (${messageOf(error).slice(0, MESSAGE_CHARS)}).`)
      })
      const urls = new Map(contexts.map(({ context, url }) => [context, url]))
      // Reached only after a successful read: a failed one throws above and leaves `made` whole.
      // With a and b made and only b still open, a is dropped here, which is why each `urls.get`
      // below finds an address.
      for (const tab of made) if (!urls.has(tab.context)) made.delete(tab)
      return new Map([...made].map((tab) => [tab, { url: urls.get(tab.context)! }]))
    },

    createTab() {
      // The oldest tab still in the set places the new one in the worker's window. With an empty
      // set no reference is sent.
      const [beside] = made
      return create({ type: 'tab', ...(beside && { referenceContext: beside.context }) })
    },

    async navigate({ context }, url) {
      const wait = url === 'about:blank' ? 'none' : 'interactive'
      try {
        await socket.send('browsingContext.navigate', { context, url, wait })
      } catch (error) {
        const message = messageOf(error)
        // A slow page goes on loading.
        if (!/timeout/i.test(message))
          throw new BrowserRefusal(`The page did not open (${message.slice(0, MESSAGE_CHARS)}).`)
      }
    },

    closeTab,

    async evaluate({ context }, expression, timeoutMs, asUser = false) {
      const params = {
        expression,
        target: { context },
        awaitPromise: false,
        resultOwnership: 'none',
        userActivation: asUser,
      }
      const sent = socket.send<Script.EvaluateResult>('script.evaluate', params).catch(scriptRefusal)
      // Running out of time doesn't stop the script in the page.
      const reply = await settledWithin(sent, timeoutMs, new BrowserRefusal(MAYBE_ACTED))
      if (reply instanceof BrowserRefusal) throw reply
      if (reply.type !== 'success') throw new BrowserRefusal('The page script failed.')
      // A number 1 comes back as "1"; `undefined` and `null` carry no `value` in BiDi and become
      // an empty text.
      return 'value' in reply.result ? String(reply.result.value) : ''
    },

    async capture({ context }, file) {
      const params = { context, origin: 'viewport' }
      const picture = await socket
        .send<BrowsingContext.CaptureScreenshotResult>('browsingContext.captureScreenshot', params)
        .catch(() => undefined)
      if (typeof picture?.data !== 'string') {
        throw new BrowserRefusal('The page capture failed; use browser inspect to read the page.')
      }
      await writeFile(file, picture.data, { encoding: 'base64', mode: 0o600 })
    },

    // A hidden window has no picture.
    captureWindowId: async () => undefined,

    // Works on a copy, because `closeTab` removes from `made`, and goes from the newest tab to the
    // first.
    async close() {
      // The window goes with its last tab.
      for (const tab of [...made].reverse()) await closeTab(tab)
      console.log(`[jarn-user-browser] closed the Firefox window of ${workerId}`)
    },

    // A later `close` then finds no tabs to close.
    leave: () => made.clear(),
  }
}
