import { expect, it } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import type { Platform } from '../../platform/platform.ts'
import { loadConfig } from '../config/configuration.ts'
import { createLifecycle } from '../lifecycle/lifecycle.ts'
import { createKeyValueStores } from '../storage/key-value-store.ts'
import { installAreas } from './areas.ts'

/** Returns an object that has the given fields, is empty as a list, and answers all else with another such object. */
function anything(fields: Record<string, unknown> = {}): never {
  return new Proxy(() => {}, {
    get(_target, name) {
      if (name === Symbol.iterator) return () => [].values()
      if (typeof name === 'symbol' || name === 'then') return undefined
      return name in fields ? fields[name] : anything()
    },
    apply: () => anything(),
  }) as never
}

// The installers only connect functions, so one that throws has a fault of its own, such as a step that another
// area owns already.
it('builds every area', () => {
  const folder = tempFolder()
  const paths = { application: folder, resources: folder, executable: folder, userData: folder, logs: folder }
  const platform: Platform = anything({
    application: anything({ paths, version: '1.0.0', packaged: false }),
    os: anything({ name: 'darwin', homeFolder: folder }),
  })
  const build = () =>
    installAreas({
      platform,
      lifecycle: createLifecycle(folder),
      config: loadConfig({ locked: false }),
      releaseLocked: false,
      launch: anything(),
      self: anything(),
      shutdown: anything(),
      exitMarkers: anything(),
      stores: createKeyValueStores(folder),
    })
  expect(build).not.toThrow()
})
