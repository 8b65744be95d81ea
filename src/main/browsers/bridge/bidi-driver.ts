/*
 * Opens one command socket to a BiDi endpoint and returns a `Driver` that translates its
 * operations into BiDi commands. Tabs are top-level browsing contexts and frames are the contexts
 * below them, so context ids serve as both tab ids and frame ids. Connecting also asks for a
 * session, and the outcome decides whether `close` has to end one.
 */
import type { BrowsingContext, Script } from 'webdriver-bidi-protocol'
import { openCommandSocket } from './command-socket.ts'
import type { Driver } from './driver.ts'
import { flattenContexts } from './frames.ts'

const MAX_FRAME_DEPTH = 4

/** Speaks WebDriver BiDi, whose tabs have no titles. */
export async function connectBidi(wsUrl: string, timeoutMs?: number): Promise<Driver> {
  const socket = await openCommandSocket(wsUrl, 'BiDi', timeoutMs)
  // An endpoint that already serves a session refuses a new one, and still takes commands.
  const ownsSession = await socket.send('session.new', { capabilities: {} }).then(
    () => true,
    () => false,
  )
  const tree = async (params: BrowsingContext.GetTreeParameters) =>
    (await socket.send<BrowsingContext.GetTreeResult>('browsingContext.getTree', params)).contexts

  return {
    isConnected: socket.isConnected,
    async close() {
      // Firefox serves one session at a time, and keeps it after its socket has closed.
      if (ownsSession) await socket.send('session.end').catch(() => {})
      // Comes last, since `session.end` still needs the socket. Its failure is swallowed above, so
      // the socket closes either way.
      socket.close()
    },
    ownTab: async () => undefined,
    // Depth 0 leaves out child contexts, so frames are not listed as tabs.
    tabs: async () =>
      (await tree({ maxDepth: 0 })).map(({ context, url }) => ({ tabId: context, url, title: '' })),
    frames: async (root) => flattenContexts((await tree({ root, maxDepth: MAX_FRAME_DEPTH }))[0]),
    // The context id alone addresses the frame, so the tab id is not needed.
    async evaluate(_tabId, context, expression) {
      const params = { expression, target: { context }, awaitPromise: false, resultOwnership: 'none' }
      const reply = await socket.send<Script.EvaluateResult>('script.evaluate', params)
      // A script that throws still gets a successful reply, so the error has to be raised here.
      if (reply.type === 'exception') throw new Error(reply.exceptionDetails.text || 'BiDi script exception')
      // Expressions must yield a string, such as JSON text: a result of 42 would come back as
      // `'null'`.
      return reply.result.type === 'string' ? reply.result.value : 'null'
    },
    async createTab({ background, beside }) {
      const params = { type: 'tab', background, referenceContext: beside }
      return (await socket.send<BrowsingContext.CreateResult>('browsingContext.create', params)).context
    },
    // `interactive` waits until the document is parsed, not until its images have loaded.
    navigate: async (context, url) =>
      void (await socket.send('browsingContext.navigate', { context, url, wait: 'interactive' })),
    activate: async (context) => void (await socket.send('browsingContext.activate', { context })),
  }
}
