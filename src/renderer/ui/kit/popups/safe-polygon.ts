interface Point {
  x: number
  y: number
}

/** Positive when `c` lies to the left of the way from `a` to `b`. */
const turn = (a: Point, b: Point, c: Point) => (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)

/** The corners of the smallest convex shape around the points. */
function convexHull(points: Point[]): Point[] {
  const sorted = points.toSorted((a, b) => a.x - b.x || a.y - b.y)
  const chain = (along: Point[]) => {
    const kept: Point[] = []
    for (const point of along) {
      while (kept.length > 1 && turn(kept.at(-2)!, kept.at(-1)!, point) <= 0) kept.pop()
      kept.push(point)
    }
    return kept.slice(0, -1)
  }
  return [...chain(sorted), ...chain(sorted.toReversed())]
}

/** Tells whether a point lies on the way between two boxes, or on one of them. */
export function bridgeBetween(trigger: DOMRect, popup: DOMRect, padding = 4) {
  const corners = [trigger, popup].flatMap(({ left, right, top, bottom }) =>
    [left - padding, right + padding].flatMap((x) =>
      [top - padding, bottom + padding].map((y) => ({ x, y })),
    ),
  )
  const hull = convexHull(corners)
  return (point: Point) => hull.every((corner, i) => turn(corner, hull[(i + 1) % hull.length]!, point) >= 0)
}
