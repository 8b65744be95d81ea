import { join } from 'node:path'
import { openGallery, VARIANTS } from './open-gallery.ts'

/** Writes a picture of the gallery for each theme, with and without a cutout, and returns the files. */
export async function photographGallery(folder: string, only?: string): Promise<string[]> {
  const gallery = await openGallery()
  const files: string[] = []
  try {
    for (const variant of VARIANTS) {
      const page = await gallery.show(variant, only)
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
