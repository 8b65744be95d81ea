import { afterEach, expect, it, vi } from 'vitest'
import { watchUntouched } from './untouched.ts'
import { createUserIdle } from './user-idle.ts'

afterEach(() => void vi.useRealTimers())

it.each([
  ['nobody has used the computer', {}, true],
  ['the user has pressed a key', { userAt: 8000 }, false],
  ['Jarn has pressed a key', { jarnAt: 8000 }, false],
  ['another app came forward', { front: 'Notes' }, false],
  ['the front app is unknown', { front: undefined }, false],
])('after %s since the ask, it is untouched: %o', async (_what, change, expected) => {
  vi.useFakeTimers({ now: 5_000_000 })
  const start = Date.now()
  // The key that sent the ask is released a moment later.
  const desk = { userAt: 100, jarnAt: -5000, front: 'Chat' as string | undefined }
  const lastSynthInputAt = () => start + desk.jarnAt
  const isUntouched = watchUntouched({
    lastSynthInputAt,
    userIdle: createUserIdle({
      tap: () => null,
      systemIdleSeconds: () => Math.floor((Date.now() - start - Math.max(desk.userAt, desk.jarnAt)) / 1000),
      lastSynthInputAt,
    }),
    async userFrontApp() {
      if (!desk.front) throw new Error('no front')
      return { name: desk.front }
    },
  })
  vi.advanceTimersByTime(10_000)
  Object.assign(desk, change)
  expect(await isUntouched()).toBe(expected)
})
