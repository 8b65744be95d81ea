import { askReading } from '../../not-yet/ask-reading.ts'

/** In the order in which an ask's shapes are told. */
const SHAPES: Record<string, (ask: string) => unknown> = {
  arithmetic: (ask) => askReading.arithmeticAsk(ask),
  clock: (ask) => askReading.isClockAsk(ask),
  media: (ask) => askReading.isPlayMusicAsk(ask) || askReading.mediaTransportIntent(ask),
  explanation: (ask) => askReading.wantsExplanation(ask),
  close: (ask) => askReading.isCloseShapedAsk(ask),
  open: (ask) => askReading.LOCAL_OPEN_RE.test(ask),
}

/** What kind of ask the words are. */
export function askShapes(ask: string): string[] {
  const shapes: string[] = []
  try {
    for (const [shape, fits] of Object.entries(SHAPES)) if (fits(ask)) shapes.push(shape)
  } catch {
    // The shapes so far stand.
  }
  return shapes
}
