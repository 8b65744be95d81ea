import type { Rectangle } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import { decodeBase64Image } from '../images/inspect.ts'
import { redactedJpeg } from '../images/redacted-jpeg.ts'
import { fitWidth, type Size } from '../images/size.ts'
import { hasUnplaceableSensitiveRow, type ScreenRow } from '../privacy/sensitive-rows.ts'
import { type ScreenIdentity, sensitiveScreen } from '../privacy/sensitive-screen.ts'

const SHOT_WIDTH = 960
const SHOT_QUALITY = 55
export const FRAMES_PER_STEP = 12
/** A step that was never ended must not keep collecting the frames of later work. */
const KEEPING_MAX_MS = 10 * 60_000

export interface ShotObservation extends ScreenIdentity {
  /** Base64. */
  screenshot?: string
  displayBounds?: Rectangle
  elements?: readonly ScreenRow[]
  observationId?: string
}

export interface StepShotFrame {
  /** The observation's id. */
  frame: string
  shot: string
}

interface StepShotsDeps {
  allowed(): boolean
  /** The screen now; null when it can't be read or must not be pictured. */
  observe(): Promise<ShotObservation | null>
  /** Where password managers and private windows show now. Rejects when that is unknown. */
  privateAreas(): Promise<Frame[]>
  /** Resolves to the stored shot's path. */
  save(askId: string, name: string, jpeg: Uint8Array): Promise<string | undefined>
}

/** Small pictures of the screen around an ask's steps, for its receipt. They are stored unencrypted, so all are redacted. */
export function createStepShots({ allowed, observe, privateAreas, save }: StepShotsDeps) {
  let numbering = { askId: '', count: 0 }
  let keeping:
    | { askId: string; step: string; startedAt: number; saves: Promise<StepShotFrame[]>[] }
    | undefined

  const mayKeep = (seen: ShotObservation) =>
    Boolean(seen.screenshot) &&
    allowed() &&
    !sensitiveScreen(seen, seen.elements) &&
    !hasUnplaceableSensitiveRow(seen.elements ?? [])

  async function keep(askId: string, step: string, when: string, seen: ShotObservation | null) {
    if (!seen || !mayKeep(seen)) return undefined
    const areas = await privateAreas().catch(() => null)
    if (!areas) return undefined
    const { screenshot = '', elements: rows = [], displayBounds: covered } = seen
    if (numbering.askId !== askId) numbering = { askId, count: 0 }
    const name = `${step.replace(/[^\w-]/g, '_').slice(0, 40) || 'step'}-${String(++numbering.count).padStart(2, '0')}-${when}.jpg`
    const fit = (size: Size) => fitWidth(size, SHOT_WIDTH)
    const jpeg = await redactedJpeg(decodeBase64Image(screenshot), {
      fit,
      rows,
      areas,
      covered,
      quality: SHOT_QUALITY,
    })
    return jpeg ? save(askId, name, jpeg.bytes).catch(() => undefined) : undefined
  }

  return {
    /** Resolves to the shot's path, or to nothing. */
    step: async (askId: string, step: string, when: 'before' | 'after'): Promise<string | undefined> =>
      allowed() ? keep(askId, step, when, await observe().catch(() => null)) : undefined,

    /** From now until `take`, `frame` keeps the observations of this computer step. */
    begin(askId: string, step: string): void {
      keeping = { askId, step, startedAt: Date.now(), saves: [] }
    },

    frame(observation: ShotObservation): void {
      if (keeping && Date.now() - keeping.startedAt > KEEPING_MAX_MS) keeping = undefined
      if (!keeping || !mayKeep(observation) || keeping.saves.length >= FRAMES_PER_STEP) return
      const frame = (observation.observationId ?? '').slice(0, 120)
      keeping.saves.push(
        keep(keeping.askId, keeping.step, 'cu', observation).then((shot) => (shot ? [{ frame, shot }] : [])),
      )
    },

    async take(): Promise<StepShotFrame[]> {
      const saves = keeping?.saves ?? []
      keeping = undefined
      return (await Promise.all(saves)).flat()
    },
  }
}
