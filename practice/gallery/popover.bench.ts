/*
 * Measures in Chromium how fast a popover opens on a crowded page, and whether it leaves its
 * attributes alone once it is open. `measurePopover` shows a single sample and hands the sizes to
 * `openPopover`, which Playwright runs inside the page, where the constants of this module do not
 * exist. The two results come back as figures with their limits.
 */
import type { Figure } from '../../scripts/figure.ts'
import { openGallery } from './open-gallery.ts'

const ELEMENTS = 2000
const STILL_FRAMES = 60
const RUNS = 20

interface Sizes {
  elements: number
  stillFrames: number
  runs: number
}

/** Runs in the gallery's page, on the one sample that it shows. */
async function openPopover({ elements, stillFrames, runs }: Sizes) {
  const sample = document.querySelector('iframe')!.contentWindow as Window & typeof globalThis
  const doc = sample.document
  const trigger = doc.querySelector<HTMLElement>('[data-slot="popover-trigger"]')!
  const content = () => doc.querySelector<HTMLElement>('[data-slot="popover-content"]')
  const nextFrame = () => new Promise(sample.requestAnimationFrame)

  const rest = doc.createElement('div')
  // Each repeat adds three elements, and `repeat` drops the fraction: 2000 / 3 gives 666 repeats,
  // so 1,998 elements.
  rest.innerHTML = '<p><button type="button">Press</button><a href="#x">Link</a></p>'.repeat(elements / 3)
  doc.body.append(rest)

  const times: number[] = []
  while (times.length < runs) {
    // The popover has to be open when a run begins: this click closes it, and the wait ends only
    // once its content is gone.
    trigger.click()
    while (content()) await nextFrame()
    const start = performance.now()
    trigger.click()
    // React renders in a microtask, so the popover stands in its place before the next frame.
    for (let turn = 0; turn < 100 && !content()?.dataset.side; turn += 1) await undefined
    // A run without a placed popover after 100 turns counts as infinite, so the minimum passes
    // over it unless every run fails.
    times.push(content()?.dataset.side ? performance.now() - start : Number.POSITIVE_INFINITY)
    await nextFrame()
  }

  // These frames let the opening finish, so that its own writes are not counted.
  for (let frame = 0; frame < stillFrames; frame += 1) await nextFrame()
  let writes = 0
  const observer = new sample.MutationObserver((records) => {
    writes += records.length
  })
  observer.observe(content()!, { attributes: true, subtree: true })
  for (let frame = 0; frame < stillFrames; frame += 1) await nextFrame()
  return { openedMs: Math.min(...times), writes }
}

export default async function measurePopover(): Promise<Figure[]> {
  const gallery = await openGallery()
  try {
    const page = await gallery.show({ theme: 'dark', cutout: false }, '^control popover$')
    const sizes = { elements: ELEMENTS, stillFrames: STILL_FRAMES, runs: RUNS }
    const { openedMs, writes } = await page.evaluate(openPopover, sizes)
    return [
      {
        name: `a popover placed before the next frame, on a page of ${ELEMENTS} elements`,
        value: openedMs,
        unit: 'ms',
        limit: 16,
      },
      {
        name: `writes of a still popover in ${STILL_FRAMES} frames`,
        value: writes,
        unit: 'writes',
        limit: 0,
      },
    ]
  } finally {
    await gallery.close()
  }
}
