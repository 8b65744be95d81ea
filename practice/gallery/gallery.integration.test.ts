import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type axe from 'axe-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openGallery } from './open-gallery.ts'

const AXE_SOURCE = readFileSync(fileURLToPath(import.meta.resolve('axe-core/axe.min.js')), 'utf8')

/** The frames of all samples at once slow each other down until they no longer settle in time. */
const GROUPS = [
  // Each run of the sweep waits until all samples on the page are drawn.
  '^control page sweep',
  '^control (?!page sweep)',
  '^(?!control)[a-h]',
  '^[i-p]',
  '^[q-s]',
  '^[^a-s]',
]

let gallery: Awaited<ReturnType<typeof openGallery>>
beforeAll(async () => {
  gallery = await openGallery()
})
afterAll(() => gallery.close())

/** Runs in the gallery's page. Each fault begins with its sample's name. */
async function findFaults(axeSource: string): Promise<string[]> {
  type SampleWindow = Window & typeof globalThis & { axe: typeof axe }

  async function accessibilityFaults(sample: SampleWindow): Promise<string[]> {
    // The island is fixed inside an empty, clipping page. axe would take its texts as hidden and skip their contrast.
    for (const box of sample.document.querySelectorAll<HTMLElement>('html, body, #root'))
      box.style.overflow = 'visible'
    // axe checks only the window that it was loaded into.
    sample.eval(axeSource)
    const { violations } = await sample.axe.run({
      iframes: false,
      resultTypes: ['violations'],
      // The keyboard reaches every text that scrolls: Chromium makes it focusable, which axe doesn't consider.
      rules: { 'scrollable-region-focusable': { enabled: false } },
    })
    return violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .flatMap(({ id, nodes }) =>
        nodes.map(({ html, any }) => `${id}: ${html.slice(0, 120)} ${any[0]?.message}`),
      )
  }

  /** Finds controls outside the island or behind the camera, cards that scroll, and clipped widgets. */
  function layoutFaults({ document, innerWidth }: SampleWindow): string[] {
    const island = document.querySelector('.notch')?.getBoundingClientRect()
    if (!island) return []
    const cutout = document.querySelector('[data-cutout="true"]') !== null
    function canScroll(element: Element | null): boolean {
      if (!element) return false
      return getComputedStyle(element).overflowY === 'auto' || canScroll(element.parentElement)
    }
    const misplaced = [...document.querySelectorAll('button, input, textarea, h1')].filter((element) => {
      if (!element.checkVisibility()) return false
      const { left, right, top, bottom } = element.getBoundingClientRect()
      const behindCamera = cutout && top < 40 && right > innerWidth / 2 - 105 && left < innerWidth / 2 + 105
      const below = bottom > island.bottom + 1 && !canScroll(element.parentElement)
      return behindCamera || below || left < island.left - 1 || right > island.right + 1
    })
    const scrolling = [...document.querySelectorAll('[data-scroller]')].some(
      (box) => box.scrollHeight > box.clientHeight + 1,
    )
    const card = document.querySelector('[data-answer]')?.getBoundingClientRect()
    // The track of a slider reaches past its ends.
    const widgets = document.querySelectorAll('[data-slot]:not([data-slot^=slider]), [data-embed-kind]')
    const clipped = [...widgets].filter((widget) => {
      if (!card || !widget.closest('[data-scroller]')) return false
      const { left, right } = widget.getBoundingClientRect()
      return widget.scrollWidth > widget.clientWidth + 1 || left < card.left - 1 || right > card.right + 1
    })
    return [
      ...clipped.map(({ outerHTML }) => `clipped: ${outerHTML.slice(0, 120)}`),
      ...misplaced.map(({ outerHTML }) => `misplaced: ${outerHTML.slice(0, 120)}`),
      ...(scrolling ? ['scrolls'] : []),
    ]
  }

  const faults: string[] = []
  for (const { title, contentWindow } of document.querySelectorAll('iframe')) {
    const sample = contentWindow as SampleWindow
    const found = [...layoutFaults(sample), ...(await accessibilityFaults(sample))]
    faults.push(...found.map((fault) => `${title} ${fault}`))
  }
  return faults
}

const SCROLLING = ['answer very long']

// A theme changes only colours and a cutout only the layout, so two of the four combinations cover both.
const VARIANTS = [
  { theme: 'dark', cutout: false },
  { theme: 'light', cutout: true },
]

it.each(VARIANTS.flatMap((variant) => GROUPS.map((names) => ({ ...variant, names }))))(
  'draws the samples accessibly and in place: $theme, cutout $cutout, $names',
  { timeout: 600_000 },
  async ({ names, ...variant }) => {
    // Nobody looks at these pages, so they are drawn with fewer pixels.
    const page = await gallery.show(variant, names, { deviceScaleFactor: 1 })
    const faults = await page.evaluate(findFaults, AXE_SOURCE)
    await page.close()
    const expected = SCROLLING.filter((name) => new RegExp(names).test(name))
    expect(faults.sort()).toEqual(expected.map((name) => `${name} scrolls`))
  },
)
