export type Orientation = 'vertical' | 'horizontal' | 'both'

type Step = 1 | -1 | 'first' | 'last'

/** The arrows of a native radio group. */
function radioStep(key: string, rtl: boolean): 1 | -1 | undefined {
  if (key === 'ArrowDown' || key === (rtl ? 'ArrowLeft' : 'ArrowRight')) return 1
  if (key === 'ArrowUp' || key === (rtl ? 'ArrowRight' : 'ArrowLeft')) return -1
}

/** Where a key moves the focus in a group of items, or nothing for a key that isn't the group's. */
export function stepFor(key: string, orientation: Orientation, rtl: boolean): Step | undefined {
  if (key === 'Home') return 'first'
  if (key === 'End') return 'last'
  const isVertical = key === 'ArrowDown' || key === 'ArrowUp'
  if (orientation !== 'both' && isVertical !== (orientation === 'vertical')) return
  return radioStep(key, rtl)
}

interface StopCandidate {
  key: string
  disabled: boolean
  focusable: boolean
  /** The item that should be the tab stop, such as the checked radio. */
  preferred: boolean
}

/** The item of a group, given in document order, at which Tab stops. */
export function rovingStop(items: StopCandidate[], remembered: string | null = null): string | null {
  const focusable = items.filter((item) => item.focusable)
  const enabled = focusable.filter(({ disabled }) => !disabled)
  const stop =
    focusable.find(({ key }) => key === remembered) ??
    enabled.find(({ preferred }) => preferred) ??
    enabled[0] ??
    focusable[0]
  return stop?.key ?? null
}
