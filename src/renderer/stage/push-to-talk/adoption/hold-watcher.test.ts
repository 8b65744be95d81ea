/*
 * Plays timed key events into a hold watcher and checks which triggers come out.
 */
import { expect, it } from 'vitest'
import { holdWatcher } from './hold-watcher.ts'

// The keys alternate between an event and its time in milliseconds, with + for a press and - for a
// release. In the last case right Shift forms again at 950, when A is released, so its own release
// at 1000 ends a hold of only 50 ms.
it.each([
  { name: 'a long hold of right Alt', keys: ['+AltRight', 0, '-AltRight', 500], trigger: 'ralt' },
  { name: 'a short press of right Alt', keys: ['+AltRight', 0, '-AltRight', 499] },
  {
    name: 'Control held before Space, counted from Space',
    keys: ['+ControlLeft', 0, '+Space', 900, '-Space', 1500],
    trigger: 'ctrl-space',
  },
  {
    name: 'Control held long and Space pressed shortly',
    keys: ['+ControlLeft', 0, '+Space', 900, '-Space', 1000],
  },
  {
    name: 'right Shift that another key joins',
    keys: ['+ShiftRight', 0, '+KeyA', 900, '-KeyA', 950, '-ShiftRight', 1000],
  },
])('reads $name', ({ keys, trigger }) => {
  const watcher = holdWatcher()
  const found = []
  for (let i = 0; i < keys.length; i += 2) {
    const [sign, ...code] = String(keys[i])
    found.push(watcher.key(code.join(''), sign === '+', Number(keys[i + 1])))
  }
  expect(found.filter(Boolean)).toEqual(trigger ? [trigger] : [])
})
