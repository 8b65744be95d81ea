/*
 * Measures how far the overlay's ring lags behind a dragged window, and how much an overlay
 * without a ring still draws. Observers in the screen page and in the overlay page each keep the
 * time of the last style change in their own `changedAt`; the lag is the overlay's time minus the
 * screen's. The timing runs once for a ring bound natively and once for a ring found by its label.
 * The ring must be hidden before the frames are counted.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { retry } from '../practice/jarn-controls.ts'
import type { Figure } from '../scripts/figure.ts'
import type { Frame } from '../src/shared/desktop/frame.ts'
import type { RingResult } from '../src/shared/ipc/overlay.ts'
import { inBenchWorld, median } from './bench-world.testing.ts'
import { watchOverlay } from './overlay.testing.ts'

const NEW_NOTE = '.notes aside header button'
const ROUNDS = 9
/** Spreads the drags over the tracker's cycle of reads. */
const STAGGER_MS = 70

/** Records when the element's style last changed. */
const timeChanges = (element: string) =>
  `void new MutationObserver(() => { window.changedAt = Date.now() })
    .observe(${element}, { subtree: ${element === 'document.body'}, attributeFilter: ['style'] })`

export default function measureOverlay(): Promise<Figure[]> {
  return inBenchWorld(async ({ person }) => {
    const { onScreen, inOverlay, place, rings, dragWindow } = watchOverlay(() => person)
    const fromPage = (script: string) => person.call('runInPage', { page: 'index.html', script })
    const untilRinged = () =>
      retry(async () => {
        if (!(await rings(NEW_NOTE))) throw new Error('The ring is not on its button.')
      })

    async function timeFollowing(rect: Frame, provenance: string): Promise<number> {
      const request = `jarn.overlayRing(${JSON.stringify(rect)}, { label: 'New note', tag: 'button', target: { source: 'ax' } })`
      await retry(async () => {
        const result = (await fromPage(request)) as RingResult
        // A ring of the other kind is refused and requested again, since its times would land
        // under the wrong figure.
        if (!result.ok || result.provenance !== provenance)
          throw new Error(`Unexpected ring: ${JSON.stringify(result)}`)
      })
      await untilRinged()
      await inOverlay(timeChanges('document.body'))
      const times = []
      for (let round = 0; round < ROUNDS; round++) {
        // The rounds wait 0, 70, 140 and so on up to 560 ms.
        await sleep(round * STAGGER_MS)
        // Even rounds go right and odd ones back, so the window never strays more than 90 pixels
        // from where the rounds began.
        await dragWindow('Notes', { x: round % 2 === 0 ? 90 : -90, y: 0 })
        await sleep(800)
        await untilRinged()
        times.push((await inOverlay<number>('changedAt')) - (await onScreen<number>('changedAt')))
      }
      return median(times)
    }

    await person.call('openApp', { name: 'Notes' })
    await onScreen(timeChanges(`document.querySelector('[data-app=Notes]')`))
    const nativeMs = await timeFollowing(await place(NEW_NOTE), 'ax-retained')
    // No element is at this place, so the helper binds none and the button is found by its label.
    const rereadMs = await timeFollowing({ x: 1, y: 1, w: 1, h: 1 }, 'ax')

    await fromPage('jarn.overlayHideRing()')
    await sleep(1000)
    // Wraps the page's function, so a loop that is already running is counted from its next
    // request on. Animations are counted once, at the end of the second.
    const frames = await inOverlay<number>(`new Promise((resolve) => {
      let frames = 0
      const request = requestAnimationFrame
      window.requestAnimationFrame = (callback) => (frames++, request(callback))
      setTimeout(() => resolve(frames + document.getAnimations().length), 1000)
    })`)
    return [
      { name: 'A natively bound ring follows its moved window', value: nativeMs, unit: 'ms', limit: 100 },
      {
        name: 'A ring that is found by reading follows its moved window',
        value: rereadMs,
        unit: 'ms',
        limit: 700,
      },
      {
        name: 'Frame requests and animations of an empty overlay in a second',
        value: frames,
        unit: '',
        limit: 0,
      },
    ]
  })
}
