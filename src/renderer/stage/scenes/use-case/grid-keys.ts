const COLUMNS = 2

/** Returns the index of the cell that an arrow key moves to. The grid has two columns and wraps around. */
export function nextUseCaseGridIndex(current: number, key: string, total = 4): number {
  const at = current >= 0 && current < total ? current : 0
  const steps: Record<string, number> = {
    ArrowRight: 1,
    ArrowLeft: -1,
    ArrowDown: COLUMNS,
    ArrowUp: -COLUMNS,
    Home: -at,
    End: total - 1 - at,
  }
  return (at + (steps[key] ?? 0) + total) % total
}
