/*
 * Reads one timing that the gallery sample leaves on its own page, as text in a data attribute,
 * and reports it in milliseconds against a limit of 200. Nothing is timed here, and the gallery
 * closes even when the reading fails.
 */
import type { Figure } from '../../scripts/figure.ts'
import { openGallery } from './open-gallery.ts'

const frozenTime = () =>
  Number(
    document.querySelector('iframe')!.contentDocument!.querySelector<HTMLElement>('#swept')!.dataset
      .fastestMs,
  )

export default async function measureSweep(): Promise<Figure[]> {
  const gallery = await openGallery()
  try {
    const page = await gallery.show({ theme: 'dark', cutout: false }, '^control page sweep$')
    const value = await page.evaluate(frozenTime)
    return [{ name: 'the window stands still while the setup turns a page', value, unit: 'ms', limit: 200 }]
  } finally {
    await gallery.close()
  }
}
