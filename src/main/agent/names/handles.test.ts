/*
 * Pins down how ids for windows, tabs and sessions are given, kept, found again and dropped. Each
 * test plays a series of asks on a fresh `Handles`, where the order of `beginAsk` and `idFor`
 * decides which ids are live.
 */
import { expect, it } from 'vitest'
import { Handles, type TabHandle } from './handles.ts'

const window = (windowId: number) => ({ kind: 'window', app: 'Notes', pid: 1, windowId }) as const
const tab = (title: string, more: Partial<TabHandle> = {}): TabHandle => ({
  kind: 'tab',
  app: 'Browser',
  pid: 2,
  window: 1,
  tab: 1,
  title,
  ...more,
})

it('keeps an id across asks, but resolves it only after the ask has read it again', () => {
  const handles = new Handles()
  handles.beginAsk()
  handles.idFor('w', window(7))
  handles.beginAsk()
  expect([handles.get('w1'), handles.peek('w1')]).toEqual([undefined, window(7)])
  expect([handles.idFor('w', window(8)), handles.idFor('w', window(7))]).toEqual(['w2', 'w1'])
  handles.beginAsk(true)
  expect(handles.get('w1')).toEqual(window(7))
})

// Tab t1 keeps its address although the second reading has none, so t5 matches it by address.
// Basket at tab 5 becomes t3, but t2 had a twin, so the equal title proves nothing. The id t9 was
// never given.
it("remembers a tab's address, and rebinds the tab by it after its title changed", () => {
  const handles = new Handles()
  handles.beginAsk()
  handles.idFor('t', tab('Inbox', { url: 'https://mail.test' }))
  handles.idFor('t', tab('Inbox'))
  handles.idFor('t', tab('Basket', { tab: 4, twins: 1 }))
  handles.beginAsk()
  // It is the other one of that title.
  handles.idFor('t', tab('Basket', { tab: 5 }))
  handles.idFor('t', tab('News', { tab: 2 }))
  handles.idFor('t', tab('Inbox (1)', { url: 'https://mail.test' }))
  expect(['t1', 't2', 't9'].map((id) => handles.rebind(id))).toEqual(['t5', undefined, undefined])
})

// The second `beginAsk` finds no live ids and so leaves the previous set as it was, with both t1
// and w1 in it.
it('carries the last read ids of one kind over asks that read nothing', () => {
  const handles = new Handles()
  handles.beginAsk()
  handles.idFor('t', tab('Inbox'))
  handles.idFor('w', window(7))
  handles.beginAsk()
  handles.beginAsk()
  expect(handles.carry('t')).toEqual(['t1'])
  expect(handles.liveIds()).toEqual(['t1'])
})

// Pruning to 0 still spares w1, which this ask has read. Window 2 lost its record, but the counter
// stands at 2 and gives w3.
it('prunes only ids that are not live, and never reuses a number', () => {
  const handles = new Handles()
  for (const id of [1, 2]) handles.idFor('w', window(id))
  handles.beginAsk()
  handles.idFor('w', window(1))
  handles.prune(0)
  expect([handles.size, handles.idFor('w', window(2))]).toEqual([1, 'w3'])
})

// The fourth reading has no shell, so s1 must hold on to shell 20 for the fifth, with shell 30, to
// count as another session. The last one fits both s1 and s3, and the later record wins.
it('recognises a terminal session by its tty after the tab has moved, unless another shell has got that tty', () => {
  const handles = new Handles()
  const ids = [
    { tty: 'ttys1', tab: 1 },
    { tty: 'ttys2', tab: 1 },
    { tty: 'ttys1', tab: 2, shellPid: 20 },
    { tty: 'ttys1' },
    { tty: 'ttys1', tab: 2, shellPid: 30 },
    { tty: 'ttys1' },
  ].map((session) => handles.idFor('s', { kind: 'session', app: 'Terminal', ...session }))
  expect(ids).toEqual(['s1', 's2', 's1', 's1', 's3', 's3'])
})
