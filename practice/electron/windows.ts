import { EventEmitter } from 'node:events'
import type { Rectangle } from '../../src/platform/screen.ts'
import type { Strict } from './strict.ts'
import { cancellable, type createContentsFactory, type FakeContents } from './web-contents.ts'

interface WindowDeps {
  strict: Strict
  system: string
  app: EventEmitter
  contents: ReturnType<typeof createContentsFactory>
}

interface Options extends Partial<Rectangle> {
  title?: string
  show?: boolean
  type?: string
  focusable?: boolean
  resizable?: boolean
  webPreferences?: Parameters<ReturnType<typeof createContentsFactory>['create']>[0]
}

interface FakeWindow {
  face: object
  contents: FakeContents
  isFocused(): boolean
  setFocused(on: boolean): void
  /** Returns false when a listener prevented it. */
  close(): boolean
}

/** Plays the windows: their state, and the events in the order in which Electron emits them. */
export function createWindows({ strict, system, app, contents: factory }: WindowDeps) {
  const windows = new Set<FakeWindow>()
  let lastId = 0

  function create(options: Options = {}): object {
    const events = new EventEmitter()
    const contents = factory.create(options.webPreferences ?? {})
    let bounds = {
      x: Math.round(options.x ?? 320),
      y: Math.round(options.y ?? 150),
      ...{ width: options.width ?? 800, height: options.height ?? 600 },
    }
    let [visible, focused, destroyed, painted] = [false, false, false, false]
    let { focusable = true, resizable = true } = options
    // On macOS only a main window has these events, and a panel never is one.
    const isMain = system !== 'darwin' || options.type !== 'panel'

    function setVisible(on: boolean): void {
      if (visible === on) return
      visible = on
      if (!on) window.setFocused(false)
      setImmediate(() => !destroyed && events.emit(on ? 'show' : 'hide'))
    }

    function focus(): void {
      if (!visible || !focusable || focused) return
      for (const other of windows) other.setFocused(false)
      window.setFocused(true)
    }

    function destroy(): void {
      if (destroyed) return
      if (focused) window.setFocused(false)
      destroyed = true
      windows.delete(window)
      contents.destroy()
      events.emit('closed')
      if (windows.size === 0) app.emit('window-all-closed')
    }

    function resize(): void {
      const { width, height } = bounds
      const size = { width: Math.max(width, 1), height: Math.max(height, 1) }
      void contents.page.then((page) => page.setViewportSize(size)).catch(() => {})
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
        isVisible: () => visible,
        isFocused: () => focused,
        isResizable: () => resizable,
        getTitle: () => options.title ?? '',
        getBounds: () => ({ ...bounds }),
        setBounds(change: Partial<Rectangle>) {
          const before = bounds
          bounds = { ...bounds, ...change }
          if (before.x !== bounds.x || before.y !== bounds.y) events.emit('move')
          if (before.width === bounds.width && before.height === bounds.height) return
          resize()
          events.emit('resize')
        },
        show() {
          setVisible(true)
          focus()
        },
        showInactive: () => setVisible(true),
        hide: () => setVisible(false),
        focus,
        blur: () => window.setFocused(false),
        close: () => void window.close(),
        destroy,
        center() {},
        moveTop() {},
        setOpacity() {},
        setHasShadow() {},
        setAlwaysOnTop() {},
        setVisibleOnAllWorkspaces() {},
        setIgnoreMouseEvents() {},
        setContentProtection() {},
        setSkipTaskbar() {},
        setMinimumSize() {},
        setResizable(on: boolean) {
          resizable = on
        },
        setFocusable(on: boolean) {
          focusable = on
        },
      }),
      (member) => {
        if (destroyed && member !== 'isDestroyed') throw new TypeError('Object has been destroyed')
      },
    )

    const window: FakeWindow = {
      face,
      contents,
      isFocused: () => focused,
      setFocused(on) {
        if (focused === on) return
        focused = on
        const event = on ? 'focus' : 'blur'
        contents.emit(event)
        if (!isMain) return
        events.emit(event)
        app.emit(`browser-window-${event}`, {}, face)
      },
      close() {
        const event = cancellable()
        events.emit('close', event)
        if (!event.defaultPrevented) destroy()
        return !event.defaultPrevented
      },
    }
    windows.add(window)
    resize()
    if (options.show !== false) {
      setVisible(true)
      focus()
    }
    return face
  }

  const faceOf = (found?: FakeWindow) => found?.face ?? null
  return {
    BrowserWindow: strict.constructable('BrowserWindow', create, {
      fromId: (id: number) => faceOf([...windows].find(({ face }) => (face as { id: number }).id === id)),
      fromWebContents: (of: object) => faceOf([...windows].find(({ contents }) => contents.contents === of)),
      getFocusedWindow: () => faceOf([...windows].find((window) => window.isFocused())),
    }),
    allContents: () => [...windows].map(({ contents }) => contents.contents),
    /** Returns false when a window refused to close. */
    closeAll: () => [...windows].every((window) => window.close()),
  }
}
