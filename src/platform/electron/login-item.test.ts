import { afterEach, expect, it, vi } from 'vitest'

const app = vi.hoisted(() => ({ getLoginItemSettings: vi.fn(), setLoginItemSettings: vi.fn() }))
vi.mock('electron', () => ({ app }))
const { platform } = process
afterEach(() => void Object.defineProperty(process, 'platform', { value: platform }))

it('sees on Windows that the person has switched the login item off', async () => {
  Object.defineProperty(process, 'platform', { value: 'win32' })
  const loginItem = (await import('./login-item.ts')).createLoginItem()
  app.getLoginItemSettings.mockReturnValue({ openAtLogin: true, executableWillLaunchAtLogin: false })
  expect(loginItem.read()).toEqual({ openAtLogin: false, wasOpenedAtLogin: false })
  // Windows finds a registration only by the command line that it was made with.
  loginItem.write(true)
  const command = { path: process.execPath, args: [] }
  expect(app.getLoginItemSettings).toHaveBeenCalledWith(command)
  expect(app.setLoginItemSettings).toHaveBeenCalledWith({ ...command, openAtLogin: true })
})
