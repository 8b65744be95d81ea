/*
 * Checks when two tool hints count as the same, and which app the island shows beside a narrated
 * line. The mirror runs on a real `CurrentTask` with mocked bridge calls, and the tests read
 * `intentApp` from the last patch sent.
 */
import { expect, it, vi } from 'vitest'
import type { ToolHint } from '../../../../shared/island/records.ts'
import { CurrentTask } from '../current-task.ts'
import { IslandMirror } from './mirror.ts'
import { sameToolHint } from './tool-hints.ts'

const app = (name: string): ToolHint => ({ kind: 'app', name })
const site = (host: string): ToolHint => ({ kind: 'site', host })

// A subdomain matches its parent host, but a shared ending alone doesn't. "Code" is a whole word
// of the longer name, "vis" only a piece of one.
it.each([
  [site('mail.google.com'), site('google.com'), true],
  [site('notgoogle.com'), site('google.com'), false],
  [app('Code'), app('Visual Studio Code'), true],
  [app('vis'), app('Visual Studio Code'), false],
])('sameToolHint(%j, %j) is %s', (one, other, same) => {
  expect(sameToolHint(one, other)).toBe(same)
})

// Undefined leaves the app open for a later target to fill in; null is a deliberate "no app" and
// stays.
it.each([
  [undefined, app('Google Chrome')],
  [null, null],
])('a line narrated with the hint %s shows %j once its app is known', (hint, intentApp) => {
  const islandUpdate = vi.fn()
  const island = new IslandMirror(new CurrentTask(), { islandUpdate, islandShow: vi.fn() })
  island.narrate('Opening Chrome…', hint)
  island.noteTaskTarget(app('Google Chrome'))
  expect(islandUpdate.mock.lastCall?.[0].intentApp).toEqual(intentApp)
})

it('shows the app that the ask names beside a line about it, for that ask only', () => {
  const islandUpdate = vi.fn()
  const task = new CurrentTask()
  const island = new IslandMirror(task, { islandUpdate, islandShow: vi.fn() })
  // Both asks share one mirror, so the null shows that `showNewTask` dropped the first ask's
  // target, although the second line still says Notes.
  const apps = ['make a list in notes', 'what time is it?'].map((ask) => {
    task.begin(ask, 'typed')
    island.showNewTask()
    island.narrate('Opening Notes…')
    return islandUpdate.mock.lastCall?.[0].intentApp
  })
  expect(apps).toEqual([app('Notes'), null])
})
