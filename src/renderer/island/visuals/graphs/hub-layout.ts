export const HUB_R = 54
export const HUB_SAT_H = 48
const SPOKE_GAP = 4
const LABEL_AT = 0.52

/** Lower than an even third, which leaves the compact hub no room for its spokes. */
const THREE_TURNS = [0, 0.39, 0.61]

const FULL = { width: 496, satelliteWidth: 132, rx: 170, ry: 110 }
const COMPACT = { width: 356, satelliteWidth: 104, rx: 122, ry: 92 }

/** Returns the distance from a rectangle's centre to its edge along a unit direction. */
function rectReach(ux: number, uy: number, halfW: number, halfH: number): number {
  const reach = (half: number, share: number) =>
    Math.abs(share) < 1e-6 ? Number.POSITIVE_INFINITY : half / Math.abs(share)
  return Math.min(reach(halfW, ux), reach(halfH, uy))
}

/** Places satellites on an ellipse. All points are relative to the hub's centre. */
export function hubLayout(count: number, compact: boolean) {
  const { width, satelliteWidth, rx, ry } = compact ? COMPACT : FULL
  // Turned by half a step where satellites would stand straight left and right, with hardly room for a spoke.
  const turn = count % 4 === 0 ? 0.5 : 0
  const satellites = Array.from({ length: count }, (_, index) => {
    const angle = 2 * Math.PI * (count === 3 ? THREE_TURNS[index]! : (index + turn) / count)
    const [x, y] = [rx * Math.sin(angle), -ry * Math.cos(angle)]
    const distance = Math.hypot(x, y) || 1
    const along = (length: number) => ({ x: (x / distance) * length, y: (y / distance) * length })
    const start = HUB_R + SPOKE_GAP
    const end =
      distance - rectReach(x / distance, y / distance, satelliteWidth / 2, HUB_SAT_H / 2) - SPOKE_GAP
    const spoke =
      end > start
        ? { from: along(start), to: along(end), label: along(start + (end - start) * LABEL_AT) }
        : undefined
    return { x, y, spoke }
  })
  const top = Math.min(-HUB_R, ...satellites.map(({ y }) => y - HUB_SAT_H / 2))
  const bottom = Math.max(HUB_R, ...satellites.map(({ y }) => y + HUB_SAT_H / 2))
  return { width, satelliteWidth, top, height: bottom - top, satellites }
}
