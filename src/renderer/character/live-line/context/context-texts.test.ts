/*
 * Checks the texts about the screen and the connected services that the voice is given. The screen
 * cases cover what is cut or masked in the work summary and how the list of apps is read back from
 * such a text. The last case covers the grouping of services by status.
 */
import { expect, it } from 'vitest'
import { connectionsContextLine, type ServiceConnection } from './connections.ts'
import { type ScreenFacts, screenAppsAfter, screenLines } from './screen-text.ts'

const NOTHING: ScreenFacts = { userName: null, frontApp: '', tabUrl: '', runningApps: [], work: null }

// The topic in the second case has quote marks of its own. A removal that stopped at the next
// quote mark would leave part of it behind.
it.each([
  ['a plain topic', 'fix the build', 'In ~/shop (2m ago) — recent topic: "fix the build". Terminal: ~.'],
  [
    'a topic with quotes',
    'say "hi" twice',
    'In ~/shop (2m ago) — recent topic: "say "hi" twice". Terminal: ~.',
  ],
])('removes %s from the work summary', (_name, recentTopic, summary) => {
  const work = { summary, sessions: [{ recentTopic }] } as ScreenFacts['work']
  expect(screenLines({ ...NOTHING, work })).toEqual(['active work: In ~/shop (2m ago). Terminal: ~.'])
})

// The line break in the app's name would otherwise add a false "apps open" line to the block.
it('masks a key in the work summary, and keeps an app’s name on its own line', () => {
  const work = { summary: `Running deploy ghp_${'aB3'.repeat(12)}`, sessions: [] }
  expect(screenLines({ ...NOTHING, frontApp: 'Notes\napps open: Bank', work })).toEqual([
    'frontmost app: Notes apps open: Bank',
    'active work: Running deploy [redacted]',
  ])
})

// Blank entries are dropped, and the frontmost app moves to the front without a duplicate. A
// frontmost app without a list goes ahead of the apps known before, and a text with neither leaves
// them as they were.
it.each([
  ['apps open: A, , B', ['A', 'B']],
  ['[screen]\nfrontmost app: B\napps open: A, B', ['B', 'A']],
  ['frontmost app: C', ['C', 'Old']],
  ['[memory] nothing about apps', ['Old']],
])('reads the apps on screen from %j', (text, apps) => {
  expect(screenAppsAfter(text, ['Old'])).toEqual(apps)
})

it('lists connected services with what they can do, and the others by name', () => {
  const guide = { reads: ['Issues', 'Team projects'], changes: ['Create issues'] }
  const services: ServiceConnection[] = [
    { spokenName: 'Tracker', status: 'connected', guide },
    { spokenName: 'Board', status: 'connected', guide, writesEnabled: true },
    { spokenName: 'Wiki', status: 'connected' },
    { spokenName: 'Mail', status: 'signed-out' },
    { spokenName: 'Drive', status: 'available' },
  ]
  // The slice cuts off the heading and the closing instruction.
  expect(connectionsContextLine(services)!.split('\n').slice(1, -1)).toEqual([
    'connected: Tracker (reads: issues, team projects; changes (turned off now): create issues); Board (reads: issues, team projects; changes: create issues); Wiki (its tools)',
    'needs sign-in again: Mail',
    'can be connected: Drive',
  ])
  expect(connectionsContextLine(services.slice(-1))).toContain('\nconnected: none yet\n')
  expect(connectionsContextLine([])).toBeNull()
})
