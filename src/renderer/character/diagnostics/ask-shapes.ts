import {
  isClockAsk,
  isCloseShapedAsk,
  isPlayMusicAsk,
  LOCAL_OPEN_RE,
  wantsExplanation,
} from '../../../shared/asks/ask-shapes.ts'
import { arithmeticAsk } from '../local-asks/arithmetic/ask.ts'
import { mediaTransportIntent } from '../local-asks/media.ts'

/** In the order in which an ask's shapes are reported. */
const SHAPES: Record<string, (ask: string) => unknown> = {
  arithmetic: arithmeticAsk,
  clock: isClockAsk,
  media: (ask) => isPlayMusicAsk(ask) || mediaTransportIntent(ask),
  explanation: wantsExplanation,
  close: isCloseShapedAsk,
  open: (ask) => LOCAL_OPEN_RE.test(ask),
}

/** Returns the kinds of ask that the words fit. */
export function askShapes(ask: string): string[] {
  return Object.entries(SHAPES).flatMap(([shape, fits]) => (fits(ask) ? [shape] : []))
}
