import { join } from 'node:path'
import { openGallery, VARIANTS } from './open-gallery.ts'

/** Runs in the gallery's page. Rows far from the window would otherwise stay blank. */
function drawAllRows(): void {
  for (const { contentDocument: sample } of document.querySelectorAll('iframe')) {
    const style = sample!.createElement('style')
    style.textContent = 'li { content-visibility: visible !important }'
    sample!.head.append(style)
  }
}

/** Writes a picture of the gallery for each theme, with and without a cutout, and returns the files. */
export async function photographGallery(folder: string, only?: string): Promise<string[]> {
  const gallery = await openGallery()
  const files: string[] = []
  try {
    for (const variant of VARIANTS) {
      const page = await gallery.show(variant, only)
      await page.evaluate(drawAllRows)
      const path = join(folder, `gallery-${variant.theme}${variant.cutout ? '-cutout' : ''}.png`)
      await page.locator('main').screenshot({ path })
      await page.close()
      files.push(path)
    }
    return files
  } finally {
    await gallery.close()
  }
}
