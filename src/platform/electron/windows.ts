import { existsSync } from 'node:fs'
import { BrowserWindow, type BrowserWindowConstructorOptions, type Event, type Input } from 'electron'
import { definedFields } from '../../shared/util/present.ts'
import { isPageAddress, pageAddress } from '../page-scheme.ts'
import type { Rectangle } from '../screen.ts'
import type { AppWindow, WindowEvents, WindowOptions, Windows } from '../windows.ts'
import { writeBootArguments } from './boot-arguments.ts'
import { builtFile } from './built-files.ts'
import { listen } from './listen.ts'
import { createPageProtocol } from './page-protocol.ts'
import { createPage } from './pages.ts'
import { whileAlive } from './while-alive.ts'

/** Called when a window opens or shows, when its content protection changes, and when it has closed. */
type NoteWindow = (id: number, isProtected: boolean) => void

/** `created` is called for each window before it is returned. */
export function createWindows(created: (window: AppWindow) => void, note: NoteWindow): Windows {
  const windows = new Set<AppWindow>()
  const pageProtocol = createPageProtocol(builtFile('renderer', ''))
  return {
    create(options) {
      const window = adapt(new BrowserWindow(nativeOptions(options)), options, note)
      windows.add(window)
      window.on('closed', () => windows.delete(window))
      created(window)
      return window
    },
    all: () => [...windows].filter((window) => !window.isDestroyed()),
    pageAddress,
    fileAddress: pageProtocol.share,
  }
}

/** Without undefined values, because Electron treats a present key as set: `frame: undefined` would remove the frame. */
function nativeOptions({ page, panel, shadow, ...options }: WindowOptions) {
  const native: BrowserWindowConstructorOptions = {
    ...options,
    ...whole(options),
    hasShadow: shadow,
    backgroundColor: options.transparent ? '#00000000' : undefined,
    // Without a title bar to reach, a window may cover the menu bar.
    enableLargerThanScreen: options.frame === false,
    ...(panel && process.platform === 'darwin' ? { type: 'panel', acceptFirstMouse: true } : {}),
    webPreferences: definedFields({
      contextIsolation: true,
      nodeIntegration: false,
      sandbox: true,
      preload: page.bridge === false ? undefined : builtFile('preload', 'electron.cjs'),
      additionalArguments: page.bridge === false ? undefined : [writeBootArguments(page.bootArguments)],
      backgroundThrottling: page.throttleWhenHidden,
      autoplayPolicy:
        page.playWithoutGesture === false ? 'document-user-activation-required' : 'no-user-gesture-required',
    }),
  }
  return definedFields(native)
}

/** Electron ignores fractional sizes and would use its default size. */
function whole({ x, y, width, height }: Partial<Rectangle>): Partial<Rectangle> {
  const round = (value?: number) => (value === undefined ? undefined : Math.round(value))
  return definedFields({ x: round(x), y: round(y), width: round(width), height: round(height) })
}

/** On some systems Electron's "moved" and "resized" do not fire for programmatic changes. */
const nativeEvents: Partial<Record<keyof WindowEvents, string>> = { moved: 'move', resized: 'resize' }

/** With Command, these quit, close, hide and minimize by the application's menu. */
const MENU_KEYS = new Set(['Q', 'W', 'H', 'M'])

function adapt(native: BrowserWindow, options: WindowOptions, note: NoteWindow): AppWindow {
  const { page, panel = false, show = true, skipTaskbar = false } = options
  const alive = whileAlive(native)
  // macOS counts a window as visible once it is on the screen, which is a moment after it was shown.
  let appearing = show
  for (const event of ['show', 'hide', 'minimize']) {
    listen(native, event, () => {
      appearing = false
    })
  }

  const { id } = native
  let isProtected = false
  const noteChange = () => note(id, isProtected)
  noteChange()
  listen(native, 'show', noteChange)
  listen(native, 'closed', () => note(id, false))

  let lastBounds = native.getBounds()
  function bounds() {
    if (!native.isDestroyed()) lastBounds = native.getBounds()
    return lastBounds
  }

  const isVisible = () => !native.isDestroyed() && (appearing || native.isVisible())

  const isMacPanel = panel && process.platform === 'darwin'
  /** macOS passes the focus on to the page of the main window, which a panel can't be. */
  function focusPage(): void {
    if (isMacPanel && isVisible()) native.webContents.focus()
  }

  // A panel gets the keys without its application becoming active. The user means the application in the menu bar.
  if (isMacPanel) {
    listen(native.webContents, 'before-input-event', (event: Event, { meta, key, code }: Input) => {
      // Other alphabets have their Latin letters on these keys.
      const letter = /^[a-z]$/i.test(key) ? key.toUpperCase() : code.replace('Key', '')
      if (meta && MENU_KEYS.has(letter)) event.preventDefault()
    })
  }

  let clickThrough = { on: false, forwardMoves: false }
  const applyClickThrough = alive(() => {
    const { on, forwardMoves } = clickThrough
    native.setIgnoreMouseEvents(on, { forward: forwardMoves && isVisible() })
  })
  // While any window forwards moves, Windows has this process handle each mouse move in the whole system.
  for (const event of ['show', 'hide']) {
    listen(native, event, () => {
      if (clickThrough.forwardMoves) applyClickThrough()
    })
  }

  return {
    id,
    page: createPage(native.webContents, page.name),
    async load(address) {
      // Electron would load an empty document instead.
      if (
        isPageAddress(address) &&
        !existsSync(builtFile('renderer', decodeURIComponent(new URL(address).pathname)))
      )
        throw Object.assign(new Error(`there is no page ${address}`), { code: 'ERR_FILE_NOT_FOUND' })
      await native.loadURL(address)
    },
    isDestroyed: () => native.isDestroyed(),
    isVisible,
    isFocused: () => !native.isDestroyed() && native.isFocused(),
    show: alive(() => {
      appearing = !native.isVisible()
      native.show()
      focusPage()
    }),
    showInactive: alive(() => {
      appearing = !native.isVisible()
      native.showInactive()
    }),
    hide: alive(() => {
      appearing = false
      native.hide()
    }),
    focus: alive(() => {
      native.focus()
      focusPage()
    }),
    close: alive(() => native.close()),
    destroy: alive(() => native.destroy()),
    bounds,
    setBounds: alive((change) => {
      const before = native.getBounds()
      const next = { ...before, ...whole(change) }
      // Some systems hold a window that is not resizable at its first size.
      const unlock = !native.isResizable() && (next.width !== before.width || next.height !== before.height)
      if (unlock) {
        native.setResizable(true)
        native.setMinimumSize(1, 1)
      }
      native.setBounds(whole(change))
      if (unlock) native.setResizable(false)
    }),
    center: alive(() => native.center()),
    moveToTop: alive(() => {
      // It would show a hidden window.
      if (isVisible()) native.moveTop()
    }),
    setOpacity: alive((opacity) => native.setOpacity(opacity)),
    setShadow: alive((on) => native.setHasShadow(on)),
    setResizable: alive((on) => native.setResizable(on)),
    setAlwaysOnTop: alive((on, level = 'floating', relative = 0) =>
      native.setAlwaysOnTop(on, level, relative),
    ),
    setVisibleOnAllWorkspaces: alive((on) =>
      // Without the last option the Dock icon would come and go, and every window flash.
      native.setVisibleOnAllWorkspaces(on, { visibleOnFullScreen: on, skipTransformProcessType: true }),
    ),
    setClickThrough(on, forwardMoves = false) {
      clickThrough = { on, forwardMoves }
      applyClickThrough()
    },
    setFocusable: alive((on) => {
      // On macOS an unfocusable window would keep the keyboard that it has.
      if (!on && native.isFocused()) {
        native.blur()
        // Losing the focus puts the window behind the application's others.
        native.moveTop()
      }
      native.setFocusable(on)
      // Windows adds a focusable window to the taskbar.
      if (on && skipTaskbar) native.setSkipTaskbar(true)
    }),
    setThrottleWhenHidden: alive((on) => native.webContents.setBackgroundThrottling(on)),
    setContentProtection: alive((on) => {
      native.setContentProtection(on)
      if (on === isProtected) return
      isProtected = on
      noteChange()
    }),
    on(event, listener) {
      // On macOS these events follow the main window too.
      const ofPage = isMacPanel && (event === 'focus' || event === 'blur')
      return listen(ofPage ? native.webContents : native, nativeEvents[event] ?? event, () => listener())
    },
  }
}
