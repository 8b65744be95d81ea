/*
 * Checks that leaving the window is reported a task late, so that a quick return cancels it.
 */
import { expect, it, vi } from 'vitest'
import { watchAttention } from './attention.ts'

it('does not report a window that is left and focused again at once', async () => {
  const away = vi.fn()
  const stop = watchAttention(document.body, { hover() {}, focus() {}, away })
  // Its timer is set after the one that `blur` starts, so that one has run by then.
  const nextTask = () => new Promise((resolve) => setTimeout(resolve))

  window.dispatchEvent(new Event('blur'))
  window.dispatchEvent(new Event('focus'))
  await nextTask()
  expect(away.mock.calls).toEqual([['window-blur', false]])

  window.dispatchEvent(new Event('blur'))
  await nextTask()
  expect(away).toHaveBeenLastCalledWith('window-blur', true)
  // `stop` must clear this pending report, which would be a third call.
  window.dispatchEvent(new Event('blur'))
  stop()
  await nextTask()
  expect(away).toHaveBeenCalledTimes(2)
})
