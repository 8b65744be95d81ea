/*
 * Tests which activity an input is shown as, and when it is cleared. Key presses depend on their
 * text: pasting counts as typing, copying as reading and Return as prompting, while other keys
 * count as navigating.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { activityForInput, createWorkActivity } from './work-activity.ts'

it.each([
  ['type', 'hello', 'typing'],
  ['key', 'cmd+V', 'typing'],
  ['key', 'ctrl+c', 'reading'],
  ['key', 'Return', 'prompting'],
  ['hold_key', 'shift', 'navigating'],
  ['left_click', undefined, 'navigating'],
  ['screenshot', undefined, 'reading'],
  ['wait', undefined, null],
])('shows the input %s %s as %s', (action, text, activity) => {
  expect(activityForInput(action, text)).toBe(activity)
})

it('clears an activity 700 ms after the last one', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const emit = vi.fn()
  const show = createWorkActivity(emit)
  show('typing')
  vi.advanceTimersByTime(500)
  show('reading')
  // This is 1199 ms after "typing", so a null by now would mean that its timer had survived the
  // second call.
  vi.advanceTimersByTime(699)
  expect(emit.mock.calls.flat()).toEqual(['typing', 'reading'])
  vi.advanceTimersByTime(1)
  expect(emit).toHaveBeenLastCalledWith(null)
})
