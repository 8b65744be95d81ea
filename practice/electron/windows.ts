/*
 * Keeps the state of the application's windows and gives each of them a page from the contents
 * factory. `create` builds two objects over the same variables: `face`, which the application gets
 * as its `BrowserWindow`, and `window`, through which the windows handle each other. The shared
 * `windows` array is also the stacking order, so showing, focusing and closing rearrange it.
 * Changes of focus go through `setFocused`, which tells the page first and the listeners after it.
 * The functions returned at the end play the user, who turns to the application, leaves it or
 * quits.
 */
import { EventEmitter } from 'node:events'
import type { Rectangle } from '../../src/platform/screen.ts'
import type { Strict } from './strict.ts'
import { cancellable, type createContentsFactory, type FakeContents } from './web-contents.ts'

interface WindowDeps {
  strict: Strict
  system: string
  app: EventEmitter
  contents: Awaited<ReturnType<typeof createContentsFactory>>
  quit(): void
}

interface Options extends Partial<Rectangle> {
  title?: string
  show?: boolean
  type?: string
  focusable?: boolean
  resizable?: boolean
  transparent?: boolean
  webPreferences?: Parameters<WindowDeps['contents']['create']>[0]
}

interface FakeWindow {
  face: object
  contents: FakeContents
  isVisible(): boolean
  isFocused(): boolean
  isProtected(): boolean
  level(): number
  bounds(): Rectangle
  setFocused(on: boolean): void
  focus(): void
  /** Returns false when a listener prevented it. */
  close(): boolean
}

/** From the lowest. */
const LEVELS = [
  ...['normal', 'floating', 'torn-off-menu', 'modal-panel', 'main-menu'],
  ...['status', 'pop-up-menu', 'screen-saver', 'dock'],
]

/** Plays the windows: their state, and the events in the order in which Electron emits them. */
export function createWindows({ strict, system, app, contents: factory, quit }: WindowDeps) {
  /** The last one is in front. */
  let windows: FakeWindow[] = []
  let lastId = 0
  let isActive = false
  let isQuitting = false

  function setActive(on: boolean): void {
    if (isActive === on) return
    isActive = on
    if (system === 'darwin') app.emit(on ? 'did-become-active' : 'did-resign-active', {})
  }

  function create(options: Options = {}): object {
    const events = new EventEmitter()
    const { transparent = false } = options
    // On a Mac only the main window passes its focus on to its page, and a panel never is one.
    const isPanel = system === 'darwin' && options.type === 'panel'
    const contents = factory.create({ ...options.webPreferences, transparent, followsWindow: !isPanel })
    let bounds = {
      x: Math.round(options.x ?? 320),
      y: Math.round(options.y ?? 150),
      width: options.width ?? 800,
      height: options.height ?? 600,
    }
    // `shown` is what was last asked for, and `onScreen` follows it in a later turn of the event
    // loop.
    let [shown, onScreen, focused, destroyed, painted, isProtected] = [
      false,
      false,
      false,
      false,
      false,
      false,
    ]
    let { focusable = true, resizable = true } = options
    let level = 0
    // A Mac needs a moment to bring a window to the screen.
    const isVisible = () => (system === 'darwin' ? onScreen : shown)

    // Builds a new array instead of moving entries, so a loop that is running over the old one
    // isn't disturbed.
    function order(place: 'front' | 'back'): void {
      const others = windows.filter((other) => other !== window)
      windows = place === 'front' ? [...others, window] : [window, ...others]
    }

    function setShown(on: boolean): void {
      // A window that is already shown still comes to the front, though no second `show` event
      // follows.
      if (on) order('front')
      if (shown === on) return
      shown = on
      if (!on) {
        onScreen = false
        // The focus goes at once, while the `hide` event comes later.
        window.setFocused(false)
      }
      setImmediate(() => {
        if (destroyed) return
        // Reads `shown` and not `on`: if `hide` follows `show` in the same turn, both events come,
        // but the window never counts as being on the screen.
        onScreen = shown
        events.emit(on ? 'show' : 'hide')
      })
    }

    function focus(): void {
      if (!shown || !focusable) return
      order('front')
      // A panel takes the keyboard without making its application the active one.
      if (!isPanel) setActive(true)
      if (focused) return
      // The others lose the focus first, so no two windows have it at once and `blur` comes before
      // `focus`.
      for (const other of windows) other.setFocused(false)
      window.setFocused(true)
    }

    function destroy(): void {
      if (destroyed) return
      // The blur events come while the window still answers calls; after the next line its members
      // throw.
      if (focused) window.setFocused(false)
      destroyed = true
      // Removed before `closed` is emitted, so listeners no longer find it among the windows.
      windows = windows.filter((other) => other !== window)
      contents.destroy()
      events.emit('closed')
      // `emit` returns false when nobody listens, and only then does the last window's end quit
      // the application. While `closeAll` runs, neither happens.
      if (windows.length === 0 && !isQuitting && !app.emit('window-all-closed')) quit()
    }

    contents.contents.once('dom-ready', () => {
      if (!painted && !destroyed) events.emit('ready-to-show')
      painted = true
    })

    const face = strict.object(
      'BrowserWindow',
      Object.assign(events, {
        id: ++lastId,
        webContents: contents.contents,
        loadURL: contents.load,
        isDestroyed: () => destroyed,
        isVisible,
        isFocused: () => focused,
        isResizable: () => resizable,
        getTitle: () => options.title ?? '',
        getBounds: () => ({ ...bounds }),
        setBounds(change: Partial<Rectangle>) {
          const before = bounds
          bounds = { ...bounds, ...change }
          if (before.x !== bounds.x || before.y !== bounds.y) events.emit('move')
          // A mere move ends here: going from x 320 to 400 emits `move` but neither resizes the
          // page nor emits `resize`.
          if (before.width === bounds.width && before.height === bounds.height) return
          contents.setSize(bounds)
          events.emit('resize')
        },
        show() {
          // This has to come first, as `focus` ignores a hidden window.
          setShown(true)
          focus()
        },
        showInactive: () => setShown(true),
        hide: () => setShown(false),
        focus,
        blur() {
          window.setFocused(false)
          if (system === 'darwin') order('back')
        },
        close: () => void window.close(),
        destroy,
        center() {},
        // This shows a hidden window too.
        moveTop: () => setShown(true),
        setOpacity() {},
        setHasShadow() {},
        setAlwaysOnTop(on: boolean, name = 'floating', relative = 0) {
          // The relative part only orders windows within a level: `floating` with 2 gives 1 + 0.02
          // = 1.02, still below `torn-off-menu` at 2.
          level = on ? LEVELS.indexOf(name) + relative / 100 : 0
        },
        setVisibleOnAllWorkspaces() {},
        setIgnoreMouseEvents() {},
        setContentProtection(on: boolean) {
          isProtected = on
        },
        setSkipTaskbar() {},
        setMinimumSize() {},
        setResizable(on: boolean) {
          resizable = on
        },
        setFocusable(on: boolean) {
          focusable = on
          // On a Mac the window keeps the focus.
          if (!on && system === 'win32') window.setFocused(false)
        },
      }),
      (member) => {
        if (destroyed && member !== 'isDestroyed') throw new TypeError('Object has been destroyed')
      },
    )

    const window: FakeWindow = {
      face,
      contents,
      isVisible,
      isFocused: () => focused,
      isProtected: () => isProtected,
      level: () => level,
      bounds: () => bounds,
      focus,
      setFocused(on) {
        if (focused === on) return
        focused = on
        contents.setWindowFocused(on)
        // A panel's page has been told by now, but neither the window nor the application reports
        // a panel's focus.
        if (isPanel) return
        const event = on ? 'focus' : 'blur'
        events.emit(event)
        app.emit(`browser-window-${event}`, {}, face)
      },
      close() {
        const event = cancellable()
        events.emit('close', event)
        // Listeners run during `emit`, so their decision is known here.
        if (!event.defaultPrevented) destroy()
        return !event.defaultPrevented
      },
    }
    // A window created hidden is listed too. It can be found by its id, and it counts when the
    // last window is looked for.
    windows.push(window)
    contents.setSize(bounds)
    if (options.show !== false) {
      setShown(true)
      focus()
    }
    return face
  }

  const faceOf = (found?: FakeWindow) => found?.face ?? null
  return {
    BrowserWindow: strict.constructable('BrowserWindow', create, {
      fromId: (id: number) => faceOf(windows.find(({ face }) => (face as { id: number }).id === id)),
      fromWebContents: (of: object) => faceOf(windows.find(({ contents }) => contents.contents === of)),
      getFocusedWindow: () => faceOf(windows.find((window) => window.isFocused())),
    }),
    allContents: () => windows.map(({ contents }) => contents.contents),
    /** The windows on the screen, from the back to the front. */
    onScreen: () =>
      windows.filter((window) => window.isVisible()).toSorted((one, other) => one.level() - other.level()),
    /** Brings the application forward. On Windows this gives the keyboard to any of its windows. */
    activate() {
      // On a Mac this changes no window's focus. Elsewhere the frontmost visible window gets it,
      // if it is focusable.
      if (system === 'darwin') setActive(true)
      else windows.findLast((window) => window.isVisible())?.focus()
    },
    /** The user turns to another application. */
    leave() {
      // The windows lose the focus before the application resigns.
      for (const window of windows) window.setFocused(false)
      setActive(false)
    },
    /** Returns false when a window refused to close. */
    closeAll() {
      // Set before the first window closes, so that closing the last one doesn't quit a second
      // time.
      isQuitting = true
      // `every` stops at the first refusal and leaves the remaining windows open. The flag then
      // turns false again, and closing the last window later has its usual effect.
      isQuitting = windows.every((window) => window.close())
      return isQuitting
    },
  }
}
