/*
 * Tests the profile parser on small generated JSON texts, then the cache on a fake system whose
 * profiler answers only when the test says so. Holding the answers back lets the test choose the
 * order in which overlapping reads end.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { parseAudioProfiler } from './audio-profile.ts'
import { CACHE_MS, createAudioInputFacts } from './input-facts.ts'

afterEach(() => void vi.useRealTimers())

const profile = (...items: unknown[]) => JSON.stringify({ SPAudioDataType: [{ _items: items }] })
const over = (transport: string) => ({ coreaudio_device_transport: `coreaudio_device_type_${transport}` })
const input = (_name: string, transport = 'usb') => ({ _name, coreaudio_device_input: 1, ...over(transport) })
const output = (transport: string, role: 'output' | 'system') => ({
  coreaudio_device_output: 2,
  [`coreaudio_default_audio_${role}_device`]: 'spaudio_yes',
  ...over(transport),
})

test.each([
  ['not JSON', {}, null],
  [
    profile(null, input('Pods', 'bluetooth'), input('Dock', 'hdmi')),
    { Pods: 'bluetooth', Dock: 'other' },
    null,
  ],
  [profile(output('usb', 'system'), output('builtin', 'system')), {}, 'builtin'],
  [profile(output('bluetooth', 'output'), output('builtin', 'system')), {}, 'bluetooth'],
])('reads the audio profile %s', (text, transports, defaultOutputTransport) => {
  expect(parseAudioProfiler(text)).toEqual({ transports, defaultOutputTransport })
})

test('keeps a fresh read over an older one that ends later, and refreshes stale facts behind the answer', async () => {
  vi.useFakeTimers()
  const replies: ((name: string) => void)[] = []
  const { readAudioInputFacts } = createAudioInputFacts({
    name: 'darwin',
    run: (tool) =>
      new Promise((resolve, reject) => {
        // The lid read fails at once in each round, and the facts must still arrive.
        if (tool.endsWith('ioreg')) reject(new Error('timed out'))
        else replies.push((name) => resolve({ code: 0, stdout: profile(input(name)), stderr: '' }))
      }),
  })
  const names = async (fresh = false) => Object.keys((await readAudioInputFacts({ fresh })).transports)

  // The first two calls share one read, whose answer is replies[0]. The fresh call starts its own,
  // replies[1].
  const reads = Promise.all([names(), names(), names(true)])
  replies[1]!('new')
  await vi.advanceTimersByTimeAsync(0)
  // The old read ends last. Its two callers still get 'old', but the cache must keep 'new', as the
  // next step shows.
  replies[0]!('old')
  expect(await reads).toEqual([['old'], ['old'], ['new']])

  // At exactly CACHE_MS the facts count as stale: this call still answers 'new' and starts the
  // third read behind it.
  vi.advanceTimersByTime(CACHE_MS)
  expect(await names()).toEqual(['new'])
  replies[2]!('newer')
  await vi.advanceTimersByTimeAsync(0)
  expect([await names(), replies.length]).toEqual([['newer'], 3])
})
