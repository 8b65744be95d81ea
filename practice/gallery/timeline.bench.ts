/*
 * Times how long a long timeline takes to draw its next batch of entries. The page presses its own
 * button until that button is gone, timing each press on its own, and the shortest press becomes
 * the figure.
 */
import type { Figure } from '../../scripts/figure.ts'
import { openGallery } from './open-gallery.ts'

const LIMIT_MS = 100

/** Runs in the gallery's page. Presses "Show 40 more" until all entries are there, and returns the shortest time. */
async function showMore(): Promise<number> {
  const sample = document.querySelector('iframe')!.contentWindow as Window & typeof globalThis
  const rows = () => sample.document.querySelectorAll('[data-entry]')
  const nextFrame = () => new Promise(sample.requestAnimationFrame)
  const button = () =>
    [...sample.document.querySelectorAll('button')].find(({ textContent }) =>
      /^Show \d+ more/.test(textContent),
    )
  // Waits for the button to exist and for the moving to end, so that neither is timed. It also
  // means that at least one press follows, so the list of times is not empty.
  while (!button() || sample.document.querySelector('[data-glass-moving]')) await nextFrame()
  const times: number[] = []
  while (button()) {
    const before = rows().length
    const start = performance.now()
    button()!.click()
    // Any change in the number of rows ends the wait, so the last batch may be smaller than the
    // others.
    while (rows().length === before) await nextFrame()
    // Forces the layout.
    rows()[0]!.getBoundingClientRect()
    times.push(performance.now() - start)
  }
  return Math.min(...times)
}

export default async function measureTimeline(): Promise<Figure[]> {
  const gallery = await openGallery()
  try {
    const page = await gallery.show({ theme: 'dark', cutout: false }, '^page roadmap new$')
    const value = await page.evaluate(showMore)
    return [{ name: 'more of the 500 entries of a timeline drawn', value, unit: 'ms', limit: LIMIT_MS }]
  } finally {
    await gallery.close()
  }
}
