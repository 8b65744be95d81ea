import { expect, it } from 'vitest'
import { factsFor, foldSample, type RoomDwellState, roomSignature, storedRooms } from './dwell.ts'

const MINUTE_MS = 60_000
const START = new Date(2026, 2, 3, 12).getTime()
const EMPTY = { days: {}, offered: {} }

/** Samples every five minutes. */
function stay(state: ReturnType<typeof storedRooms>, sig: string, from: number, samples: number) {
  return Array.from({ length: samples }, (_, n) => from + n * 5 * MINUTE_MS).reduce(
    (each, at) => foldSample(each, sig, at, 5 * MINUTE_MS),
    state,
  )
}

it('credits the time between samples of one room, but not a change of rooms or a long gap', () => {
  const sig = roomSignature(['Notes', 'Mail', 'Notes'])
  expect(sig).toBe('Mail|Notes')
  const state = stay(EMPTY, sig, START, 8)
  expect(factsFor(state, sig)).toEqual({ sig, dwellMs: 35 * MINUTE_MS, daysSeen: 1 })
  expect(foldSample(state, '', START, 1)).toBe(state)
  const later = foldSample(state, sig, START + 300 * MINUTE_MS, 5 * MINUTE_MS)
  expect(factsFor(later, sig).dwellMs).toBe(35 * MINUTE_MS)
  expect(factsFor(stay(later, 'Music', START + 301 * MINUTE_MS, 1), sig)).toMatchObject({
    dwellMs: 0,
    daysSeen: 1,
  })
})

it('forgets the oldest days and rooms', () => {
  const dayAt = (day: number) => new Date(2026, 0, 1 + day, 12).getTime()
  const month = Array.from({ length: 32 }, (_, day) => dayAt(day))
  const used = month.reduce((state, at) => stay(state, 'Mail', at, 2), storedRooms(null))
  expect(Object.keys(used.days.Mail!)).toHaveLength(30)
  expect(used.days.Mail).not.toHaveProperty('2026-01-02')

  const rooms = Array.from({ length: 41 }, (_, n) => `App ${n}`)
  const start: RoomDwellState = { ...EMPTY, offered: { 'App 0': 1, 'App 9': 2 } }
  const many = rooms.reduce((state, sig, n) => stay(state, sig, dayAt(n), 2), start)
  expect(Object.keys(many.days)).toHaveLength(40)
  expect(many.offered).toEqual({ 'App 9': 2 })
})

it('keeps the valid part of a stored state', () => {
  const current = { sig: 'Mail', sampledAt: 5, dwellMs: -1 }
  const stored = {
    current,
    days: { Mail: { a: 1, b: 0, c: 'x' }, Notes: 3 },
    offered: { Mail: 7, Notes: 'x' },
  }
  expect(storedRooms(stored)).toEqual({
    current: { sig: 'Mail', since: 5, sampledAt: 5, dwellMs: 0 },
    days: { Mail: { a: 1 } },
    offered: { Mail: 7 },
  })
  expect(storedRooms({ current: { sig: 'Mail' } })).toEqual(EMPTY)
})
