// Draws the video of the setup out of a picture of Jarn: `node scripts/welcome-video.ts [PICTURE]`. Run it again when
// Jarn looks different, and keep its cues in step with src/main/setup/windows/video/welcome-video.ts.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { systemFontEnvironment } from '../practice/mac/chromium/fonts.ts'
import { findChromium } from '../practice/mac/chromium/launch.ts'

const FILE = 'resources/video/welcome.mov'

/** What the picture shows around `x` and `y`, as fractions of its size, and which share of its width. */
interface Shot {
  seconds: number
  caption: string
  x: number
  y: number
  width: number
}

/**
 * Together these last 23 seconds, which makes 552 frames at 24 a second.
 */
const SHOTS: Shot[] = [
  { seconds: 2.5, caption: 'Meet Jarn.', x: 0.5, y: 0.4, width: 0.94 },
  { seconds: 2.5, caption: 'It lives at the top of your screen.', x: 0.5, y: 0.2, width: 0.62 },
  { seconds: 5, caption: 'Ask for an app, and it opens.', x: 0.5, y: 0.88, width: 0.42 },
  { seconds: 5, caption: 'Ask for a site, and it starts to build.', x: 0.34, y: 0.42, width: 0.56 },
  { seconds: 5, caption: 'Ask what it means, and it explains.', x: 0.5, y: 0.23, width: 0.5 },
  { seconds: 3, caption: 'Just say what you need.', x: 0.5, y: 0.5, width: 1 },
]

/** Runs in the page. */
async function draw({ picture, shots }: { picture: string; shots: Shot[] }): Promise<string> {
  // Playwright sends this function to the page as text, so it cannot use this module's constants
  // or imports. The library has to be on `window` before the function is called.
  const { BufferTarget, CanvasSource, MovOutputFormat, Output } = (
    window as unknown as { Mediabunny: typeof import('mediabunny') }
  ).Mediabunny
  const [width, height, frameRate] = [810, 540, 24]
  /** The caption stands below the picture. */
  const captionHeight = 96
  const image = Object.assign(new Image(), { src: picture })
  await image.decode()
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const ctx = canvas.getContext('2d')!
  const target = new BufferTarget()
  const output = new Output({ format: new MovOutputFormat({ fastStart: 'in-memory' }), target })
  const source = new CanvasSource(canvas, { codec: 'avc', bitrate: 150_000, keyFrameInterval: 5 })
  output.addVideoTrack(source, { frameRate })
  await output.start()

  const mix = (from: number, to: number, share: number) => from + (to - from) * share
  function drawFrame(shot: Shot, before: Shot, seconds: number): void {
    const moved = Math.min(seconds / 1.1, 1)
    // The view glides from the last shot to this one within 1.1 seconds, slow at both ends: after
    // 0.275 seconds the share is about 0.16, after 0.55 it is 0.5.
    const share = moved * moved * (3 - 2 * moved)
    // The view keeps closing in by 1.2 percent a second, so it is down to 0.94 of its width after
    // 5 seconds.
    const drift = 1 - 0.012 * seconds
    const w = mix(before.width, shot.width, share) * drift * image.width
    // The cutout has the proportions of the 810 by 444 area above the caption, so the picture is
    // not distorted.
    const h = (w * (height - captionHeight)) / width
    // Keeps the cutout inside the picture. In a picture 1000 wide, a cutout of 400 around 900
    // would begin at 700 and is moved back to 600. One that is larger than the picture begins at
    // 0.
    const hold = (middle: number, size: number, most: number) =>
      Math.min(Math.max(middle - size / 2, 0), Math.max(most - size, 0))
    const x = hold(mix(before.x, shot.x, share) * image.width, w, image.width)
    const y = hold(mix(before.y, shot.y, share) * image.height, h, image.height)
    // The caption of the frame before left its own opacity behind, with which the background would
    // not cover the old frame.
    ctx.globalAlpha = 1
    ctx.fillStyle = '#0d1020'
    ctx.fillRect(0, 0, width, height)
    ctx.drawImage(image, x, y, w, h, 0, 0, width, height - captionHeight)
    // The lowest of the three wins: the caption appears between 0.35 and 0.75 seconds and fades
    // during the last quarter of a second. In a shot of 2.5 seconds it is full from 0.75 to 2.25.
    ctx.globalAlpha = Math.min(
      Math.max((seconds - 0.35) / 0.4, 0),
      1,
      Math.max((shot.seconds - seconds) / 0.25, 0),
    )
    ctx.fillStyle = '#fff'
    ctx.font = '600 30px system-ui'
    ctx.textAlign = 'center'
    ctx.fillText(shot.caption, width / 2, height - 38)
  }

  let time = 0
  for (const [i, shot] of shots.entries())
    for (let frame = 0; frame < shot.seconds * frameRate; frame += 1) {
      // The first shot stands in for its own predecessor, so it begins without a glide.
      drawFrame(shot, shots[Math.max(i - 1, 0)]!, frame / frameRate)
      await source.add(time, 1 / frameRate)
      time += 1 / frameRate
    }
  // The target has its buffer only after this.
  await output.finalize()
  const blob = new Blob([target.buffer!])
  const reader = new FileReader()
  const read = new Promise((resolve) => reader.addEventListener('load', resolve))
  reader.readAsDataURL(blob)
  await read
  // The page can hand back text but not raw bytes, so the video travels as base64, which follows
  // the comma of the data URL.
  return String(reader.result).split(',')[1]!
}

const fonts = mkdtempSync(join(tmpdir(), 'jarn-video-'))
const browser = await chromium.launch({
  executablePath: findChromium(process.env),
  env: { ...process.env, ...systemFontEnvironment(fonts) },
})
try {
  const page = await browser.newPage()
  // WebCodecs is there only in a secure context.
  await page.route('https://video.test/', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  await page.goto('https://video.test/')
  await page.addScriptTag({ path: 'node_modules/mediabunny/dist/bundles/mediabunny.min.cjs' })
  const picture = `data:image/png;base64,${readFileSync(process.argv[2] ?? 'docs/jarn.png', 'base64')}`
  const video = Buffer.from(await page.evaluate(draw, { picture, shots: SHOTS }), 'base64')
  mkdirSync('resources/video', { recursive: true })
  writeFileSync(FILE, video)
  console.log(`${FILE}: ${Math.round(video.length / 1024)} KB`)
} finally {
  // The browser was started with the font folder in its environment, so it closes before the
  // folder is removed.
  await browser.close()
  rmSync(fonts, { recursive: true })
}
