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

it('takes a new picture while the user goes on typing, and does not let the ask wait for it', async () => {
  const { pictures, prefetch, start } = setUp()
  start('typing')
  pictures[0]!.resolve('first')
  await vi.advanceTimersByTimeAsync(3500)
  start('typing')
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
