/** Drops the last drawn buttons above the limit: a page may give a hand cursor to thousands of elements. */
export function withinLimit<Item extends { isDrawn: boolean }>(items: readonly Item[], max: number): Item[] {
  let room = max - items.filter(({ isDrawn }) => !isDrawn).length
  return items.filter(({ isDrawn }) => !isDrawn || room-- > 0)
}
