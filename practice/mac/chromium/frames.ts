/*
 * Keeps one record for each iframe that a host has had made in the screen's page, and carries
 * orders and news between the hosts, that page and Chromium. A new frame gets its Chromium id from
 * make. That id ties an attached target to its record, and from then on events find the frame by
 * the target's session. Whatever navigates a frame has to wait for its made promise, since the id
 * is missing until then.
 */
import type { Peer } from '../../../src/platform/chromium/peer.ts'
import type { FrameState, HostCalls } from '../../../src/platform/chromium/protocol.ts'
import { settledWithin } from '../../../src/shared/util/settled-within.ts'
import type { DocumentNews, ScreenNews } from '../screen/calls.ts'
import { focusWithWindow } from '../screen/page-focus.ts'
import type { Attendants } from './attendants.ts'
import { tellConsoles } from './console.ts'
import type { DevTools } from './devtools.ts'
import { forwardPointer } from './forwarding.ts'
import type { Frame } from './frame.ts'
import { watchRequests } from './requests.ts'
import { runScript, type ScreenPage } from './screen-page.ts'
import { createSitePages } from './site-pages.ts'
import { setMuted } from './sound.ts'

const CLOSE_WAIT_MS = 5000

export interface FramesDeps {
  devtools: DevTools
  screen: ScreenPage
  attendants: Attendants
  /** Gives the documents of a session the Mac's microphone and speaker. */
  equipWithSound(session: string): void
  /** Opens an address that no page can show, on behalf of a Jarn page. */
  openAddress(address: string): Promise<void>
}

type Host = Peer<HostCalls>

export function createFrames({ devtools, screen, attendants, equipWithSound, openAddress }: FramesDeps) {
  const frames = new Set<Frame>()
  const themes = new Map<Host, 'dark' | 'light'>()
  let screenIsDark = false
  let focused: Frame | undefined
  let focusTurns = 0
  // Numbers are unique across hosts and name a frame to the screen's page, whereas an id is looked
  // up only together with its host.
  let lastNumber = 0

  // The check for undefined matters: frames without a document have no session either, and the
  // first of them would match.
  const frameAt = (session: string | undefined) =>
    session === undefined ? undefined : [...frames].find((frame) => frame.session === session)
  const frameOf = (chromiumId: string) => [...frames].find((frame) => frame.chromiumId === chromiumId)
  const requests = watchRequests({ devtools, frameOf, frameAt })
  const sitePages = createSitePages(devtools, screen)
  const forwarding = forwardPointer(devtools, frames)
  tellConsoles(devtools, frameAt)
  // A frame's first document is requested in the screen page's session.
  requests.watch(screen.session)

  function find(host: Host, id: number): Frame {
    const frame = [...frames].find((each) => each.host === host && each.id === id)
    if (!frame) throw new Error(`there is no frame ${id}`)
    return frame
  }

  /** The frame that shows a page, by its file's name. */
  function showing(page: string): Frame {
    // Query and fragment are cut off first, so an address ending in /panel.html?x=1#top matches
    // panel.html. The slash in front keeps side-panel.html from matching too. If several frames
    // show the page, the one created first is taken.
    const frame = [...frames].find(({ address }) => address.split(/[?#]/)[0]!.endsWith(`/${page}`))
    if (!frame) throw new Error(`no window of Jarn shows ${page}`)
    return frame
  }

  /** For scripts in a frame's page. */
  function sessionOf({ session, id }: Frame): string {
    if (!session) throw new Error(`frame ${id} has no document`)
    return session
  }

  // Without a session this does nothing, which loses no theme: it runs again when the frame's
  // document attaches.
  function showScheme(frame: Frame) {
    if (!frame.session) return
    const value = themes.get(frame.host) ?? (screenIsDark ? 'dark' : 'light')
    const features = [{ name: 'prefers-color-scheme', value }]
    devtools.tell('Emulation.setEmulatedMedia', { features }, frame.session)
  }

  // Takes the load off the frame before settling it, so a second call finds none and does nothing.
  // The load event, a crash, a newer load or a removal can therefore end it, whichever comes
  // first.
  function endLoad(frame: Frame, error?: Error) {
    const { load } = frame
    frame.load = undefined
    if (error) load?.reject(error)
    else load?.resolve()
  }

  // New targets start paused, and the settings and scripts below are sent before
  // runIfWaitingForDebugger at the end lets the document run. A target whose id belongs to no
  // frame is treated as a site.
  devtools.on('Target.attachedToTarget', ({ targetInfo, sessionId }, parent) => {
    if (!parent) return
    const frame = frameOf(targetInfo.targetId)
    void attendants.attend(sessionId, {
      role: frame ? 'jarn' : 'site',
      takesKeyboard: frame?.state.focusable ?? true,
    })
    devtools.tell('Page.enable', {}, sessionId)
    if (!frame) {
      devtools.tell('Network.enable', {}, sessionId)
      sitePages.watch(sessionId, targetInfo.targetId, parent)
    }
    if (frame) {
      frame.session = sessionId
      devtools.tell('Log.enable', {}, sessionId)
      requests.watch(sessionId)
      showScheme(frame)
      // The function is sent as its source text, so it can use nothing from its module's scope.
      devtools.tell('Page.addScriptToEvaluateOnNewDocument', { source: `(${focusWithWindow})()` }, sessionId)
      if (frame.bridge !== null) {
        // Before the bridge, whose permission check must wrap the microphone.
        equipWithSound(sessionId)
        devtools.tell('Page.addScriptToEvaluateOnNewDocument', { source: frame.bridge }, sessionId)
      }
    }
    devtools.tell('Runtime.runIfWaitingForDebugger', {}, sessionId)
  })
  devtools.on('Target.detachedFromTarget', ({ sessionId }) => {
    attendants.leave(sessionId)
    requests.leave(sessionId)
    sitePages.leave(sessionId)
    const frame = frameAt(sessionId)
    // If another session has already replaced this one, frameAt finds no frame and the newer
    // session stays.
    if (frame) frame.session = undefined
  })

  devtools.on('Page.frameNavigated', ({ frame: at }, session) => {
    const frame = frameAt(session)
    // A document's session also reports the iframes inside it, and these must not change the
    // frame's address.
    if (!frame || frame.chromiumId !== at.id) return
    if (frame.load) frame.load.committed = true
    frame.hasCrashed = false
    screen.tell('frameIs', { frame: frame.number, crashed: false })
    frame.isFailure = at.unreachableUrl !== undefined
    // An address that could not be reached stays the frame's address.
    frame.address = at.unreachableUrl ?? at.url + (at.urlFragment ?? '')
    frame.host.tell('frameNavigated', { id: frame.id, address: frame.address })
  })
  devtools.on('Page.navigatedWithinDocument', ({ frameId, url }, session) => {
    const frame = frameAt(session)
    if (!frame || frame.chromiumId !== frameId) return
    frame.address = url
    frame.host.tell('frameNavigated', { id: frame.id, address: url })
  })
  devtools.on('Page.loadEventFired', (_, session) => {
    const frame = frameAt(session)
    // A late load event of the old document arrives while the new load is uncommitted and must not
    // end it. A page that navigates by itself has no load, so the comparison with false lets its
    // event through. Chromium's error page is not reported as loaded.
    if (!frame || frame.isFailure || frame.load?.committed === false) return
    if (frame.muted) void setMuted(devtools, sessionOf(frame), true).catch(() => {})
    frame.host.tell('frameLoaded', { id: frame.id })
    endLoad(frame)
  })
  devtools.on('Page.windowOpen', ({ url }, session) => {
    const frame = frameAt(session)
    frame?.host.tell('frameRefused', { id: frame.id, what: 'window', address: url })
  })
  // Requests are checked as they are made, but an address of another scheme makes no request.
  devtools.on('Page.frameRequestedNavigation', async ({ frameId, url }, session) => {
    const frame = frameAt(session)
    // Goes on only for the frame's own document and for schemes outside the list: a mailto: link
    // goes to the host, an https: one ends here.
    if (!frame || frame.chromiumId !== frameId || /^(https?|about|blob|data|javascript):/.test(url)) return
    const allowed = await frame.host
      .call('frameNavigates', { id: frame.id, address: url, kind: 'navigation' })
      .catch(() => false)
    // A link that no app handles does nothing.
    if (allowed) openAddress(url).catch(() => {})
  })
  // A page in the practice browser may go on to another app's link, by itself or by a redirect.
  devtools.tell('Network.enable', {}, screen.session)
  devtools.on('Network.requestWillBeSent', ({ request, type, frameId }) => {
    const leaves = type === 'Document' && !/^(https?|about|blob|data|javascript):/.test(request.url)
    // Frames are left out because their host is asked first, in the listener above.
    if (leaves && !frameOf(frameId)) openAddress(request.url).catch(() => {})
  })
  devtools.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
    const frame = frameOf(targetId)
    if (!frame) return
    frame.hasCrashed = true
    screen.tell('frameIs', { frame: frame.number, crashed: true })
    endLoad(frame, new Error(`the page of frame ${frame.id} has ended`))
    frame.host.tell('frameGone', { id: frame.id, details: { reason: status, exitCode: errorCode } })
  })
  devtools.tell('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'iframe' }] })
  // Sent after the listeners are in place. Waiting on start gives them time to prepare a document,
  // and flatten makes the messages of attached targets carry their session id on this same
  // connection.
  devtools.tell(
    'Target.setAutoAttach',
    { autoAttach: true, waitForDebuggerOnStart: true, flatten: true },
    screen.session,
  )

  /** Records which document has keyboard focus now. */
  async function focusMoved(session: string) {
    // Asking the screen's page takes time, and focus can move meanwhile. If this is turn 1 and a
    // document reports turn 2 before the answer, 1 no longer equals focusTurns and the stale
    // answer is dropped.
    const turn = ++focusTurns
    let next = frameAt(session)
    if (session === screen.session) {
      // A frame without a document of its own yet is still part of the screen's page.
      const number = await screen.call('findFocused').catch(() => null)
      next = [...frames].find((frame) => frame.number === number)
      if (turn !== focusTurns) return
    }
    screen.tell('focusMoved', { frame: next?.number ?? null })
    if (next === focused) return
    focused?.host.tell('frameFocused', { id: focused.id, focused: false })
    focused = next
    next?.host.tell('frameFocused', { id: next.id, focused: true })
  }

  /** Has the screen's page create the frame, and reads its Chromium id. */
  async function make(frame: Frame) {
    const { number, state, bridge } = frame
    // Both requests go out before the first wait, which saves a round trip. The lookup by name
    // finds the element only if addFrame has been handled by then.
    const added = screen.call('addFrame', { frame: number, microphone: bridge !== null, state })
    const expression = `document.getElementsByName('jarn-${number}')[0]`
    const element = devtools.send('Runtime.evaluate', { expression }, screen.session)
    await added
    const { result } = await element
    const { node } = await devtools.send('DOM.describeNode', { objectId: result.objectId }, screen.session)
    // For an iframe with its own target, this id equals the target's id, which frameOf relies on
    // when the target attaches.
    frame.chromiumId = node.frameId
  }

  function remove(frame: Frame) {
    frames.delete(frame)
    if (focused === frame) focused = undefined
    endLoad(frame, new Error(`frame ${frame.id} was closed`))
    screen.tell('removeFrame', { frame: frame.number })
  }

  return {
    create(host: Host, { id, bridge, state }: { id: number; bridge: string | null; state: FrameState }) {
      // The frame holds the promise of its own making, while make needs the frame, so the promise
      // is created first and then follows make's outcome, failure included.
      const made = Promise.withResolvers<void>()
      const frame: Frame = {
        number: ++lastNumber,
        host,
        id,
        bridge,
        state,
        chromiumId: '',
        made: made.promise,
        address: '',
        sent: false,
        isFailure: false,
        hasCrashed: false,
        painted: false,
        muted: false,
      }
      frames.add(frame)
      made.resolve(make(frame))
      return made.promise
    },
    change(host: Host, id: number, change: Partial<FrameState>) {
      const frame = find(host, id)
      Object.assign(frame.state, change)
      if (frame.session) attendants.setTakesKeyboard(frame.session, frame.state.focusable)
      return screen.call('changeFrame', { frame: frame.number, state: change })
    },
    async load(host: Host, id: number, address: string) {
      const frame = find(host, id)
      endLoad(frame, new Error(`frame ${id} was sent to ${address} meanwhile (ERR_ABORTED)`))
      const load = { ...Promise.withResolvers<void>(), committed: false }
      // The caller gets the failure below.
      load.promise.catch(() => {})
      // Stored before the first wait, so a close or a newer load sees it even while the frame is
      // still being made.
      frame.load = load
      await frame.made
      frame.sent = true
      const { errorText, loaderId } = await devtools.send(
        'Page.navigate',
        { url: address, frameId: frame.chromiumId },
        screen.session,
      )
      frame.sent = false
      // A later load has taken its place.
      if (frame.load !== load) return load.promise
      // An error text rejects the load. A missing loader resolves it at once, since no load event
      // will come, as when only the fragment changes. Otherwise it stays open for the load event.
      if (errorText) endLoad(frame, new Error(`${address} could not be loaded (${errorText})`))
      // Without a loader, the navigation stayed within the same document.
      else if (!loaderId) endLoad(frame)
      return load.promise
    },
    async reload(host: Host, id: number) {
      const frame = find(host, id)
      await frame.made
      frame.sent = true
      // A script can reload only a living document. After a crash, or without a session, the last
      // address is navigated to from the screen's session instead. No load is stored, so the
      // caller isn't kept waiting for the page to finish.
      if (frame.session && !frame.hasCrashed) {
        devtools.tell('Runtime.evaluate', { expression: 'location.reload()' }, frame.session)
      } else {
        const again = { url: frame.address, frameId: frame.chromiumId }
        await devtools.send('Page.navigate', again, screen.session)
      }
    },
    raise: (host: Host, id: number) => screen.call('raiseFrame', { frame: find(host, id).number }),
    focus: (host: Host, id: number) => screen.call('focusFrame', { frame: find(host, id).number }),
    async close(host: Host, id: number) {
      const frame = find(host, id)
      if (frame.load) {
        // Removing a frame whose page still loads can end Chromium.
        screen.tell('changeFrame', { frame: frame.number, state: { visible: false } })
        await settledWithin(frame.load.promise, CLOSE_WAIT_MS, undefined)
      }
      // A second close or forget may have removed it during the wait. A load that is still open
      // after the wait is rejected by remove.
      if (frames.has(frame)) remove(frame)
    },
    run: (host: Host, id: number, script: string) => runScript(devtools, sessionOf(find(host, id)), script),
    async mute(host: Host, id: number, muted: boolean) {
      const frame = find(host, id)
      if (frame.muted === muted) return
      frame.muted = muted
      if (frame.session) await setMuted(devtools, frame.session, muted)
    },
    setTheme(host: Host, theme: 'dark' | 'light') {
      themes.set(host, theme)
      for (const frame of frames) if (frame.host === host) showScheme(frame)
    },
    /** The screen's theme, for the pages of a Jarn that has not chosen one. */
    setScreenIsDark(dark: boolean) {
      screenIsDark = dark
      for (const frame of frames) showScheme(frame)
    },
    watchHeaders: requests.watchHeaders,
    pointerMoved: forwarding.moved,
    runInTab: sitePages.runInTab,
    at: frameAt,
    find,
    runInPage: (page: string, script: string) => runScript(devtools, sessionOf(showing(page)), script),
    async heapMb(page: string): Promise<number> {
      const session = sessionOf(showing(page))
      await devtools.send('HeapProfiler.collectGarbage', {}, session)
      const { usedSize } = await devtools.send('Runtime.getHeapUsage', {}, session)
      // Bytes to mebibytes: 52428800 / 1048576 gives 50.
      return usedSize / 2 ** 20
    },
    /** Kills a page's process. The call is never answered. */
    crashPage: (page: string) => devtools.tell('Page.crash', {}, sessionOf(showing(page))),
    /** Handles the person's use of a frame's title bar. */
    hearScreen(news: Extract<ScreenNews, { frame: number }>) {
      const frame = [...frames].find((each) => each.number === news.frame)
      if (!frame) return
      // Only the host is told; the frame stays until the host calls close.
      if (news.kind === 'frame-closed') frame.host.tell('frameClosed', { id: frame.id })
      else {
        frame.state.bounds = news.bounds
        frame.host.tell('frameMoved', { id: frame.id, bounds: news.bounds })
      }
    },
    /** Handles a message from a document's attendant. */
    hear(session: string, news: DocumentNews) {
      const frame = frameAt(session)
      // Comes before the check for a frame, because focus in the screen's page or a site takes it
      // away from a frame.
      if (news.kind === 'focused') void focusMoved(session)
      if (!frame) return
      if (news.kind === 'pressed') screen.tell('raiseFrame', { frame: frame.number })
      if (news.kind === 'look') screen.tell('frameIs', { frame: frame.number, dark: news.dark })
      if (news.kind === 'guest') {
        frame.host.tell('frameRefused', { id: frame.id, what: 'guest', address: news.address })
      }
      // Reported once in a frame's life; later documents in it paint without news.
      if (news.kind === 'painted' && !frame.painted) {
        frame.painted = true
        screen.tell('frameIs', { frame: frame.number, painted: true })
        frame.host.tell('framePainted', { id: frame.id })
      }
    },
    /** Removes the windows of a Jarn that has disconnected. */
    forget(host: Host) {
      themes.delete(host)
      requests.forget(host)
      for (const frame of frames) if (frame.host === host) remove(frame)
    },
  }
}

export type Frames = ReturnType<typeof createFrames>
