interface StackedToast {
  id: string
  index: number
  leaving: boolean
}

/** Where each toast of a stack stands, without gaps. An unmeasured one counts as 0 high. */
export function stackLayout(toasts: StackedToast[], heights: ReadonlyMap<string, number>) {
  const staying = toasts.filter(({ leaving }) => !leaving)
  const places = new Map<string, { index: number; offset: number }>()
  let total = 0
  for (const { id, index } of staying) {
    places.set(id, { index, offset: total })
    total += heights.get(id) ?? 0
  }
  const [front] = staying
  return { places, total, front: front ? heights.get(front.id) : 0 }
}
