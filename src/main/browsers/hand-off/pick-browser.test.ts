/*
 * Checks the choice of a task's browser as a table. Each row changes a few facts about a busy user
 * who has Notes in front and a usable Safari, and gives the whole choice that must come out.
 */
import { expect, it } from 'vitest'
import { pickHandoffBrowser } from './pick-browser.ts'

type Facts = Parameters<typeof pickHandoffBrowser>[0]
const safari: Facts['probe'] = { ok: true, app: 'Safari', pid: 7 }
const off: Facts['probe'] = { ok: false, reason: 'js-off', app: 'Safari', detail: 'Page scripts are off.' }
/**
 * The kind given here comes back as the launch field of the choice.
 */
const closed = { app: 'Safari', kind: 'applescript' } as const
const fallback = { app: 'Safari', fallbackReason: 'js-off', detail: 'Page scripts are off.' }

it.each<[string, Partial<Facts>, ReturnType<typeof pickHandoffBrowser>]>([
  ['a window while the user works elsewhere', {}, { mode: 'user', app: 'Safari', placement: 'beside' }],
  [
    'Jarn’s browser while the user works in theirs',
    { front: 'Safari' },
    { mode: 'jarn', app: 'Safari', sameBrowser: true },
  ],
  [
    'the front window of a user who does nothing else',
    { busy: false, front: 'Safari' },
    { mode: 'user', app: 'Safari', placement: 'beside', busy: false },
  ],
  [
    'the closed browser, started for the task',
    { probe: off, closed, front: 'Notes' },
    { mode: 'user', app: 'Safari', launch: 'applescript' },
  ],
  ['Jarn’s browser when the user’s can’t be used', { probe: off }, { mode: 'jarn', ...fallback }],
  [
    'the same for a user who may be asked',
    { probe: off, busy: false },
    { mode: 'jarn', ...fallback, busy: false },
  ],
] as [string, Partial<Facts>, ReturnType<typeof pickHandoffBrowser>][])('picks %s', (_, facts, choice) => {
  // The row's facts are spread last, so they replace the defaults; the first row changes nothing
  // and gets a window beside the user.
  expect(pickHandoffBrowser({ busy: true, probe: safari, front: 'Notes', ...facts })).toEqual(choice)
})
