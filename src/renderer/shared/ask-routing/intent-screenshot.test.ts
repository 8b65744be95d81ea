/*
 * Checks that a screenshot is passed on, shrunk or left out according to the router's limit, and
 * that the real shrinking works. The first test replaces the downscaler with stubs and looks only
 * at the decision and its log lines. The second runs `canvasDownscale` inside Chromium, because it
 * needs `Image` and `OffscreenCanvas`, and inspects the JPEG with sharp.
 */
import { readFileSync } from 'node:fs'
import { stripTypeScriptTypes } from 'node:module'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import sharp from 'sharp'
import { beforeEach, expect, test, vi } from 'vitest'

let screenshots: typeof import('./intent-screenshot.ts')
const log = vi.spyOn(console, 'log').mockImplementation(() => {})
// The learned cap is a variable of the module, so each test imports a fresh copy; otherwise a cap
// lowered in one test would carry over to the next.
beforeEach(async () => {
  vi.resetModules()
  log.mockClear()
  screenshots = await import('./intent-screenshot.ts')
})

const KB = 1024

test('sends the router a screenshot within its size limit, or none', async () => {
  const { fitIntentScreenshot, learnIntentScreenshotCap } = screenshots
  expect(await fitIntentScreenshot('data:image/PNG;base64,abc')).toBe('abc')
  const large = 'a'.repeat(900 * KB)
  expect(
    await fitIntentScreenshot(large, async (_, maxChars) => 'b'.repeat(Math.min(maxChars, 300 * KB))),
  ).toBe('b'.repeat(300 * KB))
  expect(await fitIntentScreenshot(large, async () => undefined)).toBe('')
  expect(log.mock.calls.flat()).toEqual([
    '[jarn-route] screenshot downscaled 900 KB to 300 KB to fit the router',
    "[jarn-route] screenshot 900 KB over the router's cap and could not be downscaled; routing without it",
  ])

  const taken = 'c'.repeat(400 * KB)
  expect(await fitIntentScreenshot(taken)).toBe(taken)
  learnIntentScreenshotCap(taken.length)
  // 80% of 2000 KB is above the cap just learned, and must not raise it again: 409,600 characters
  // were refused, so the cap stays at 327,680.
  learnIntentScreenshotCap(2000 * KB)
  const downscale = vi.fn(async () => undefined)
  expect(await fitIntentScreenshot(taken, downscale)).toBe('')
  expect(downscale).toHaveBeenCalledWith(taken, Math.floor(taken.length * 0.8))
})

test('makes a picture smaller in a page', async () => {
  // Noise compresses badly, which keeps the PNG well above the limit of 100 KB.
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
  const picture = sharp({ create: { width: 900, height: 600, channels: 3, background: 'white', noise } })
  const png = (await picture.png().toBuffer()).toString('base64')
  const source = readFileSync(join(import.meta.dirname, 'intent-screenshot.ts'), 'utf8')
  // The module has no imports of its own, so with its types stripped it can be loaded from a data
  // URL.
  const module = `data:text/javascript,${encodeURIComponent(stripTypeScriptTypes(source))}`
  const executablePath = process.env.JARN_CHROMIUM ?? '/usr/bin/chromium'
  const browser = await chromium.launch({ executablePath, args: ['--no-sandbox'] })
  try {
    const page = await browser.newPage()
    const shrink = (image: string, maxChars: number) =>
      page.evaluate(
        `import(${JSON.stringify(module)}).then((module) => module.canvasDownscale("${image}", ${maxChars}))`,
      )
    const smaller = Buffer.from(String(await shrink(png, 100 * KB)), 'base64')
    const { format, width, height } = await sharp(smaller).metadata()
    expect(format).toBe('jpeg')
    expect(width / height).toBeCloseTo(1.5, 1)
    // Base64 spends four characters on three bytes, so 100 KB of text hold at most 75 KB of
    // picture.
    expect(smaller.length).toBeLessThan(75 * KB)
    expect(await shrink('iVBORwbroken', 100)).toBeUndefined()
  } finally {
    await browser.close()
  }
})
