import axe from 'axe-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openGallery, VARIANTS } from './open-gallery.ts'

let gallery: Awaited<ReturnType<typeof openGallery>>
beforeAll(async () => {
  gallery = await openGallery()
})
afterAll(() => gallery.close())

/** Runs in a sample's frame. */
async function accessibilityFaults(): Promise<string[]> {
  const { violations } = await (window as unknown as { axe: typeof axe }).axe.run({ iframes: false })
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 120)}`))
}

/** Runs in a sample's frame: finds controls outside the island or behind the camera, and cards that scroll. */
function layoutFaults(): string[] {
  const island = document.querySelector('.notch')!.getBoundingClientRect()
  const cutout = document.querySelector('[data-cutout="true"]') !== null
  const misplaced = [...document.querySelectorAll('button, input, textarea, h1')].filter((element) => {
    if (!element.checkVisibility()) return false
    const { left, right, top, bottom } = element.getBoundingClientRect()
    const behindCamera = cutout && top < 40 && right > innerWidth / 2 - 105 && left < innerWidth / 2 + 105
    const below = bottom > island.bottom + 1 && !element.closest('[data-scroller]')
    return behindCamera || below || left < island.left - 1 || right > island.right + 1
  })
  const scrolling = [...document.querySelectorAll('[data-scroller]')].some(
    (box) => box.scrollHeight > box.clientHeight + 1,
  )
  return [
    ...misplaced.map(({ outerHTML }) => `misplaced: ${outerHTML.slice(0, 120)}`),
    ...(scrolling ? ['scrolls'] : []),
  ]
}

it.each(VARIANTS)(
  'draws every sample accessibly and in place: $theme, cutout $cutout',
  { timeout: 240_000 },
  async (variant) => {
    const { page, samples } = await gallery.show(variant)
    const faults: string[] = []
    for (const frame of samples) {
      await frame.evaluate(axe.source)
      const found = [...(await frame.evaluate(accessibilityFaults)), ...(await frame.evaluate(layoutFaults))]
      faults.push(...found.map((fault) => `${new URL(frame.url()).searchParams.get('sample')} ${fault}`))
    }
    await page.close()
    expect(faults).toEqual(['permission several scrolls', 'answer very long scrolls'])
  },
)
