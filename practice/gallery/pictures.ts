import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { openGallery, VARIANTS } from './open-gallery.ts'

/** Chromium leaves out what lies below 16,384 pixels of a picture. */
const HEIGHT_MAX = 10_000

interface Part {
  /** The first word of the samples' names, with a number when they need several pictures. */
  name: string
  samples: string[]
}

/** Runs in the gallery's page. Rows far from the window would otherwise stay blank. */
function drawAllRows(): void {
  for (const { contentDocument: sample } of document.querySelectorAll('iframe')) {
    const style = sample!.createElement('style')
    style.textContent = 'li { content-visibility: visible !important }'
    sample!.head.append(style)
  }
}

/** Runs in the gallery's page. */
function listParts(heightMax: number): Part[] {
  const groups = new Map<string, { parts: string[][]; height: number }>()
  for (const figure of document.querySelectorAll('figure')) {
    const name = figure.querySelector('iframe')!.title
    const [first = ''] = name.split(' ')
    const group = groups.get(first) ?? { parts: [[]], height: 0 }
    groups.set(first, group)
    group.height += figure.offsetHeight
    if (group.height > heightMax) {
      group.parts.push([])
      group.height = figure.offsetHeight
    }
    group.parts.at(-1)!.push(name)
  }
  return [...groups].flatMap(([name, { parts }]) =>
    parts.map((samples, index) => ({ name: index > 0 ? `${name}-${index + 1}` : name, samples })),
  )
}

/** Runs in the gallery's page. */
function showOnly(samples: string[]): void {
  for (const figure of document.querySelectorAll('figure'))
    figure.style.display = samples.includes(figure.querySelector('iframe')!.title) ? '' : 'none'
}

/** Writes a picture of each group of samples for each theme, with and without a cutout, and returns the files. */
export async function photographGallery(folder: string, only?: string): Promise<string[]> {
  const gallery = await openGallery()
  const files: string[] = []
  try {
    for (const variant of VARIANTS) {
      const page = await gallery.show(variant, only)
      await page.evaluate(drawAllRows)
      const subfolder = join(folder, `gallery-${variant.theme}${variant.cutout ? '-cutout' : ''}`)
      mkdirSync(subfolder, { recursive: true })
      for (const { name, samples } of await page.evaluate(listParts, HEIGHT_MAX)) {
        await page.evaluate(showOnly, samples)
        const path = join(subfolder, `${name}.png`)
        await page.locator('main').screenshot({ path })
        files.push(path)
      }
      await page.close()
    }
    return files
  } finally {
    await gallery.close()
  }
}
