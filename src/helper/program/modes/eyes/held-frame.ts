import { type Frame, sameFrame } from '../../../../shared/desktop/frame.ts'
import type { EyesReply, EyesRequest } from '../../../../shared/desktop/helper/eyes.ts'
import { jpegSize } from '../../../../shared/desktop/jpeg-size.ts'
import { frameInPicture, frameOnScreen } from '../../../../shared/overlay/text-targets/picture-places.ts'
import type { FollowDisplay } from '../../back.ts'
import { writeLine } from '../../json-lines.ts'
import type { Session } from '../../session.ts'
import type { readFront } from '../front-window.ts'
import { createTurns } from '../take-turns.ts'

const FPS = 10
const HEAVY_LANE = 3

type Display = Awaited<ReturnType<typeof readFront>>['display']
type Events = Parameters<FollowDisplay>[1]

const boundsOf = ({ x, y, w: width, h: height }: Frame) => ({ x, y, width, height })

/** The latest frame of the display that is followed, and the text in it. */
export function createHeldFrame(
  session: Session,
  followDisplay: FollowDisplay,
  withoutPid: number,
  events: Events,
) {
  const inTurn = createTurns()
  /** The texts that somebody still waits for. */
  const wanted = new Set<string>()
  let followed: { display: Display; stream: Awaited<ReturnType<FollowDisplay>> } | undefined

  async function takePicture() {
    if (!followed) throw new Error('no-frame')
    const { display, stream } = followed
    const picture = await stream.picture()
    return { picture, display, size: jpegSize(picture)! }
  }

  async function readText(id: string, crop: Frame | undefined): Promise<EyesReply> {
    const started = Date.now()
    if (!wanted.has(id)) throw new Error('aborted')
    const { picture, display, size } = await takePicture()
    const part = crop && frameInPicture(crop, display, size)
    if (part === null) throw new Error('not-on-display')
    const cropOption = part ? [`--crop=${[part.x, part.y, part.w, part.h].join()}`] : []
    const reply = await session.run(['ocr', '-', ...cropOption], picture.toString('base64'))
    const { lines, error } = reply as { lines?: (Frame & { text: string })[]; error?: string }
    if (!lines) throw new Error(error)
    const ms = Date.now() - started
    return {
      id,
      rows: lines.map(({ text, ...place }, at) => ({
        id: `px-${at}`,
        label: text,
        tag: 'text',
        ...frameOnScreen(place, display, size),
        enabled: true,
        source: 'pixel',
      })),
      mode: part ? 'window' : 'full',
      regions: 1,
      scale: size.width / display.w,
      recognizeMs: ms,
      scaleMs: 0,
      ms,
      displayBounds: boundsOf(display),
    }
  }

  return {
    /** Resolves once there is a frame of the display. */
    async follow(display: Display): Promise<void> {
      if (followed?.display.id === display.id && sameFrame(followed.display, display)) return
      followed?.stream.close()
      followed = undefined
      const stream = await followDisplay({ display: display.id, withoutPid, fps: FPS }, events)
      followed = { display, stream }
    },

    async screenshot(id: string): Promise<EyesReply> {
      const t = Date.now()
      const { picture, display, size } = await takePicture()
      const ms = Date.now() - t
      writeLine({ span: 'perception.encode', t, dur: ms, kb: Math.round(picture.length / 1024), ...size })
      return { id, screenshot: picture.toString('base64'), ...size, displayBounds: boundsOf(display), ms }
    },

    /** Reads one text after the other. */
    async pixelRows({ id, crop }: EyesRequest & { kind: 'pixelrows' }): Promise<EyesReply> {
      wanted.add(id)
      const { promise, resolve } = Promise.withResolvers<EyesReply>()
      void inTurn(HEAVY_LANE, async () =>
        resolve(await readText(id, crop).catch(({ message }: Error) => ({ id, error: message }))),
      )
      return promise.finally(() => wanted.delete(id))
    },
    cancel: (id: string) => void wanted.delete(id),
  }
}
