import type { FrameImage, PlannerBody, TurnLogEntry } from '../../../../shared/loop/planner.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import type { WindowPicture } from '../../../desktop/perception/window/window-frames.ts'
import type { FrameNote } from '../../loop/planner/records.ts'

const FRAMES_KEPT = 4
export const PLANNER_FRAME_WAIT_MS = 400
const PIXELS_PER_TOKEN = 750

const SCREEN_CHANGE_TOOLS = ['open', 'computer', 'session', 'guide']
const SCREEN_REFRESH_TOOLS = [...SCREEN_CHANGE_TOOLS, 'look']

const attemptedResults = (log: readonly TurnLogEntry[]) =>
  log.flatMap(({ results }) => results).filter(({ state }) => state !== 'skipped' && state !== 'cancelled')

/** Whether the step that took the picture is the last one that touched or read the screen. */
function evidenceStillFresh(log: readonly TurnLogEntry[], evidenceId: string): boolean {
  const cites = (out = '') => evidenceId !== '' && out.includes(evidenceId)
  const last = attemptedResults(log).findLast(
    ({ tool, out }) => cites(out) || SCREEN_REFRESH_TOOLS.includes(tool),
  )
  return cites(last?.out)
}

const hasScreenChangedSinceAsk = (log: readonly TurnLogEntry[]): boolean =>
  attemptedResults(log).some(({ tool }) => SCREEN_CHANGE_TOOLS.includes(tool))

export const frameImageOf = ({ data, mediaType, width, height }: WindowPicture): FrameImage => ({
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

/** Decides which picture of the screen goes with a planner request. */
export function createPlannerFrames({ fetchAskFrame, lastSkipReason }: PlannerFramesDeps) {
  const evidenceFrames = new Map<string, { id: string; image: FrameImage }>()
  const askFrames = new Map<string, Promise<FrameImage | null>>()

  const attach = (body: PlannerBody, image: FrameImage, kind: 'evidence' | 'ask') => ({
    body: { ...body, frame_image: image },
    note: { sent: true, kind, tokens: Math.ceil((image.width * image.height) / PIXELS_PER_TOKEN) } as const,
  })

  function askFrameOf(askId: string): Promise<FrameImage | null> {
    const frame = askFrames.get(askId) ?? fetchAskFrame().catch(() => null)
    setNewest(askFrames, askId, frame, FRAMES_KEPT)
    return frame
  }

  return {
    /** Keeps the picture that a step took. The step's output must quote the picture's id. */
    keepEvidence(askId: string, id: string, image: FrameImage): void {
      setNewest(evidenceFrames, askId, { id, image }, FRAMES_KEPT)
    },

    async withPlannerFrame(body: PlannerBody): Promise<{ body: PlannerBody; note?: FrameNote }> {
      if (body.first || body.fast || body.card_answer || body.quick_answer) return { body }
      const { situation, log } = body
      const askId = situation.ask_id || body.askId
      const evidence = evidenceFrames.get(askId)
      if (evidence && evidenceStillFresh(log, evidence.id)) return attach(body, evidence.image, 'evidence')
      evidenceFrames.delete(askId)

      const wantsPicture = situation.frame !== undefined || situation.ask.pointing === true
      if (!askId || !wantsPicture || hasScreenChangedSinceAsk(log)) {
        return log.length === 0 ? { body, note: { sent: false, why: 'no_ask' } } : { body }
      }
      const image = await settledWithin(askFrameOf(askId), PLANNER_FRAME_WAIT_MS, 'timeout' as const)
      if (image && image !== 'timeout') return attach(body, image, 'ask')
      return { body, note: { sent: false, why: image ?? lastSkipReason() ?? 'no_frame' } }
    },
  }
}
