import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { attempt } from '../../shared/util/attempt.ts'
import { type DiskProducer, MB, sizeOfAll } from './disk-budget.ts'

/** The page engine's caches under the user data folder, which it can rebuild. */
const CHROMIUM_CACHE_DIRS = [
  'Cache',
  'Code Cache',
  'GPUCache',
  'DawnGraphiteCache',
  'DawnWebGPUCache',
  'GrShaderCache',
  'GraphiteDawnCache',
  'ShaderCache',
]

interface DiskProducerFolders {
  userData: string
  logs?: string
  /** Clears the caches through the engine, because its files must not be deleted while it runs. */
  clearChromiumCache?: () => Promise<void>
}

export function defaultDiskProducers({
  userData,
  logs,
  clearChromiumCache,
}: DiskProducerFolders): DiskProducer[] {
  const caches = CHROMIUM_CACHE_DIRS.map((name) => join(userData, name))
  const accounts = attempt(() => readdirSync(join(userData, 'accounts'))) ?? []
  const producers: DiskProducer[] = [
    // Also catches the thumbnails of earlier runs, which the timeline itself no longer counts.
    ...accounts.map((account) => ({
      name: 'screen-timeline-thumbs',
      dir: join(userData, 'accounts', account, 'screen-timeline', 'thumbs'),
      capBytes: 200 * MB,
      lowDiskCapBytes: 40 * MB,
    })),
    {
      name: 'chromium-cache',
      dirs: caches,
      capBytes: 512 * MB,
      lowDiskCapBytes: 64 * MB,
      prune:
        clearChromiumCache &&
        (async ({ usedBytes }) => {
          await clearChromiumCache()
          return usedBytes - (await sizeOfAll(caches))
        }),
    },
  ]
  if (logs !== undefined) {
    producers.push({
      name: 'traces',
      dir: join(logs, 'traces'),
      capBytes: 150 * MB,
      lowDiskCapBytes: 20 * MB,
      maxEntries: 120,
    })
  }
  return producers
}
