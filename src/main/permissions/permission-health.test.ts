/*
 * Checks how a set of permission readings turns into the list of problems shown to the user. Every
 * case starts from `well`, where nothing is wrong, and overrides only the readings it is about, so
 * an entry in the result can be traced to that change. The first table covers which entries appear
 * and in what order; the later tests cover their wording.
 */
import { expect, test } from 'vitest'
import type { PttHealth } from '../../shared/voice/ptt-notice.ts'
import { derivePermissionHealth, type PermissionHealthInput } from './permission-health.ts'

/**
 * Must yield no entries by itself, or every case built on it would gain extra ones.
 */
const well: PermissionHealthInput = {
  platform: 'darwin',
  screen: 'granted',
  ax: 'granted',
  mic: 'granted',
  input: 'granted',
  ptt: { alive: true, reason: 'ok' },
  helper: 'ok',
  revoked: { screen: false, ax: false },
  afterUpdate: false,
  countedApp: 'Jarn',
}
/**
 * `holder` is left out entirely when not given, rather than set to undefined.
 */
const down = (reason: PttHealth['reason'], holder?: string): PttHealth => ({
  alive: false,
  reason,
  ...(holder && { holder }),
})

// Each row gives the case, the changed readings, the expected entries in order of priority, and
// whether a click replaces the shortcut. An entry is written as subject, state, action and pane.
test.each<[string, Partial<PermissionHealthInput>, string[], boolean]>([
  ['all is well', {}, [], false],
  ['the shortcut is starting', { ptt: down('starting') }, [], false],
  [
    'several things are missing',
    {
      mic: 'not-determined',
      ax: 'denied',
      screen: 'restricted',
      helper: 'not-executable',
      ptt: down('not-trusted'),
    },
    [
      'helper helper-missing reinstall -',
      'screen denied settings screen',
      'ax denied settings ax',
      'ptt denied settings ax',
      'mic not-determined prompt mic',
    ],
    true,
  ],
  [
    'a revoked grant is missing, and another is back',
    { ax: 'denied', revoked: { screen: true, ax: true } },
    ['ax revoked-after-update settings ax'],
    false,
  ],
  ['nothing is known', { screen: 'unknown', ax: 'unknown', mic: 'unknown', helper: 'unsigned' }, [], false],
  ['Input Monitoring is missing', { ptt: down('input-monitoring') }, ['ptt denied settings input'], true],
  ['a password is typed', { ptt: down('secure-input') }, ['ptt secure-input click-to-talk -'], true],
  ['the monitor died', { ptt: down('dead') }, ['ptt unknown click-to-talk -'], true],
  ['this version has no helper', { ptt: down('not-included'), helper: 'not-included' }, [], true],
  [
    'the helper is missing',
    { ptt: down('helper-missing'), helper: 'missing' },
    ['helper helper-missing reinstall -'],
    true,
  ],
  [
    'it is Windows',
    { platform: 'win32', screen: 'denied', ax: 'denied', helper: 'missing', mic: 'denied' },
    ['mic denied settings mic'],
    false,
  ],
  ['Windows has not asked', { platform: 'win32', mic: 'not-determined' }, [], false],
])('when %s', (_case, change, entries, clickToTalk) => {
  // The spread is shallow: a row that sets `ptt` or `revoked` replaces the whole object, so it has
  // to give both flags of `revoked`.
  const health = derivePermissionHealth({ ...well, ...change })
  // A dash stands for an entry without a pane, as with `reinstall` and `click-to-talk`.
  const shown = health.entries.map(({ subject, state, action, pane = '-' }) =>
    [subject, state, action, pane].join(' '),
  )
  expect(shown).toEqual(entries)
  // `primary` has to be the first entry after sorting, or null when the list is empty.
  expect([health.primary, health.clickToTalk]).toEqual([health.entries[0] ?? null, clickToTalk])
})

test('names the terminal when its permissions count for Jarn', () => {
  // Only the screen is marked as revoked, so its line says "back on" while the other two ask for a
  // first grant.
  const missing = { screen: 'denied', ax: 'denied', mic: 'denied', countedApp: 'iTerm2' } as const
  const { entries } = derivePermissionHealth({ ...well, ...missing, revoked: { screen: true, ax: false } })
  expect(entries.map(({ fix }) => fix)).toEqual([
    'macOS switched Screen Recording off for Jarn. Turn iTerm2 back on in Privacy & Security, Screen Recording.',
    'Jarn needs Accessibility to click and type for you. Turn iTerm2 on in Privacy & Security, Accessibility.',
    'Jarn needs the Microphone to hear you. Turn iTerm2 on in Privacy & Security, Microphone.',
  ])
})

test.each([
  [undefined, 'Another app is blocking keyboard shortcuts'],
  [
    'iTerm2',
    "iTerm2 has Secure Keyboard Entry on, so your shortcut can't reach Jarn. Turn it off in the iTerm2 menu",
  ],
  ['Browser Helper (Renderer)', 'Browser is protecting a password field'],
])('names the holder of secure input: %s', (holder, line) => {
  // `toContain` pins just the part of the text that depends on the holder.
  const [entry] = derivePermissionHealth({ ...well, ptt: down('secure-input', holder) }).entries
  expect(entry?.fix).toContain(line)
})
