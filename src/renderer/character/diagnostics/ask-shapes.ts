/** In this order. */
export interface ShapeTests {
  arithmetic(ask: string): unknown
  clock(ask: string): unknown
  media(ask: string): unknown
  explanation(ask: string): unknown
  close(ask: string): unknown
  open(ask: string): unknown
}

let tests: Partial<ShapeTests> = {}

/** Takes what the reading of asks knows of their kinds; until then no ask has a shape. */
export function configureAskShapes(given: ShapeTests): void {
  tests = given
}

/** What kind of ask the words are. */
export function askShapes(ask: string): string[] {
  const shapes: string[] = []
  try {
    for (const [shape, test] of Object.entries(tests)) if (test(ask)) shapes.push(shape)
  } catch {
    // The shapes so far stand.
  }
  return shapes
}
