import { BrowserWindow, desktopCapturer, nativeImage, screen, session } from 'electron'
import { messageOf } from '../../shared/util/message-of.ts'
import { PAGE_SCHEME, pageAddress } from '../page-scheme.ts'
import type { ScreenSource } from '../screen.ts'

/** A session of its own, because the pages may not record the screen. */
const PARTITION = 'screen-stream'
const START_TIMEOUT_MS = 9000
/** After a failed start, still pictures serve for this long, and longer after each further one. */
const START_AGAIN_MS = 60_000
const LONGER = 4
const START_AGAIN_MAX_MS = 60 * 60_000

interface Size {
  width: number
  height: number
}

interface StreamSource extends Size {
  id: string
  displayId: number
}

interface Stream {
  sources: StreamSource[]
  /** Runs a script in its page. Rejects when the stream ends. */
  run(script: string): Promise<unknown>
  stop(): void
}

/** Runs in the stream's page. */
const startScript = (sources: StreamSource[]) => `(async () => {
  window.videos = await Promise.all(${JSON.stringify(sources)}.map(async ({ id, width, height }) => {
    const mandatory = {
      chromeMediaSource: 'desktop', chromeMediaSourceId: id,
      minWidth: width, maxWidth: width, minHeight: height, maxHeight: height,
    }
    const video = document.createElement('video')
    video.muted = true
    video.srcObject = await navigator.mediaDevices.getUserMedia({ audio: false, video: { mandatory } })
    await video.play()
    return video
  }))
})()`

const frameScript = (at: number, { width, height }: Size) => `(() => {
  const canvas = new OffscreenCanvas(${width}, ${height})
  const context = canvas.getContext('2d', { willReadFrequently: true })
  context.drawImage(window.videos[${at}], 0, 0, ${width}, ${height})
  return new Uint8Array(context.getImageData(0, 0, ${width}, ${height}).data.buffer).toBase64()
})()`

/** The opposite order of the colours, in place. */
function swapRedAndBlue(data: Buffer): Buffer {
  for (let at = 0; at < data.length; at += 4) {
    const red = data[at]!
    data[at] = data[at + 2]!
    data[at + 2] = red
  }
  return data
}

export type ScreenStream = ReturnType<typeof createScreenStream>

/**
 * Pictures of the screen without this application's protected windows, for macOS: since macOS 15, still pictures show
 * them. A stream leaves out the windows that were protected when it began.
 */
export function createScreenStream() {
  const protectedWindows = new Set<number>()
  let stream: Promise<Stream> | undefined
  let startAgainAt = Number.NEGATIVE_INFINITY
  let startAgainMs = START_AGAIN_MS

  async function listSources(): Promise<StreamSource[]> {
    const thumbnailSize = { width: 0, height: 0 }
    const found = await desktopCapturer.getSources({ types: ['screen'], thumbnailSize })
    const displays = screen.getAllDisplays()
    return found.flatMap(({ id, display_id }) => {
      const display = displays.find((each) => each.id === Number(display_id))
      if (!display) return []
      const [width, height] = [display.bounds.width, display.bounds.height].map((side) =>
        Math.round(side * display.scaleFactor),
      ) as [number, number]
      return [{ id, displayId: display.id, width, height }]
    })
  }

  async function start(): Promise<Stream> {
    const sources = await listSources()
    const { protocol } = session.fromPartition(PARTITION)
    const emptyPage = () => new Response('<!doctype html>', { headers: { 'content-type': 'text/html' } })
    if (!protocol.isProtocolHandled(PAGE_SCHEME)) protocol.handle(PAGE_SCHEME, emptyPage)
    const window = new BrowserWindow({
      show: false,
      webPreferences: { partition: PARTITION, sandbox: true, backgroundThrottling: false },
    })
    const ended = new Promise<never>((_, reject) => {
      window.once('closed', () => reject(new Error('the stream has ended')))
    })
    ended.catch(() => {})
    const stop = () => window.isDestroyed() || window.destroy()
    const run = (script: string) => Promise.race([window.webContents.executeJavaScript(script), ended])
    const timer = setTimeout(stop, START_TIMEOUT_MS)
    try {
      await Promise.race([window.loadURL(pageAddress('screen-stream.html')), ended])
      await run(startScript(sources))
      return { sources, run, stop }
    } catch (error) {
      stop()
      throw error
    } finally {
      clearTimeout(timer)
    }
  }

  function stop(): void {
    stream?.then(
      (running) => running.stop(),
      () => {},
    )
    stream = undefined
  }

  const take = ({ sources, run }: Stream, size: Size): Promise<ScreenSource[]> =>
    Promise.all(
      sources.map(async ({ displayId, width, height }, at) => {
        const scale = Math.min(1, size.width / width, size.height / height)
        const taken = { width: Math.round(width * scale), height: Math.round(height * scale) }
        const data = swapRedAndBlue(Buffer.from(String(await run(frameScript(at, taken))), 'base64'))
        let png: Buffer | undefined
        return {
          displayId,
          get image() {
            png ??= nativeImage.createFromBitmap(data, taken).toPNG()
            return png
          },
          pixels: () => ({ data, ...taken }),
        }
      }),
    )

  return {
    /** Each window reports here when it opens, shows, or changes its protection: the next picture needs a new stream. */
    noteWindow(id: number, isProtected: boolean): void {
      if (isProtected) protectedWindows.add(id)
      else protectedWindows.delete(id)
      stop()
    },

    /** Returns undefined when a still picture serves: no window is protected, or no stream starts. */
    async capture(size: Size): Promise<ScreenSource[] | undefined> {
      while (protectedWindows.size > 0 && performance.now() >= startAgainAt) {
        stream ??= start()
        const used = stream
        try {
          const running = await used
          startAgainMs = START_AGAIN_MS
          return await take(running, size)
        } catch (error) {
          // A window that changed has ended it.
          if (stream !== used) continue
          stop()
          startAgainAt = performance.now() + startAgainMs
          startAgainMs = Math.min(startAgainMs * LONGER, START_AGAIN_MAX_MS)
          console.warn(
            `[jarn-desktop] no stream of the screen (${messageOf(error)}): its pictures may show Jarn's own windows`,
          )
        }
      }
      return undefined
    },
  }
}
