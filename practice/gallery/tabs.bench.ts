/*
 * Times how long a tab takes to draw its list again after it was closed, for three samples with
 * long lists. One gallery serves all three, with a page per sample that is closed before the next.
 * The shortest of ten runs becomes the figure.
 */
import type { Figure } from '../../scripts/figure.ts'
import { openGallery } from './open-gallery.ts'

const RUNS = 10
const LIMIT_MS = 100

const TABS = [
  { sample: 'page history full', tab: 'history', name: 'a full history' },
  { sample: 'page skills fifty', tab: 'skills', name: '50 skills' },
  { sample: 'page roadmap thirty', tab: 'roadmap', name: '30 projects' },
]

/** Runs in the gallery's page, on the one sample that it shows. Returns the shortest time. */
async function openTab({ tab, runs }: { tab: string; runs: number }): Promise<number> {
  const sample = document.querySelector('iframe')!.contentWindow as Window & typeof globalThis
  const button = sample.document.querySelector<HTMLElement>(`[data-tour="${tab}"]`)!
  const entries = () => sample.document.querySelectorAll('.notch-body--panel li').length
  const nextFrame = () => new Promise(sample.requestAnimationFrame)
  // The sample must come up with its tab open: this count is what a later run has to reach before
  // its list counts as drawn.
  const all = entries()
  const times: number[] = []
  while (times.length < runs) {
    button.click()
    // The first press closes the tab. The clock starts once the list is empty, so closing is not
    // part of the time.
    while (entries() > 0) await nextFrame()
    const start = performance.now()
    button.click()
    while (entries() < all) await nextFrame()
    // Forces the layout.
    button.getBoundingClientRect()
    times.push(performance.now() - start)
  }
  // Without entries both waits would end at once and give a tiny time. Infinity puts the figure
  // over its limit instead.
  return all > 0 ? Math.min(...times) : Number.POSITIVE_INFINITY
}

export default async function measureTabs(): Promise<Figure[]> {
  const gallery = await openGallery()
  const figures: Figure[] = []
  try {
    for (const { sample, tab, name } of TABS) {
      const page = await gallery.show({ theme: 'dark', cutout: false }, `^${sample}$`)
      const value = await page.evaluate(openTab, { tab, runs: RUNS })
      figures.push({ name: `the tab with ${name} drawn`, value, unit: 'ms', limit: LIMIT_MS })
      await page.close()
    }
    return figures
  } finally {
    await gallery.close()
  }
}
