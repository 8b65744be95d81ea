/** The order in which an ask's shapes are told. */
const SHAPES = ['arithmetic', 'clock', 'media', 'explanation', 'close', 'open'] as const

type ShapeTests = Record<(typeof SHAPES)[number], (ask: string) => unknown>

let tests: Partial<ShapeTests> = {}

/** Takes what the reading of asks knows of their kinds; until then no ask has a shape. */
export function configureAskShapes(given: ShapeTests): void {
  tests = given
}

/** What kind of ask the words are. */
export function askShapes(ask: string): string[] {
  const shapes: string[] = []
  try {
    for (const shape of SHAPES) if (tests[shape]?.(ask)) shapes.push(shape)
  } catch {
    // The shapes so far stand.
  }
  return shapes
}
