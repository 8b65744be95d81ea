/*
 * Tests relaunching and focusing against a fake Electron `app`, which is a real event emitter so
 * that a test can emit window events itself.
 */
import { EventEmitter } from 'node:events'
import { afterEach, expect, it, vi } from 'vitest'

const app = Object.assign(new EventEmitter(), {
  isPackaged: true,
  getVersion: () => '1.0.0',
  getAppPath: () => 'C:\\Jarn',
  getPath: () => 'C:\\Jarn',
  relaunch: vi.fn(),
})
vi.mock('electron', () => ({ app }))
/**
 * Imported after `app` is assigned, because loading the module runs the mock's factory, which
 * reads it.
 */
const { createApplication } = await import('./application.ts')

afterEach(() => vi.restoreAllMocks())

it('relaunches with its arguments, except the link that started it', () => {
  vi.spyOn(process, 'argv', 'get').mockReturnValue(['Jarn.exe', 'C:\\Jarn', '--jarn-debug', 'jarn://open/'])
  createApplication(() => () => {}).relaunch()
  expect(app.relaunch.mock.calls).toEqual([[{ args: ['C:\\Jarn', '--jarn-debug'] }]])
})

it('gives the keyboard on Windows to the window that had it last', () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  const { focus } = createApplication(() => () => {})
  const window = { isDestroyed: () => false, focus: vi.fn() }
  // No window has had the focus yet, so this call does nothing, and only the second one is
  // counted.
  focus()
  app.emit('browser-window-focus', {}, window)
  focus()
  expect(window.focus).toHaveBeenCalledOnce()
})
