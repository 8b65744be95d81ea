/*
 * Tests the Windows side of the login item: a registration that the user switched off, the command
 * that identifies it, and the argument that marks a start at login.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { relaunchArguments } from '../relaunch-arguments.ts'

const app = vi.hoisted(() => ({ getLoginItemSettings: vi.fn(), setLoginItemSettings: vi.fn() }))
vi.mock('electron', () => ({ app }))
const { platform } = process
// The platform is replaced with `defineProperty`, which restoring mocks doesn't undo, so it is put
// back by hand.
afterEach(() => void Object.defineProperty(process, 'platform', { value: platform }))

it('detects on Windows that the user has disabled the login item', async () => {
  // Set before `createLoginItem`, which reads the platform once and keeps the result.
  Object.defineProperty(process, 'platform', { value: 'win32' })
  const loginItem = (await import('./login-item.ts')).createLoginItem()
  // Registered, but Windows won't launch it, so `read` must report false.
  app.getLoginItemSettings.mockReturnValue({ openAtLogin: true, executableWillLaunchAtLogin: false })
  expect(loginItem.read()).toEqual({ openAtLogin: false, wasOpenedAtLogin: false })
  // Windows identifies a registration by the command line that created it.
  loginItem.write(true)
  const command = { path: process.execPath, args: ['--opened-at-login'] }
  expect(app.getLoginItemSettings).toHaveBeenCalledWith(command)
  expect(app.setLoginItemSettings).toHaveBeenCalledWith({ ...command, openAtLogin: true })

  vi.spyOn(process, 'argv', 'get').mockReturnValue([process.execPath, ...command.args])
  expect(loginItem.read().wasOpenedAtLogin).toBe(true)
  // The mark is dropped on relaunch; otherwise the new process would also count as opened at
  // login.
  expect(relaunchArguments(process.argv.slice(1))).toEqual([])
  vi.restoreAllMocks()
})
