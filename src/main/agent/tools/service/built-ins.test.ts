/*
 * Checks which built-in tools are put forward for an ask in several languages, and that a search
 * describes them with their input.
 */
import { expect, it, vi } from 'vitest'
import { createBuiltIns } from './built-ins.ts'

/**
 * Each group holds a single stub, so one name in the result stands for its whole group. Audio
 * listening and workspaces are not supplied and cannot appear.
 */
const builtInsFor = (hasTimer: boolean) =>
  createBuiltIns({
    webSearch: vi.fn(),
    timers: { timers_left: vi.fn() } as never,
    reminders: { reminder_set: vi.fn() },
    hasRunningTimer: () => hasTimer,
    sound: { volume_set: vi.fn() },
    callConnected: vi.fn(),
  })

// "five more please" has no timer word; the running timer alone brings in timers_left.
it.each([
  ['who won the match?', false, ['web_search']],
  ['turn it down a bit', false, ['web_search', 'volume_set']],
  ['mach die Musik leiser', false, ['web_search', 'volume_set']],
  ['baisse le son', false, ['web_search', 'volume_set']],
  ['mach den Ton aus', false, ['web_search', 'volume_set']],
  ['wake me at 7', false, ['web_search', 'reminder_set']],
  ['weck mich um sieben', false, ['web_search', 'reminder_set']],
  ['Nudeln 11 Minuten', false, ['web_search', 'timers_left']],
  ['remind me at two, and find the number', false, ['web_search', 'reminder_set']],
  ['erinnere mich um zwei', false, ['web_search', 'reminder_set']],
  ['five more please', true, ['web_search', 'timers_left']],
])('describes for "%s" only the tools that it lists', (said, hasTimer, names) => {
  const { hot, inputs } = builtInsFor(hasTimer).row(said)
  expect(hot).toEqual(names)
  expect(Object.keys(inputs ?? {}).sort()).toEqual([...names].sort())
})

it('finds the tools that a search is about, with their input', () => {
  // The running timer adds nothing here, because search ignores it, and the query has no word that
  // calls for a web search.
  const rows = builtInsFor(true).search('set a reminder')
  expect(rows).toEqual([expect.stringMatching(/^reminder_set \(built in\): .*\n {2}input: \{text\*: string/)])
})
