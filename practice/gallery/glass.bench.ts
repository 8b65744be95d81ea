/*
 * Measures two gallery samples in the browser and returns the figures with their limits. One
 * gallery shows them in turn; the draws are counted inside the first page, while the times are
 * read from data attributes on the second. The gallery is closed even when a step throws.
 */
import type { Figure } from '../../scripts/figure.ts'
import { openGallery } from './open-gallery.ts'

const STILL_FRAMES = 60

/** Runs in the gallery's page. Counts what the one sample that it shows draws with WebGL while it is at rest. */
async function countDraws(frames: number) {
  const sample = document.querySelector('iframe')!.contentWindow as Window & typeof globalThis
  const glass = sample.document.querySelectorAll('[data-glass-ready]').length
  const { prototype } = sample.WebGL2RenderingContext
  const draw = prototype.drawArrays
  let draws = 0
  // Replaced on the prototype of the iframe's own window, so contexts that already exist are
  // counted as well. The original still runs with its own `this`.
  prototype.drawArrays = function (...args) {
    draws += 1
    draw.apply(this, args)
  }
  for (let frame = 0; frame < frames; frame += 1) await new Promise(sample.requestAnimationFrame)
  return { glass, draws }
}

function paintTimes() {
  const sample = document.querySelector('iframe')!.contentDocument!
  const { fastestMs, restyledMs } = sample.querySelector<HTMLElement>('#picture')!.dataset
  return { painted: Number(fastestMs), restyled: Number(restyledMs) }
}

export default async function measureGlass(): Promise<Figure[]> {
  const gallery = await openGallery()
  // The anchors leave just the named sample, as both page functions take the first iframe they
  // find.
  const show = (name: string) => gallery.show({ theme: 'dark', cutout: false }, `^${name}$`)
  try {
    const { glass, draws } = await (await show('control glass chips')).evaluate(countDraws, STILL_FRAMES)
    // Without this check, chips that failed to become glass would draw nothing and pass the limit
    // of 0.
    if (glass !== 6) throw new Error(`${glass} of 6 chips are made of glass.`)
    const { painted, restyled } = await (await show('control page picture')).evaluate(paintTimes)
    return [
      { name: `draws of six still chips in ${STILL_FRAMES} frames`, value: draws, unit: 'draws', limit: 0 },
      { name: 'painting a page of 1,000 elements', value: painted, unit: 'ms', limit: 16 },
      { name: 'painting it after a change of all styles', value: restyled, unit: 'ms', limit: 50 },
    ]
  } finally {
    await gallery.close()
  }
}
