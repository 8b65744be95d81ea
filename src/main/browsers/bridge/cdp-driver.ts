/*
 * Opens one socket to a DevTools endpoint and returns a `Driver` on top of it. Commands that list,
 * create or activate tabs go to the browser without a session. Commands for a page go through
 * `inTab`, which attaches to the tab on first use and sends the session id along. Scripts run in
 * the page's own world for the top frame and in an isolated world for other frames.
 */
import type { Protocol } from 'devtools-protocol'
import { openCommandSocket } from './command-socket.ts'
import type { Driver } from './driver.ts'
import { flattenFrames } from './frames.ts'

const WORLD_NAME = 'jarn_bridge'

/**
 * Speaks the DevTools protocol. Every tab is reached through a session of its own, also from a page's endpoint,
 * so that no command meant for another tab lands in that page.
 */
export async function connectCdp(wsUrl: string, timeoutMs?: number): Promise<Driver> {
  const socket = await openCommandSocket(wsUrl, 'CDP', timeoutMs)
  // Holds promises instead of ids, so that calls made while a tab is still being attached share
  // one session.
  const sessions = new Map<string, Promise<string>>()

  function sessionOf(targetId: string): Promise<string> {
    // With `flatten`, the session's commands travel over this same socket and are told apart by
    // their session id.
    const session =
      sessions.get(targetId) ??
      socket
        .send<Protocol.Target.AttachToTargetResponse>('Target.attachToTarget', { targetId, flatten: true })
        .then(({ sessionId }) => sessionId || Promise.reject(new Error('Failed to attach to CDP target')))
    sessions.set(targetId, session)
    // A failed attachment is forgotten, so the next call tries again. The caller still gets the
    // rejection through the returned promise.
    session.catch(() => sessions.delete(targetId))
    return session
  }

  const inTab = async <Result>(tabId: string, method: string, params?: object) =>
    socket.send<Result>(method, params, await sessionOf(tabId))

  /** Asked for anew each time: the browser returns the same world for a document, and a new one after a reload. */
  async function worldOf(tabId: string, frameId: string): Promise<number> {
    const params = { frameId, worldName: WORLD_NAME }
    return (await inTab<Protocol.Page.CreateIsolatedWorldResponse>(tabId, 'Page.createIsolatedWorld', params))
      .executionContextId
  }

  return {
    isConnected: socket.isConnected,
    close: async () => socket.close(),
    async ownTab() {
      const { targetInfo } = await socket.send<Protocol.Target.GetTargetInfoResponse>('Target.getTargetInfo')
      // A page's endpoint names its own tab; for a browser's endpoint the type differs and there
      // is none.
      return targetInfo.type === 'page' ? targetInfo.targetId : undefined
    },
    async tabs() {
      const { targetInfos } = await socket.send<Protocol.Target.GetTargetsResponse>('Target.getTargets')
      // Targets also include workers and other things that are not tabs.
      return targetInfos
        .filter(({ type }) => type === 'page')
        .map(({ targetId, url, title }) => ({ tabId: targetId, url, title }))
    },
    frames: async (tabId) =>
      flattenFrames((await inTab<Protocol.Page.GetFrameTreeResponse>(tabId, 'Page.getFrameTree')).frameTree),
    async evaluate(tabId, frameId, expression) {
      // The top frame has the same id as its tab. Without a context id the expression runs in that
      // frame's main world.
      const contextId = frameId === tabId ? undefined : await worldOf(tabId, frameId)
      const params = { expression, contextId, returnByValue: true }
      const { result, exceptionDetails } = await inTab<Protocol.Runtime.EvaluateResponse>(
        tabId,
        'Runtime.evaluate',
        params,
      )
      // A script that throws still gets a successful reply, so the error has to be raised here.
      if (exceptionDetails) throw new Error(exceptionDetails.text || 'CDP Runtime.evaluate exception')
      // A string passes unchanged, while a missing result becomes the text `undefined`.
      return String(result.value)
    },
    // The tab starts blank; loading an address is left to `navigate`, which can report a failure.
    createTab: async ({ background }) =>
      (
        await socket.send<Protocol.Target.CreateTargetResponse>('Target.createTarget', {
          url: 'about:blank',
          background,
        })
      ).targetId,
    async navigate(tabId, url) {
      // A failed load does not reject the command; the reason comes back in `errorText`.
      const { errorText } = await inTab<Protocol.Page.NavigateResponse>(tabId, 'Page.navigate', { url })
      if (errorText) throw new Error(`The page did not load: ${errorText}`)
    },
    activate: async (targetId) => void (await socket.send('Target.activateTarget', { targetId })),
  }
}
