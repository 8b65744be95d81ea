/*
 * Checks the life of the frame loop behind `useFollow` in a real browser: it measures a moved
 * host, ends after a rest, and starts again on request. The component hands its `follow` function
 * out through a module variable.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { MEASURE_EVENT, useFollow } from './use-follow.ts'

let follow: ReturnType<typeof useFollow>

function Follower() {
  follow = useFollow()
  return <div id="host" style={{ position: 'absolute', width: 10, height: 10 }} />
}

it('has the glass measured again whenever its host has moved, also after a rest', async () => {
  await render(<Follower />)
  // Only the frame functions are faked, so the test decides when frames pass while other timers
  // run on.
  vi.useFakeTimers({ toFake: ['requestAnimationFrame', 'cancelAnimationFrame'] })
  onTestFinished(() => void vi.useRealTimers())
  const host = document.querySelector<HTMLElement>('#host')!
  const measured = vi.fn()
  host.addEventListener(MEASURE_EVENT, measured)
  /** Moves the host, lets a moment pass, and returns how often its glass was measured. */
  const moveTo = (left: string, ms = 100) => {
    host.style.left = left
    vi.advanceTimersByTime(ms)
    return measured.mock.calls.length
  }
  follow(host)
  expect(moveTo('0')).toBe(1)
  expect(moveTo('5px', 1000)).toBe(2)
  // The second that passed in the step before outlasted the rest limit, so no loop is left to see
  // this move.
  expect(moveTo('9px')).toBe(2)
  follow()
  // The host doesn't move here, but the place last stored is that of 5px, so the restarted loop
  // reports 9px.
  expect(moveTo('9px')).toBe(3)
})
