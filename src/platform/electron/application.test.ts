import { afterEach, expect, it, vi } from 'vitest'

const app = vi.hoisted(() => ({
  isPackaged: true,
  on() {},
  getVersion: () => '1.0.0',
  getAppPath: () => 'C:\\Jarn',
  getPath: () => 'C:\\Jarn',
  relaunch: vi.fn(),
}))
vi.mock('electron', () => ({ app }))
const { createApplication } = await import('./application.ts')

afterEach(() => vi.restoreAllMocks())

it('relaunches with its arguments, except the link that started it', () => {
  vi.spyOn(process, 'argv', 'get').mockReturnValue(['Jarn.exe', 'C:\\Jarn', '--jarn-debug', 'jarn://open/'])
  createApplication(() => () => {}).relaunch()
  expect(app.relaunch.mock.calls).toEqual([[{ args: ['C:\\Jarn', '--jarn-debug'] }]])
})
