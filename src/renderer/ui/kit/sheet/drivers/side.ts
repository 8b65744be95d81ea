/** The edge of the viewport that a sheet comes from. */
export type Side = 'bottom' | 'top' | 'left' | 'right'

export const isVertical = (side: Side) => side === 'bottom' || side === 'top'

/** 1 when the sheet opens towards smaller coordinates. */
export const directionOf = (side: Side) => (side === 'bottom' || side === 'right' ? 1 : -1)

export interface ClientPoint {
  clientX: number
  clientY: number
}

/** A pointer position with `y` along the sheet's axis, decreasing in the opening direction, and `x` across it. */
export function axisPoint(side: Side, { clientX, clientY }: ClientPoint): { x: number; y: number } {
  const [along, across] = isVertical(side) ? [clientY, clientX] : [clientX, clientY]
  return { x: across, y: along * directionOf(side) }
}

/** The CSS translate that moves a sheet towards its own edge. */
export function translateValue(side: Side, distance: number): string {
  const offset = `${distance * directionOf(side)}px`
  return isVertical(side) ? `0px ${offset}` : `${offset} 0px`
}
