/*
 * Checks which scrolls `watchPage` reports for a host, using boxes at fixed positions and scroll
 * events sent by hand.
 */
import { expect, it, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { watchPage } from './watch-host.ts'

it('reports a scroll of what lies behind the host, and of no other list', async () => {
  const list = (name: string, left: number) => (
    <div id={name} style={{ position: 'fixed', left, top: 0, width: 100, height: 100 }} />
  )
  await render(
    <>
      {list('behind', 0)}
      {list('beside', 200)}
      <div id="around">
        <div id="host" style={{ position: 'fixed', left: 50, top: 20, width: 80, height: 30 }} />
      </div>
    </>,
  )
  const onScroll = vi.fn()
  const stop = watchPage(document.querySelector('#host')!, () => {}, onScroll)
  const reports = (target: EventTarget) => {
    // Cleared for each target, so the count is of its own event alone.
    onScroll.mockClear()
    target.dispatchEvent(new Event('scroll'))
    return onScroll.mock.calls.length
  }
  const targets = [document, ...document.querySelectorAll('#around, #behind, #beside')]
  // The elements come in page order: behind, beside, around. The host spans 50 to 130 across, so
  // it overlaps the first list (0 to 100) but not the second (200 to 300), and the last one counts
  // because it contains the host.
  expect(targets.map(reports)).toEqual([1, 1, 0, 1])
  stop()
})
