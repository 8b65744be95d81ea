/*
 * Drives the window adapter through its public methods and checks what reaches a fake native
 * window, or what the adapter reports when the fake emits events. Tests set the fake's fields
 * directly to put it on the screen, focus it or break its page. The platform is replaced where
 * behaviour differs between macOS and Windows, and restored after each test.
 */
import { EventEmitter } from 'node:events'
import type { Input } from 'electron'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { WindowOptions } from '../windows.ts'
import { readBootArguments } from './boot-arguments.ts'

/** A minimal fake of Electron's window. It throws once it is destroyed. */
class FakeWindow extends EventEmitter {
  /**
   * The window constructed last. Tests reach the native side through it, because the adapter
   * doesn't expose it.
   */
  static last: FakeWindow
  id = 1
  destroyed = false
  /**
   * Neither show nor hide changes this, so a test can hold the moment between the call and the
   * window's appearance.
   */
  onScreen = false
  webContents = Object.assign(new EventEmitter(), {
    id: 7,
    crashed: false,
    mainFrame: { detached: false, isDestroyed: () => false } as object | null,
    // Reads the window's own flag, so the page is destroyed together with its window.
    isDestroyed: () => this.destroyed,
    isCrashed: () => this.webContents.crashed,
    setWindowOpenHandler() {},
    send: vi.fn(),
  })
  inTaskbar = false
  setBounds = vi.fn()
  options: Record<string, unknown> & { webPreferences: Record<string, unknown> }
  constructor(options: FakeWindow['options']) {
    super()
    this.options = options
    FakeWindow.last = this
  }
  /**
   * Makes an unguarded call fail its test. The isDestroyed method must not go through here, since
   * the adapter asks it first to decide whether a call may go on.
   */
  private ifAlive<T>(value: T): T {
    if (this.destroyed) throw new TypeError('Object has been destroyed')
    return value
  }
  isDestroyed = () => this.destroyed
  isVisible = () => this.ifAlive(this.onScreen)
  getBounds = () => this.ifAlive({ x: 1, y: 2, width: 30, height: 40 })
  show = () => this.ifAlive(undefined)
  hide = () => this.ifAlive(undefined)
  focused = false
  isFocused = () => this.focused
  blur = vi.fn()
  moveTop = vi.fn()
  forwardsMoves = false
  setIgnoreMouseEvents(_ignore: boolean, { forward }: { forward: boolean }) {
    this.forwardsMoves = forward
  }
  // As on Windows.
  setFocusable = (on: boolean) => this.setSkipTaskbar(!on)
  setSkipTaskbar(skip: boolean) {
    this.inTaskbar = !skip
  }
  destroy() {
    this.destroyed = true
  }
}

vi.mock('electron', () => ({ BrowserWindow: FakeWindow }))
vi.mock('./page-protocol.ts', () => ({ createPageProtocol: () => ({}) }))
/**
 * Imported only now, because loading it runs the mock factory above, which needs the FakeWindow
 * class to exist.
 */
const { createWindows } = await import('./windows.ts')

const page = { bootArguments: ['--a', 'b "c"', '', 'é 100%'] }
const create = (options: Partial<WindowOptions> = {}) => {
  const window = createWindows(
    () => {},
    () => {},
  ).create({ width: 300, height: 200, page, ...options })
  return { window, native: FakeWindow.last }
}

beforeEach(() => vi.clearAllMocks())
afterEach(() => vi.restoreAllMocks())

it('passes only the given options to Electron, as integers', () => {
  // The width 99.6 is rounded to 100. The undefined fields must vanish as keys, not merely stay
  // undefined, which is why the check below is for the property itself.
  const { native } = create({ width: 99.6, frame: undefined, x: undefined })
  expect(native.options).toMatchObject({ width: 100, height: 200 })
  for (const name of ['frame', 'x', 'hasShadow', 'backgroundColor'])
    expect(native.options).not.toHaveProperty(name)
  expect(native.options.webPreferences).toMatchObject({
    sandbox: true,
    contextIsolation: true,
    nodeIntegration: false,
  })
  // Reads the arguments back as the page would, so quotes, spaces, accents and percent signs must
  // survive being packed into a command-line argument.
  expect(
    readBootArguments(['app', ...(native.options.webPreferences.additionalArguments as string[])]),
  ).toEqual(page.bootArguments)
  const { preload } = create({ page: { bootArguments: [], bridge: false } }).native.options.webPreferences
  expect(preload).toBeUndefined()
})

it('counts a window as visible from the moment it is shown', () => {
  const { window, native } = create({ show: false })
  expect(window.isVisible()).toBe(false)
  window.show()
  // The fake is still off the screen, so this answer comes from the adapter's own flag, which show
  // sets when the native window isn't visible yet.
  expect(window.isVisible()).toBe(true)
  native.onScreen = true
  // The event clears that flag, and from here on the native state alone decides.
  native.emit('show')
  native.onScreen = false
  native.emit('minimize')
  expect(window.isVisible()).toBe(false)
})

it('keeps a window out of the taskbar after it becomes focusable again', () => {
  const { window, native } = create({ skipTaskbar: true })
  window.setFocusable(false)
  // The fake puts itself in the taskbar here, as its setFocusable(true) calls
  // setSkipTaskbar(false), so the adapter has to set the option again afterwards.
  window.setFocusable(true)
  expect(native.inTaskbar).toBe(false)
})

it('forwards mouse moves only while the window is shown', () => {
  const { window, native } = create({ show: false })
  window.setClickThrough(true, true)
  // Forwarding was requested while the window was hidden, so the first value is false. The request
  // is remembered and applied again at each show and hide.
  const forwarded = [native.forwardsMoves]
  for (const shown of [true, false]) {
    native.onScreen = shown
    native.emit(shown ? 'show' : 'hide')
    forwarded.push(native.forwardsMoves)
  }
  expect(forwarded).toEqual([false, true, false])
})

it('keeps a window above the others when it gives up the focus', () => {
  const { window, native } = create()
  // Without the focus the adapter would skip both blur and moveTop.
  native.focused = true
  window.setFocusable(false)
  expect(native.moveTop).toHaveBeenCalledAfter(native.blur)
})

it.each([
  ['darwin', 'page'],
  ['win32', 'window'],
] as const)('takes the focus events of a panel on %s from its %s', (system, source) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue(system)
  const { window, native } = create({ panel: true })
  const focused = vi.fn()
  window.on('focus', focused)
  native.emit('focus')
  // On macOS the adapter listens to the page, so the window's event counts for nothing and the
  // page's event brings the total to 1. On Windows the window's event already makes it 1 and the
  // page's adds none.
  expect(focused).toHaveBeenCalledTimes(source === 'window' ? 1 : 0)
  native.webContents.emit('focus')
  expect(focused).toHaveBeenCalledTimes(1)
})

// A Latin letter in key wins over the position in code: "q" on KeyA is kept from the menu, while
// "a" on KeyQ is not. For "й" the adapter falls back to the code, and KeyQ gives Q.
it.each<[string, string, boolean, Partial<Input>, boolean]>([
  ['Command + Q in a panel', 'darwin', true, { key: 'q' }, true],
  ['Command + Q on a Russian keyboard', 'darwin', true, { key: 'й' }, true],
  [
    'Command + Q on a French keyboard, where it lies elsewhere',
    'darwin',
    true,
    { key: 'q', code: 'KeyA' },
    true,
  ],
  ['Command + A on a French keyboard', 'darwin', true, { key: 'a' }, false],
  ['Command + C', 'darwin', true, { key: 'c', code: 'KeyC' }, false],
  ['a "q" that is typed', 'darwin', true, { key: 'q', meta: false }, false],
  ['Command + Q in an ordinary window', 'darwin', false, { key: 'q' }, false],
  ['the Windows key and Q', 'win32', true, { key: 'q' }, false],
])('keeps from the menu or not: %s', (_keys, system, panel, input, isKept) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue(system as NodeJS.Platform)
  const { native } = create({ panel })
  const event = { preventDefault: vi.fn() }
  // Each row overrides these defaults, which describe Command with the key at the Q position.
  native.webContents.emit('before-input-event', event, {
    type: 'keyDown',
    code: 'KeyQ',
    meta: true,
    ...input,
  })
  expect(event.preventDefault).toHaveBeenCalledTimes(isKept ? 1 : 0)
})

it('ignores calls after the window is destroyed', () => {
  const { window, native } = create()
  window.destroy()
  window.show()
  window.setBounds({ x: 5 })
  window.page.send('news')
  // The bounds are the last ones read while the window lived. It was created as shown, yet it
  // counts as invisible, because destruction is checked before the flag.
  expect([window.isVisible(), window.bounds()]).toEqual([false, { x: 1, y: 2, width: 30, height: 40 }])
  expect(native.setBounds).not.toHaveBeenCalled()
  expect(native.webContents.send).not.toHaveBeenCalled()
})

it.each([
  [
    'crashed',
    (contents: FakeWindow['webContents']) => {
      contents.crashed = true
    },
  ],
  [
    'between two documents',
    (contents: FakeWindow['webContents']) => {
      contents.mainFrame = null
    },
  ],
  [
    'in a detached frame',
    (contents: FakeWindow['webContents']) => {
      contents.mainFrame = { detached: true, isDestroyed: () => false }
    },
  ],
  [
    'in an unknown state',
    (contents: FakeWindow['webContents']) => {
      // A state that can't be read counts as unable to receive, and the error must not reach the
      // caller.
      contents.isCrashed = () => {
        throw new Error()
      }
    },
  ],
])('a page %s receives nothing', (_state, change) => {
  const { window, native } = create()
  // Shows that the page could receive before the change, so the later false is due to the change
  // alone.
  expect(window.page.canReceive()).toBe(true)
  change(native.webContents)
  expect(window.page.canReceive()).toBe(false)
})
