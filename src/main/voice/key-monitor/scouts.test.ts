/*
 * The first test feeds helper lines straight into the reader with made-up times, so no process is
 * needed. The second runs whole scouts on fake children and follows them through start, a change
 * of armed trigger and the final stop.
 */
import { expect, test } from 'vitest'
import type { PttScoutEvent } from '../../../shared/ipc/ptt.ts'
import { fakeChildren } from '../fake-child.testing.ts'
import { createScouts, readScoutLine } from './scouts.ts'

// In the ralt row the ctrl field belongs to another key and gives nothing, and a press of 100 ms
// is too short to be a hold.
test.each([
  ['ctrl-space', ['down', 'up'], 1000, [{ lit: true }, { lit: false }, { held: true }]],
  ['ctrl-space', ['down', 'cancel', 'up'], 1000, [{ lit: true }, { lit: false }, { lit: false }]],
  ['ralt', ['mods ctrl=1', 'mods key=1', 'down', 'up'], 100, [{ lit: true }]],
  ['rctrl', ['mods ctrl=0', 'down', 'up'], 1000, [{ lit: false }, { held: true }]],
] as const)('reads %s from %j, %i ms apart', (trigger, lines, gapMs, events) => {
  // One state object serves the whole row, because "up" needs the time that "down" stored.
  const state = {}
  expect(lines.flatMap((line, index) => readScoutLine(trigger, line, state, index * gapMs))).toEqual(
    events.map((event) => ({ trigger, ...event })),
  )
})

test('watches every Windows trigger but the armed one, and unlights the key of a scout that it stops', () => {
  const { children, spawn } = fakeChildren()
  const scouts = createScouts({
    os: { name: 'win32', spawn: (_path, args) => spawn(args) },
    helper: {
      axBinaryPath: () => 'helper',
      trackHelperChild: (child) => child,
      helperShutdownBegun: () => false,
    },
  })
  const events: PttScoutEvent[] = []
  // A child counts as running until it has been sent a signal.
  const running = () =>
    children.filter(({ signals }) => signals.length === 0).map(({ args }) => args[1]?.split('=')[1])

  scouts.syncPttScouts((event) => events.push(event), 'rctrl')
  expect(running()).toEqual(['ralt', 'rshift', 'capslock', 'ctrl-space'])
  children[0]!.print('mods key=1')
  scouts.followTrigger('ralt')
  // This line comes from a scout that was already stopped, so it must not light the key again.
  children[0]!.print('mods key=1')
  expect(running()).toEqual(['rshift', 'capslock', 'ctrl-space', 'rctrl'])
  expect(events).toEqual([true, false].map((lit) => ({ trigger: 'ralt', lit })))
  scouts.stopPttScouts()
  expect(running()).toEqual([])
})
