import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import { keychain } from '../account/client.testing.ts'
import { createLifecycle } from '../lifecycle/lifecycle.ts'
import { installStorage } from './install.ts'
import { createKeyValueStores } from './key-value-store.ts'
import { reportPersistence } from './persistence-events.ts'

it.each([
  ['darwin', 'Your Mac'],
  ['win32', 'Your PC'],
])('names the machine when the disk is full on %s', async (name, machine) => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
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
  await lifecycle.startAreas()
  reportPersistence({ store: 'timers', ok: false, diskFull: true })
  await Promise.resolve()
  expect(notice.mock.calls).toEqual([[expect.stringContaining(`${machine} is low on disk space`)]])
})
