import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { chromium } from 'playwright-core'
import { build, type InlineConfig, preview } from 'vite'
import { systemFontEnvironment } from '../mac/chromium/fonts.ts'
import { findChromium, screenSize } from '../mac/chromium/launch.ts'

const root = join(import.meta.dirname, '..', '..')
const PAGES = [
  'practice/gallery/index.html',
  'practice/gallery/frame.html',
  'practice/gallery/controls.html',
  'src/renderer/frames/notch-jarn.html',
]

export const VARIANTS = ['dark', 'light'].flatMap((theme) =>
  [false, true].map((cutout) => ({ theme, cutout })),
)

/**
 * Runs in the gallery's page: true once every sample has been played and the frames of islands have their height. It reaches
 * into the frames itself, because Playwright's first call into a frame is expensive.
 */
function allSettled(): boolean {
  return [...document.querySelectorAll('iframe')].every(({ contentDocument: sample, contentWindow }) => {
    if (sample?.documentElement.dataset.ready !== 'true' || sample.querySelector('.notch-view-exit'))
      return false
    const island = sample.querySelector('.notch')
    return !island || Math.abs(island.getBoundingClientRect().bottom - contentWindow!.innerHeight) < 1
  })
}

/** Builds the gallery, serves it and starts a Chromium to look at it with. */
export async function openGallery() {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-gallery-'))
  const config: InlineConfig = {
    root,
    configFile: false,
    logLevel: 'error',
    plugins: [react()],
    build: {
      outDir: join(folder, 'pages'),
      target: 'esnext',
      cssMinify: false,
      rollupOptions: { input: PAGES.map((page) => join(root, page)) },
    },
    // The frame of each sample loads the same scripts.
    preview: { host: '127.0.0.1', port: 0, headers: { 'Cache-Control': 'max-age=86400' } },
  }
  await build(config)
  const server = await preview(config)
  const browser = await chromium.launch({
    executablePath: findChromium(process.env),
    args: ['--disable-background-networking', '--font-render-hinting=none'],
    env: { ...process.env, ...systemFontEnvironment(folder) },
  })

  const addressFor = (query: Record<string, string>) =>
    `${server.resolvedUrls!.local[0]}${PAGES[0]}?${new URLSearchParams(query)}`

  return {
    /** Returns the names of all samples. */
    async names(): Promise<string[]> {
      const page = await browser.newPage()
      await page.goto(addressFor({ only: '^$' }), { timeout: 0 })
      const names = await page.evaluate('sampleNames')
      await page.close()
      return names as string[]
    },

    /** Shows the samples whose names match `only`, and resolves once all of them stand still. */
    async show(
      { theme, cutout }: (typeof VARIANTS)[number],
      only = '',
      { deviceScaleFactor = 1.5 }: { deviceScaleFactor?: number } = {},
    ) {
      const page = await browser.newPage({
        viewport: screenSize,
        screen: screenSize,
        deviceScaleFactor,
        reducedMotion: 'reduce',
      })
      await page.goto(addressFor({ theme, cutout: String(cutout), only }), { timeout: 0 })
      await page.waitForFunction(allSettled, undefined, { polling: 100, timeout: 300_000 })
      return page
    },
    async close() {
      await browser.close()
      await server.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
