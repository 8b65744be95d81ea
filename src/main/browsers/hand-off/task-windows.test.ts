import { expect, it, vi } from 'vitest'
import { createTaskWindows } from './task-windows.ts'

it('ends a browser that was started for a task before the application quits, though no window opened in it', async () => {
  const release = vi.fn(async () => {})
  const launched = { isLaunchedFirefox: () => false, launchApp: async () => {}, release }
  const workers = { openUserBrowserSession: async () => ({ ok: false, reason: 'js-off', detail: 'Off.' }) }
  const windows = createTaskWindows({ launched, workers } as unknown as Parameters<
    typeof createTaskWindows
  >[0])
  const surface = {
    link: { crewId: 'c', workerId: 'w' },
    holder: { taskId: 'one', label: 'Jarn' },
    artifactDir: '',
  }
  const choice = { mode: 'user', app: 'Safari', launch: 'applescript' } as const
  expect(await windows.open(choice, surface)).toMatchObject({ reason: 'js-off' })
  await windows.beforeQuit()
  expect(release).toHaveBeenCalledExactlyOnceWith('one')
})
