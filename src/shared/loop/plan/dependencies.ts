interface Linked {
  id: string
  after: readonly string[]
}

/** Returns the ids of the steps that `step` waits for, directly or through other steps. */
export function upstreamOf(step: Linked, steps: readonly Linked[]): Set<string> {
  const upstream = new Set<string>()
  const pending = [...step.after]
  for (let id = pending.pop(); id !== undefined; id = pending.pop()) {
    const earlier = steps.find((other) => other.id === id)
    if (!earlier || upstream.has(id)) continue
    upstream.add(id)
    pending.push(...earlier.after)
  }
  return upstream
}

export const hasCycle = (steps: readonly Linked[]): boolean =>
  steps.some((step) => upstreamOf(step, steps).has(step.id))
