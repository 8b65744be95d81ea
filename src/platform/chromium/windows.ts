/*
 * Creates the application's windows as frames on the Mac and keeps a local copy of each frame's
 * state, so that questions such as `bounds` are answered without asking the Mac. Calls from the
 * application update that copy and tell the Mac; reports from the Mac come in through `mac.answer`
 * and are routed by id through `frames`. Both directions share one closure per window, made in
 * `create`. The page server must be listening before the first window is created.
 */
import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { SystemName } from '../operating-system.ts'
import { pageAddress } from '../page-scheme.ts'
import type { Display, Rectangle } from '../screen.ts'
import type { AppWindow, WindowEvents, WindowOptions, Windows } from '../windows.ts'
import { bridgeScript } from './bridge-script.ts'
import { createEvents } from './events.ts'
import { createFramePage, type FramePage, type PageDeps } from './pages.ts'
import type { FrameState } from './protocol.ts'
import { nearestDisplay } from './screen.ts'

interface WindowDeps extends PageDeps {
  /** The file with the built bridge. */
  bridgeFile: string
  systemName: SystemName
}

interface Frame {
  window: AppWindow
  page: FramePage
  painted(): void
  focused(focused: boolean): void
  moved(bounds: Rectangle): void
}

export function createWindows(deps: WindowDeps): Windows {
  const { mac } = deps
  // Holds the living windows in order of creation. `destroy` removes the entry, after which
  // reports for that id are ignored.
  const frames = new Map<number, Frame>()
  // Ids count up from 1 and aren't reused, so a late report can't reach a newer window.
  let lastId = 0

  mac.answer({
    framePainted: ({ id }) => frames.get(id)?.painted(),
    frameFocused: ({ id, focused }) => frames.get(id)?.focused(focused),
    frameMoved: ({ id, bounds }) => frames.get(id)?.moved(bounds),
    frameClosed: ({ id }) => frames.get(id)?.window.close(),
    // A navigation needs an answer, and for a window that is gone the answer is no.
    frameNavigates: (move) => frames.get(move.id)?.page.calls.frameNavigates(move) ?? false,
    frameNavigated: (frame) => frames.get(frame.id)?.page.calls.frameNavigated(frame),
    frameLoaded: (frame) => frames.get(frame.id)?.page.calls.frameLoaded(frame),
    frameConsole: (said) => frames.get(said.id)?.page.calls.frameConsole(said),
    frameGone: (frame) => frames.get(frame.id)?.page.calls.frameGone(frame),
    frameRefused: (asked) => frames.get(asked.id)?.page.calls.frameRefused(asked),
  })

  // Builds the script that the frame gets at its creation. It carries the server's port and the
  // window's secret, and the bridge file is read anew for each window.
  function createBridge(options: WindowOptions['page'], secret: string): string {
    return bridgeScript(readFileSync(deps.bridgeFile, 'utf8'), {
      secret,
      port: deps.server.port,
      bootArguments: options.bootArguments,
      systemName: deps.systemName,
    })
  }

  function create(options: WindowOptions): AppWindow {
    // The port is falsy until the server listens, and the bridge script needs it.
    if (!deps.server.port) throw new Error('no window can be created before the application is ready')
    const id = ++lastId
    // Only an explicit `false` leaves out the bridge; the null secret then also makes `bridge`
    // null in `createFrame`. Otherwise 32 random bytes give 43 characters.
    const secret = options.page.bridge === false ? null : randomBytes(32).toString('base64url')
    const page = createFramePage({ id, name: options.page.name, secret }, deps)
    const events = createEvents<WindowEvents>()
    const state = firstState(options, centeredOn(mac.state.displays[0]!, options))
    let painted = false
    let focused = false
    let destroyed = false
    mac.tell('createFrame', { id, bridge: secret && createBridge(options.page, secret), state })

    // Merges the change into the local state and sends just the changed fields. Does nothing once
    // the window is destroyed.
    function change(next: Partial<FrameState>) {
      if (destroyed) return
      Object.assign(state, next)
      mac.tell('changeFrame', { id, state: next })
    }

    function setVisible(visible: boolean) {
      // Showing a visible window again emits no second `show`.
      if (destroyed || state.visible === visible) return
      change({ visible })
      events.emit(visible ? 'show' : 'hide')
    }

    /** Emits the move and resize events, whoever moved the window. */
    function place(bounds: Rectangle) {
      const before = state.bounds
      // Replaced before the events, so that a listener that asks for `bounds` gets the new ones.
      // The old object stays intact for the comparison.
      state.bounds = bounds
      if (before.x !== bounds.x || before.y !== bounds.y) events.emit('moved')
      if (before.width !== bounds.width || before.height !== bounds.height) events.emit('resized')
    }

    const window: AppWindow = {
      id,
      page: page.page,
      load(address) {
        // Collects the hosts that other living windows use at this moment. The window's own host
        // is left out, and pages without a host add nothing.
        const others = [...frames.values()].filter((frame) => frame.window !== window)
        return page.load(
          address,
          others.flatMap((frame) => frame.page.host() ?? []),
        )
      },
      isDestroyed: () => destroyed,
      isVisible: () => !destroyed && state.visible,
      isFocused: () => focused,
      show() {
        setVisible(true)
        window.focus()
      },
      showInactive: () => setVisible(true),
      hide: () => setVisible(false),
      focus() {
        // Only asks for the focus: `isFocused` changes when the Mac reports `frameFocused`.
        if (!destroyed && state.focusable) mac.tell('focusFrame', { id })
      },
      // Deferred, so `closed` is emitted after the caller's current code has run. Closing twice is
      // harmless, since `destroy` returns early the second time.
      close: () => void setImmediate(window.destroy),
      destroy() {
        if (destroyed) return
        // Set before anything else, so that a listener that calls back into the window finds it
        // destroyed. The entry in `frames` also goes before `closed`, so `all` no longer lists the
        // window by then.
        destroyed = true
        focused = false
        frames.delete(id)
        mac.tell('closeFrame', { id })
        page.destroy()
        events.emit('closed')
      },
      // A copy, so that callers can't change the window's state through it.
      bounds: () => ({ ...state.bounds }),
      setBounds(bounds) {
        if (destroyed) return
        const next = { ...state.bounds }
        // Sides that aren't given keep their value. For a window at x 10, y 20, `{ x: 10.6 }`
        // gives x 11 and leaves the rest.
        for (const side of ['x', 'y', 'width', 'height'] as const) {
          next[side] = Math.round(bounds[side] ?? next[side])
        }
        // Sent directly and not through `change`, which would overwrite the old bounds before
        // `place` compares them.
        mac.tell('changeFrame', { id, state: { bounds: next } })
        place(next)
      },
      center: () =>
        window.setBounds(centeredOn(nearestDisplay(mac.state.displays, state.bounds), state.bounds)),
      moveToTop: () => mac.tell('raiseFrame', { id }),
      setOpacity: (opacity) => change({ opacity }),
      setShadow: (on) => change({ shadow: on }),
      // Nobody can resize a window of the practice Mac by hand.
      setResizable: () => {},
      setAlwaysOnTop: (on, level = 'floating', relative = 0) =>
        change({ onTop: on ? { level, relative } : null }),
      // The practice Mac has one workspace.
      setVisibleOnAllWorkspaces: () => {},
      setClickThrough: (on, forwardMoves = false) => change({ clickThrough: on, forwardMoves }),
      setFocusable: (on) => change({ focusable: on }),
      // The meaning is reversed: throttling on means that the frame doesn't paint while hidden.
      setThrottleWhenHidden: (on) => change({ paintsHidden: !on }),
      setContentProtection: (on) => change({ protected: on }),
      on: events.on,
    }

    frames.set(id, {
      window,
      page,
      painted() {
        // Every paint may be reported, but only the first one makes the window ready.
        if (!painted) events.emit('ready-to-show')
        painted = true
      },
      focused(now) {
        // Repeated reports of the same focus are dropped, so `focus` and `blur` alternate.
        if (destroyed || focused === now) return
        focused = now
        events.emit(now ? 'focus' : 'blur')
      },
      moved: place,
    })
    // Emitted after the window is registered, so listeners already find it in `all`. A window that
    // starts visible is focused next, without a `show` event.
    deps.events.emit('window-created', window)
    if (state.visible) window.focus()
    return window
  }

  return {
    create,
    all: () => [...frames.values()].map((frame) => frame.window),
    pageAddress,
    fileAddress: deps.server.share,
  }
}

/**
 * Centres a size in the display's work area. With a work area at y 25 that is 875 high, a height
 * of 200 gives 25 + 337.5, rounded to y 363.
 */
function centeredOn({ workArea }: Display, size: { width: number; height: number }): Rectangle {
  return {
    x: Math.round(workArea.x + (workArea.width - size.width) / 2),
    y: Math.round(workArea.y + (workArea.height - size.height) / 2),
    width: size.width,
    height: size.height,
  }
}

/**
 * Fills in the defaults for a new frame. `x` and `y` are independent: giving only `x` keeps the
 * centred `y`.
 */
function firstState(options: WindowOptions, centered: Rectangle): FrameState {
  return {
    title: options.title ?? '',
    bounds: { ...centered, x: options.x ?? centered.x, y: options.y ?? centered.y },
    visible: options.show ?? true,
    onTop: null,
    clickThrough: false,
    forwardMoves: false,
    focusable: options.focusable ?? true,
    protected: false,
    titleBar: options.frame ?? true,
    shadow: options.shadow ?? true,
    transparent: options.transparent ?? false,
    panel: options.panel ?? false,
    paintsHidden: options.page.throttleWhenHidden === false,
  }
}
