import {
  ANSWER_W,
  ANSWER_W_COMPACT,
  heightFor,
  ISLAND_W,
  type IslandMode,
  type IslandSafeArea,
  MODE_SIZES,
  modeBaseWidth,
  WORKING_TOP_MIN,
} from '../../../shared/island/sizes.ts'
import { clamp } from '../../../shared/util/clamp.ts'

/** The gap between the pill and the detached answer card. */
export const ANSWER_GAP = 10
const ANSWER_CHROME = 46
const ANSWER_MIN = 96
const PERMISSION_CHROME = 44
const PERMISSION_MIN = 116
const PERMISSION_MAX = 340
/** Unlike the other cards' chrome, this counts a one-row footer. */
const QUESTION_CHROME = 98
export const QUESTION_FOOTER_ALLOWANCE = QUESTION_CHROME - PERMISSION_CHROME
const QUESTION_MIN = 118
const QUESTION_MAX = 380
const REALTIME_MAX = 380

/** The answer card never reaches below 62% of the screen. */
export function answerMaxH(notchTop = 0, screenHeight = globalThis.screen?.height || 900): number {
  return Math.max(0, Math.floor(screenHeight * 0.62) - notchTop - ANSWER_GAP)
}

interface AnswerWidthOptions {
  text: string
  maxWidth?: number
  hasVisual?: boolean
  hasStructured?: boolean
  hasCards?: boolean
  /** The display has a camera cutout. */
  compact?: boolean
}

const WIDTH_BY_LENGTH = [
  { upTo: 240, width: 360 },
  { upTo: 400, width: 410 },
  { upTo: 620, width: 468 },
  { upTo: 920, width: 528 },
]

export function dynamicAnswerWidth(options: AnswerWidthOptions): number {
  const { text, maxWidth = ANSWER_W, hasVisual, hasStructured, hasCards, compact } = options
  if (hasVisual || hasStructured) return maxWidth
  if (hasCards) return compact ? Math.min(maxWidth, 500) : maxWidth
  const cap = compact ? Math.max(ANSWER_W_COMPACT, 540) : maxWidth
  const { length } = text.trim()
  return Math.min(cap, WIDTH_BY_LENGTH.find(({ upTo }) => length <= upTo)?.width ?? cap)
}

export interface Box {
  w: number
  h: number
}

interface SizeInputs {
  mode: IslandMode
  safeArea: IslandSafeArea
  /** What the view measured; undefined until it has. */
  measured: number | undefined
  /** The view's own width, where it differs from the mode's. */
  width?: number
  /** The height of the chips that float below the answer card. */
  chipsHeight?: number
}

function heightOverrideFor({ mode, safeArea, measured, chipsHeight = 0 }: SizeInputs): number | undefined {
  if (measured === undefined) return undefined
  switch (mode) {
    case 'answer': {
      const tallest = answerMaxH(safeArea.top) - chipsHeight
      return Math.min(Math.max(measured + ANSWER_CHROME, ANSWER_MIN), tallest) + ANSWER_GAP + chipsHeight
    }
    case 'question':
      return clamp(measured + QUESTION_CHROME, QUESTION_MIN, QUESTION_MAX)
    case 'permission':
      return clamp(measured + PERMISSION_CHROME, PERMISSION_MIN, PERMISSION_MAX)
    case 'panel':
      return measured || undefined
    default:
      return clamp(measured - Math.max(safeArea.top, WORKING_TOP_MIN), MODE_SIZES[mode].height, REALTIME_MAX)
  }
}

/** Returns the height override to report, the view's box, and the black pill's box. */
export function islandSize(inputs: SizeInputs): { heightOverride: number | undefined; view: Box; pill: Box } {
  const { mode, safeArea, width } = inputs
  const heightOverride = heightOverrideFor(inputs)
  const view = {
    w: width ?? modeBaseWidth(mode, safeArea, safeArea.fit),
    h: heightFor(mode, safeArea, heightOverride),
  }
  // Above the answer card only the camera's own band stays black.
  const pill = mode === 'answer' ? { w: 2 * safeArea.halfWidth || ISLAND_W, h: safeArea.top } : view
  return { heightOverride, view, pill }
}
