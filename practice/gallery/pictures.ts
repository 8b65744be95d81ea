import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { openGallery, VARIANTS } from './open-gallery.ts'

/** Chromium leaves out what lies below 16,384 pixels of a picture. */
const HEIGHT_MAX = 10_000

/** Runs in the gallery's page. Rows far from the window would otherwise stay blank. */
function drawAllRows(): void {
  for (const { contentDocument: sample } of document.querySelectorAll('iframe')) {
    const style = sample!.createElement('style')
    style.textContent = 'li { content-visibility: visible !important }'
    sample!.head.append(style)
  }
}

/** Runs in the gallery's page. Returns the samples of each picture. */
function listParts(heightMax: number): string[][] {
  const parts: string[][] = [[]]
  let height = 0
  for (const figure of document.querySelectorAll('figure')) {
    height += figure.offsetHeight
    if (height > heightMax && parts.at(-1)!.length > 0) {
      parts.push([])
      height = figure.offsetHeight
    }
    parts.at(-1)!.push(figure.querySelector('iframe')!.title)
  }
  return parts
}

/** Runs in the gallery's page. */
function showOnly(samples: string[]): void {
  for (const figure of document.querySelectorAll('figure'))
    figure.style.display = samples.includes(figure.querySelector('iframe')!.title) ? '' : 'none'
}

/**
 * Writes pictures of each group of samples for each theme, with and without a cutout, and yields the files. A group is what
 * begins with the same word. All samples at once would slow each other down.
 */
export async function* photographGallery(folder: string, only = ''): AsyncGenerator<string> {
  const gallery = await openGallery()
  try {
    const wanted = (await gallery.names()).filter((name) => new RegExp(only).test(name))
    const groups = new Set(wanted.map((name) => name.split(' ')[0]!))
    for (const group of groups) {
      for (const variant of VARIANTS) {
        const page = await gallery.show(variant, `^(?=.*(?:${only}))${group}(?: |$)`)
        await page.evaluate(drawAllRows)
        const subfolder = join(folder, `gallery-${variant.theme}${variant.cutout ? '-cutout' : ''}`)
        mkdirSync(subfolder, { recursive: true })
        for (const [index, samples] of (await page.evaluate(listParts, HEIGHT_MAX)).entries()) {
          await page.evaluate(showOnly, samples)
          const path = join(subfolder, `${group}${index > 0 ? `-${index + 1}` : ''}.png`)
          await page.locator('main').screenshot({ path })
          yield path
        }
        await page.close()
      }
    }
  } finally {
    await gallery.close()
  }
}
