/*
 * Starts the storage area on a temporary folder with a stubbed platform and checks the lines that
 * reach the user. The tests report failures through the module-wide persistence events and expect
 * exactly one call of the notice mock that `start` hands back.
 */
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import { keychain } from '../account/client.testing.ts'
import { createLifecycle } from '../lifecycle/lifecycle.ts'
import { installStorage } from './install.ts'
import { createKeyValueStores } from './key-value-store.ts'
import { reportLostStore, reportPersistence } from './persistence-events.ts'

async function start(name = 'darwin') {
  const folder = tempFolder()
  const notice = vi.fn()
  const lifecycle = createLifecycle(folder)
  const platform = {
    application: { paths: { userData: folder, logs: folder } },
    network: { clearCaches: async () => {} },
    os: { name },
    secrets: keychain,
  }
  installStorage({
    platform: platform as never,
    lifecycle,
    config: { supabaseUrl: '' } as never,
    stores: createKeyValueStores(folder),
    notice,
  })
  // The storage area subscribes to lost stores only here, so one reported earlier would not be
  // heard.
  await lifecycle.startAreas()
  return { folder, notice }
}

it.each([
  ['darwin', 'Your Mac'],
  ['win32', 'Your PC'],
])('names the machine when the disk is full on %s', async (name, machine) => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const { notice } = await start(name)
  reportPersistence({ store: 'timers', ok: false, diskFull: true })
  // Lets the queued event reach its listeners.
  await Promise.resolve()
  expect(notice.mock.calls).toEqual([[expect.stringContaining(`${machine} is low on disk space`)]])
})

it('names all stores that could not be read in one sentence', async () => {
  const { folder, notice } = await start()
  // Must come before the reports, because the first lost store with words for the user starts the
  // five-second wait that collects the others.
  vi.useFakeTimers()
  for (const name of ['timers.json', 'rooms.json', 'jobs.json']) reportLostStore(join(folder, name))
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  expect(notice.mock.calls).toEqual([
    ['Jarn could not read your timers and reminders and your routines, because their files are damaged.'],
  ])
})
