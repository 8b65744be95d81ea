/*
 * Checks that one line with both placeholders gets the right keys in its spoken and caption forms,
 * for a trigger whose pointing keys differ, a single key and a Windows key pair.
 */
import { expect, it } from 'vitest'
import { platformLine } from './platform-line.ts'

it.each([
  {
    trigger: 'fn-control',
    spoken: 'Hold function and control and ask. Hold option and control to point.',
    caption: 'Hold fn + control and ask. Hold option and control to point.',
  },
  {
    trigger: 'rctrl',
    spoken: 'Hold the right Control key and ask. Hold the right Control key to point.',
    caption: 'Hold the Right Ctrl key and ask. Hold the Right Ctrl key to point.',
  },
  {
    trigger: 'ctrl-space',
    spoken: 'Hold Control and Space and ask. Hold Control and Space to point.',
    caption: 'Hold Ctrl + Space and ask. Hold Ctrl + Space to point.',
  },
] as const)('names the keys of the trigger $trigger', ({ trigger, spoken, caption }) => {
  expect(platformLine('Hold {talk} and ask. Hold {point} to point.', trigger)).toEqual({ spoken, caption })
})
