/*
 * Checks which channels a notice takes for its urgency, the user's presence and the settings, and
 * how those settings are shaped and kept. Each fake channel appends its name to `done`, so one
 * string shows both the channels used and their order.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { tempStorage } from '../stored-file.testing.ts'
import { type NotifyRequest, NotifyRouter, type NotifyRouterDeps } from './router.ts'
import { inQuietHours } from './settings.ts'

/**
 * Local time, because quiet hours are compared with the local hour.
 */
const at = (hours: number, minutes = 0) => new Date(2027, 2, 5, hours, minutes).getTime()

beforeEach(() => {
  // 23:00 lies inside the default quiet hours, but they are off by default, so only the cases that
  // enable them are affected.
  vi.useFakeTimers({ now: at(23) })
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

function setUp(overrides: Partial<NotifyRouterDeps> = {}) {
  const done: string[] = []
  const router = new NotifyRouter({
    storagePath: tempStorage().storagePath,
    islandIdle: () => true,
    userPresence: () => 'present',
    inMeeting: async () => false,
    notch: () => done.push('notch'),
    speak: () => done.push('speak'),
    open: () => done.push('open'),
    // `push` returns the new length, so this resolves true, meaning that the system showed the
    // notification.
    postOs: async () => done.push('os') > 0,
    // The record comes after showing and speaking, which puts "held" last.
    record: ({ channel }) => channel.startsWith('held') && done.push('held'),
    ...overrides,
  })
  router.load()
  return { router, done }
}

const away = { userPresence: () => 'away' as const }
const locked = { userPresence: () => 'locked' as const }
const busy = { islandIdle: () => false }
/**
 * Only `enabled` is given; the start and end come from the defaults.
 */
const quietHours = { settings: { quietHours: { enabled: true } } }

// Speech comes after "open" and "os" because it first waits for the meeting check. A notice can be
// both spoken and held: a low one on a busy island is said, yet still recorded as "held-low".
it.each<[NotifyRequest['urgency'], string, Partial<NotifyRouterDeps> & { settings?: object }, string]>([
  ['high', 'the island is busy', busy, 'open speak'],
  ['high', 'the user is away', away, 'open os speak'],
  ['high', 'the screen is locked', locked, 'os speak'],
  [
    'high',
    'the screen is locked without notifications',
    { ...locked, postOs: async () => false },
    'speak held',
  ],
  ['high', 'a meeting is going on', { inMeeting: async () => true }, 'open held'],
  ['high', 'quiet hours are on', quietHours, 'open speak'],
  ['high', 'its kind is muted', { settings: { muted: ['timer'] } }, 'held'],
  ['normal', 'the island is idle', {}, 'notch speak'],
  ['normal', 'the island is busy', busy, 'os speak'],
  ['normal', 'the user is away', away, 'os speak'],
  ['normal', 'quiet hours are on', quietHours, 'held'],
  ['low', 'the island is busy', busy, 'speak held'],
])('routes a notice of %s urgency when %s', async (urgency, _when, { settings, ...deps }, expected) => {
  const { router, done } = setUp(deps)
  router.setSettings(settings)
  await router.notify({ kind: 'timer', title: 'Timer', body: 'Done.', urgency, speak: true, key: 'a' })
  expect(done.join(' ')).toBe(expected)
})

// "gossip" is no known kind, "25:00" is no time of day and 6 is no string. Each falls away alone,
// so the start of 21:30 and the muted kind survive the second call.
it('keeps the valid fields of new settings across a restart', () => {
  const storagePath = tempStorage().storagePath
  const { router } = setUp({ storagePath })
  router.setSettings({ muted: ['job', 'gossip'], quietHours: { start: '21:30' } })
  router.setSettings({ quietHours: { enabled: true, start: '25:00', end: 6 } })
  expect(setUp({ storagePath }).router.getSettings()).toEqual({
    muted: ['job'],
    quietHours: { enabled: true, start: '21:30', end: '07:00' },
  })
})

// The start belongs to the quiet hours and the end does not. Equal times mean no quiet hours at
// all.
it.each([
  ['22:00', '07:00', at(23, 30), true],
  ['22:00', '07:00', at(6, 59), true],
  ['22:00', '07:00', at(7), false],
  ['09:00', '17:00', at(9), true],
  ['09:00', '17:00', at(17), false],
  ['09:00', '09:00', at(9), false],
])('reads the quiet hours from %s to %s (case %#)', (start, end, moment, quiet) => {
  expect(inQuietHours({ enabled: true, start, end }, moment)).toBe(quiet)
})
