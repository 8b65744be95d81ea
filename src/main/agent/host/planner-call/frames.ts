import { createHash } from 'node:crypto'
import type { FrameImage, PlannerBody, TurnLogEntry } from '../../../../shared/loop/planner.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { WindowPicture } from '../../../desktop/perception/window/window-frames.ts'
import type { FrameNote } from '../../loop/planner/records.ts'

const ASKS_KEPT = 4
/** Of one ask. More would make a turn slow. */
const PICTURES_MAX = 10
export const PLANNER_FRAME_WAIT_MS = 400
const PIXELS_PER_TOKEN = 750

const SCREEN_CHANGE_TOOLS = ['open', 'computer', 'session', 'guide']
const SCREEN_REFRESH_TOOLS = [...SCREEN_CHANGE_TOOLS, 'look']

const attempted = ({ results }: TurnLogEntry) =>
  results.filter(({ state }) => state !== 'skipped' && state !== 'cancelled')

const attemptedResults = (log: readonly TurnLogEntry[]) => log.flatMap(attempted)

interface KeptPicture {
  id: string
  image: FrameImage
  /** What a file shows stays true. */
  of: 'screen' | 'file'
}

/** Whether what the picture shows still holds: nobody has touched the screen since, or looked again in a later turn. */
function isStillTrue(log: readonly TurnLogEntry[], { id, of }: KeptPicture): boolean {
  const cites = ({ out = '' }: { out?: string }) => out.includes(id)
  const turn = log.findLastIndex((entry) => attempted(entry).some(cites))
  if (turn < 0 || of === 'file') return turn >= 0
  const results = attempted(log[turn]!)
  const since = results.slice(results.findLastIndex(cites) + 1)
  return (
    !since.some(({ tool }) => SCREEN_CHANGE_TOOLS.includes(tool)) &&
    !attemptedResults(log.slice(turn + 1)).some(({ tool }) => SCREEN_REFRESH_TOOLS.includes(tool))
  )
}

const hasScreenChangedSinceAsk = (log: readonly TurnLogEntry[]): boolean =>
  attemptedResults(log).some(({ tool }) => SCREEN_CHANGE_TOOLS.includes(tool))

type Picture = Pick<WindowPicture, 'data' | 'mediaType' | 'width' | 'height'>

export const frameImageOf = ({ data, mediaType, width, height }: Picture): FrameImage => ({
  media_type: mediaType,
  data,
  width,
  height,
})

interface PlannerFramesDeps {
  /** The picture of the screen at the time of the ask, or null when there is none. */
  fetchAskFrame(): Promise<FrameImage | null>
  /** Why the last `fetchAskFrame` had no picture. */
  lastSkipReason(): string | undefined
}

export type PlannerFrames = ReturnType<typeof createPlannerFrames>

/** Decides which pictures go with a planner request. */
export function createPlannerFrames({ fetchAskFrame, lastSkipReason }: PlannerFramesDeps) {
  const picturesOfAsk = new Map<string, KeptPicture[]>()
  const askFrames = new Map<string, Promise<FrameImage | null>>()

  const noteOf = (kind: 'evidence' | 'ask', images: readonly FrameImage[]): FrameNote => {
    const pixels = images.reduce((sum, { width, height }) => sum + width * height, 0)
    return { sent: true, kind, tokens: Math.ceil(pixels / PIXELS_PER_TOKEN) }
  }

  function askFrameOf(askId: string): Promise<FrameImage | null> {
    const frame = askFrames.get(askId) ?? fetchAskFrame().catch(() => null)
    setNewest(askFrames, askId, frame, ASKS_KEPT)
    return frame
  }

  return {
    /** Keeps the picture that a step read or took. Returns its id, which the step's output must quote. */
    keepPicture(askId: string, image: FrameImage, of: KeptPicture['of']): string {
      const id = `f-${createHash('sha256').update(image.data).digest('hex').slice(0, 8)}`
      const others = (picturesOfAsk.get(askId) ?? []).filter((picture) => picture.id !== id)
      setNewest(picturesOfAsk, askId, [...others, { id, image, of }].slice(-PICTURES_MAX), ASKS_KEPT)
      return id
    },

    async withPlannerFrame(body: PlannerBody): Promise<{ body: PlannerBody; note?: FrameNote }> {
      if (body.first || body.fast || body.card_answer || body.quick_answer) return { body }
      const { situation, log } = body
      const askId = situation.ask_id || body.askId
      const kept = (picturesOfAsk.get(askId) ?? []).filter((picture) => isStillTrue(log, picture))
      if (kept.length > 0) {
        const pictures = kept.map(({ id, image: { media_type, data } }) => ({ id, media_type, data }))
        return {
          body: { ...body, pictures },
          note: noteOf(
            'evidence',
            kept.map(({ image }) => image),
          ),
        }
      }

      const wantsPicture = situation.frame !== undefined || situation.ask.pointing === true
      if (!askId || !wantsPicture || hasScreenChangedSinceAsk(log)) {
        return log.length === 0 ? { body, note: { sent: false, why: 'no_ask' } } : { body }
      }
      const image = await settledWithin(askFrameOf(askId), PLANNER_FRAME_WAIT_MS, 'timeout' as const)
      if (image && image !== 'timeout')
        return { body: { ...body, frame_image: image }, note: noteOf('ask', [image]) }
      return { body, note: { sent: false, why: image ?? lastSkipReason() ?? 'no_frame' } }
    },
  }
}
