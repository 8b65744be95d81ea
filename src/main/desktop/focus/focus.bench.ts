/*
 * Measures how long a front application read and a whole focus read take when the front store
 * answers them. The system reads behind the store are replaced by counters, and the run throws if
 * they were used too often, so that a slow path can't pass as a store figure.
 */
import type { Figure } from '../../../../scripts/figure.ts'
import { ComputerFocusGuard } from './computer-focus-guard.ts'
import { FocusCache } from './focus-cache.ts'
import { readFocusState } from './focus-state.ts'
import { createFrontApps } from './frontmost.ts'

const READS = 5000
const WARM_UP_READS = 500

/** The typical time of one read, excluding interference from other processes. */
async function typicalMs(read: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  for (let each = 0; each < READS; each++) {
    const start = performance.now()
    await read()
    times.push(performance.now() - start)
  }
  // Drops the first 500 times and takes the middle of the other 4500, at index 2250. A median,
  // unlike a mean, is hardly moved by a few slow outliers. The comparator is needed because sort
  // compares numbers as text by default.
  return times.slice(WARM_UP_READS).sort((a, b) => a - b)[(READS - WARM_UP_READS) >> 1]!
}

export default async function measureFocus(): Promise<Figure[]> {
  const notes = { name: 'Notes', bundle: 'com.apple.Notes' }
  const front = { app: 'Notes', bundle: notes.bundle, pid: 7, lastInputAt: 1, inputAvailable: true, seq: 1 }
  let processes = 0
  // Counted as well as rejected, because a caller may swallow the rejection and still return a
  // value.
  const start = () => {
    processes++
    return Promise.reject(new Error('a process was started'))
  }

  const { getFrontmostAppInfo, setFrontmostStore } = createFrontApps({
    os: { name: 'darwin', run: start },
    runHelper: start,
    listWindows: start,
    isJarnApp: () => false,
    cachedAppVersion: () => '',
  })
  setFrontmostStore(() => front)
  const frontMs = await typicalMs(() => getFrontmostAppInfo({ quiet: true, fromStore: true }))

  let systemReads = 0
  const guard = new ComputerFocusGuard({ idle: () => ({ source: 'tap', idleMs: 9000 }), now: Date.now })
  const cache = new FocusCache({ enabled: () => true, store: () => front })
  const focusMs = await typicalMs(() =>
    readFocusState({
      isSpaceSwitchPending: () => false,
      guard,
      ...cache.read({
        // The cache falls back on these two reads, and both raise the same count. Ten calls in all
        // are tolerated over the 5000 reads.
        async frontmost() {
          systemReads++
          return notes
        },
        async windowOwner() {
          systemReads++
          return { pid: 7, windowId: 1 }
        },
      }),
      isJarn: () => false,
      handOff: async () => null,
      pause: async () => {},
      log: () => {},
    }),
  )
  // The first read asks the system, and so does one a second for the window.
  if (processes > 0 || systemReads > 10) throw new Error('The front store didn’t serve the focus reads.')
  return [
    { name: 'The front application from the store', value: frontMs, unit: 'ms', limit: 0.2 },
    { name: 'A whole focus read served by the store', value: focusMs, unit: 'ms', limit: 0.2 },
  ]
}
