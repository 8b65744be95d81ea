/*
 * Serves the audio facts from a cache in front of a slow system read. Without a cache the caller
 * waits for the read, and calls that arrive meanwhile share it. With a stale cache the caller gets
 * the old facts while a new read replaces them.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { AudioInputFacts } from '../../../shared/ipc/audio.ts'
import { parseAudioProfiler } from './audio-profile.ts'
import { readLidFromIoreg } from './lid.ts'

export const CACHE_MS = 10_000
const PROFILE_TIMEOUT_MS = 5000

/** The audio devices' transports and the lid's state. Reading them is slow, so stale facts are served at once. */
export function createAudioInputFacts(os: Pick<OperatingSystem, 'name' | 'run'>) {
  let cache: { facts: AudioInputFacts; at: number } | undefined
  let inFlight: Promise<AudioInputFacts> | undefined

  async function readSystem(): Promise<AudioInputFacts> {
    const [profile, lidClosed] = await Promise.all([
      os
        .run('/usr/sbin/system_profiler', ['SPAudioDataType', '-json'], { timeoutMs: PROFILE_TIMEOUT_MS })
        .catch(() => null),
      readLidFromIoreg(os),
    ])
    // A profiler run that failed or timed out is null by now, so the lid's state is still
    // returned.
    return { ...parseAudioProfiler(profile?.stdout ?? ''), lidClosed }
  }

  function probe(): Promise<AudioInputFacts> {
    if (inFlight !== undefined) return inFlight
    const read = readSystem().then((facts) => {
      // A fresh read that began meanwhile wins.
      if (inFlight === read) {
        cache = { facts, at: Date.now() }
        inFlight = undefined
      }
      return facts
    })
    // Set before the callback above can run, because promise callbacks run later, so the
    // comparison there sees this read.
    inFlight = read
    return read
  }

  /** Never rejects. */
  async function readAudioInputFacts({ fresh = false } = {}): Promise<AudioInputFacts> {
    if (os.name !== 'darwin') return { transports: {}, lidClosed: null, defaultOutputTransport: null }
    if (fresh) {
      cache = undefined
      // Forgetting the pending read makes `probe` start another, and keeps the older one from
      // filling the cache when it ends.
      inFlight = undefined
    }
    if (!cache) return probe()
    if (Date.now() - cache.at >= CACHE_MS) void probe()
    return cache.facts
  }

  return { readAudioInputFacts, refreshAudioInputFacts: () => void readAudioInputFacts({ fresh: true }) }
}
