import { afterEach, expect, it, vi } from 'vitest'
import { createScreenPrefetch, type ScreenPrefetchDeps } from './prefetch.ts'

afterEach(() => vi.useRealTimers())

function setUp() {
  vi.useFakeTimers({ now: 1e12 })
  const pictures: PromiseWithResolvers<string>[] = []
  const prefetch = createScreenPrefetch({
    frontApp: () => 'Notes',
    windowFrame() {
      pictures.push(Promise.withResolvers())
      return pictures.at(-1)!.promise
    },
  } as unknown as ScreenPrefetchDeps)
  const start = (reason: string) => prefetch.start(reason, { text: false, frame: true })
  return { pictures, prefetch, start }
}

it.each([
  ['while the user goes on typing', 'typing', 3500, 'typing'],
  ['when the user has finished speaking', 'ptt', 1000, 'release'],
])('takes a new picture %s, and does not let the ask wait for it', async (_when, begin, ms, again) => {
  const { pictures, prefetch, start } = setUp()
  start(begin)
  pictures[0]!.resolve('first')
  await vi.advanceTimersByTimeAsync(ms)
  start(again)
  expect([await prefetch.frame(), pictures.length]).toEqual(['first', 2])
  pictures[1]!.resolve('second')
  await vi.advanceTimersByTimeAsync(0)
  expect([await prefetch.frame(), pictures.length]).toEqual(['second', 2])
})

it.each([
  ['the keys are pressed to speak', ({ start }: ReturnType<typeof setUp>) => start('ptt')],
  ['the user came from another window', ({ prefetch }: ReturnType<typeof setUp>) => prefetch.forget()],
])('never returns an earlier picture once %s', async (_when, happen) => {
  const world = setUp()
  world.start('typing')
  world.pictures[0]!.resolve('earlier')
  await vi.advanceTimersByTimeAsync(1000)
  happen(world)
  const frame = world.prefetch.frame()
  world.pictures[1]!.resolve('now')
  expect(await frame).toBe('now')
})
