import { expect, test, vi } from 'vitest'
import { createWindowsAppLists, parseTasklist, trayApps } from './windows-app-lists.ts'

const TASKS =
  '"System Idle Process","0","Services","0","8 K"\r\n"Syncer.exe","4","Console","1","9 K"\r\nINFO: "x.exe"\r\n"syncer.EXE","5"\r\n"Syncer.exe","6"'

test('reads each process name once', () => {
  expect(parseTasklist(TASKS)).toEqual(['System Idle Process', 'Syncer', 'syncer'])
})

test.each([
  [['Notepad'], ['Cloud Syncer', 'Vpn'], ['cloudsyncer', 'CloudSyncer', 'vpn'], ['Cloud Syncer']],
  [['Cloud Syncer'], ['Cloud Syncer'], ['cloudsyncer'], []],
])('with %s in windows and %s installed, %s is %s', (running, installed, processes, found) => {
  expect(trayApps(running, installed, processes)).toEqual(found)
})

test('refreshes due lists together, and keeps the old names when that fails', async () => {
  let time = 0
  let fails = false
  const run = vi.fn(async (tool: string) => {
    if (fails) throw new Error('no')
    return {
      code: 0,
      stdout: /tasklist/.test(tool) ? TASKS : 'Paint\r\n\r\n Notepad \r\nPaint\r\nSafari (Mac)\r\n',
      stderr: '',
    }
  })
  const lists = createWindowsAppLists({ os: { name: 'win32', run }, now: () => time })
  await Promise.all([lists.refreshNativeApps(), lists.refreshNativeApps()])
  expect(lists.startAppNames()).toEqual(['Paint', 'Notepad'])
  expect(lists.processNames()).toContain('Syncer')
  await lists.refreshNativeApps()
  expect(run).toHaveBeenCalledTimes(2)

  time = 60_000
  fails = true
  await lists.refreshNativeApps()
  await lists.refreshNativeApps()
  expect(run).toHaveBeenCalledTimes(4)
  expect(lists.processNames()).toContain('Syncer')
})
