/*
 * Runs the hook on finished asks and checks which windows it closes. The rows differ in a single
 * condition each, so a failing row points at the rule that broke.
 */
import { expect, it, vi } from 'vitest'
import { stepEntry } from '../../loop/action-log/entries.testing.ts'
import type { FinishedAsk } from '../base/deps.ts'
import { closeLookedAtHook } from './close-looked-at.ts'
import { createAskFootprints } from './footprints.ts'

const window = (id: number, app: string) => ({
  id,
  pid: id,
  app,
  title: '',
  onScreen: true,
  minimized: false,
})
const LOOKED = ['open', 'look', 'answer']

// Only window 2 can be closed: window 1 was there before, and window 3 belongs to an app that the
// ask did not open. The other rows keep it, because of the word "open", a step with `computer`, a
// missing sign-in, or an outcome that is not done.
it.each([
  ['what is the number of my invoice?', LOOKED, {}, [2]],
  ['open my invoice and read me its number', LOOKED, {}, []],
  ['what is the number of my invoice?', ['open', 'computer', 'look'], {}, []],
  ['what is the number of my invoice?', LOOKED, { lacks: 'sign_in' }, []],
  ['what is the number of my invoice?', LOOKED, { status: 'needs_user' }, []],
])('after "%s" with the steps %j and %j, closes the windows %j', async (said, tools, outcome, closed) => {
  const footprints = createAskFootprints()
  const footprint = footprints.begin('a')
  footprint.windowsBefore = Promise.resolve([window(1, 'Preview')])
  footprint.openedApps.add('Preview')
  const closeWindow = vi.fn(async (_window: { id: number }) => true)
  const windows = [window(1, 'Preview'), window(2, 'Preview'), window(3, 'Notes')]
  const hook = closeLookedAtHook({
    footprints,
    windows: { listWindows: async () => ({ ok: true, windows }), closeWindow } as never,
  })
  // The effect is 'read' for all the steps, so the `computer` row is turned down by the tool's
  // name alone.
  await hook.afterAsk!({
    request: { ask_id: 'a', said },
    outcome: { status: 'done', mode: 'answer', ...outcome },
    entries: tools.map((tool) => stepEntry('a', tool, {}, { effect: 'read' })),
    signal: new AbortController().signal,
  } as unknown as FinishedAsk)
  expect(closeWindow.mock.calls.map(([{ id }]) => id)).toEqual(closed)
})
