/*
 * Gives the marks their common frame: `MarkBox` is the `svg`, and `Tile` adds a clipped rounded
 * square for app-like icons.
 */
import { type ReactNode, useId } from 'react'

/**
 * Centred on the 24-unit grid: 2.4 + 19.2 + 2.4 = 24.
 */
const TILE = { x: 2.4, y: 2.4, width: 19.2, height: 19.2, rx: 4.4 }
/**
 * Half the outline's width of 0.3, so the stroke's outer side falls exactly on the tile's edge.
 */
const EDGE_INSET = 0.15

export const MarkBox = ({ viewBox = '0 0 24 24', children }: { viewBox?: string; children: ReactNode }) => (
  <svg className="notch-conn-mark" viewBox={viewBox} aria-hidden="true">
    {children}
  </svg>
)

/** A rounded square like an app's icon. `edge` outlines a tile whose ground is white. */
export function Tile({ fill, edge, children }: { fill: string; edge?: boolean; children: ReactNode }) {
  const clip = useId()
  return (
    <MarkBox>
      <clipPath id={clip}>
        <rect {...TILE} />
      </clipPath>
      <g clipPath={`url(#${clip})`}>
        <rect {...TILE} fill={fill} />
        {children}
      </g>
      {edge && (
        <rect
          x={TILE.x + EDGE_INSET}
          y={TILE.y + EDGE_INSET}
          width={TILE.width - 2 * EDGE_INSET}
          height={TILE.height - 2 * EDGE_INSET}
          rx={TILE.rx - EDGE_INSET}
          fill="none"
          stroke="#000"
          strokeOpacity="0.14"
          strokeWidth="0.3"
        />
      )}
    </MarkBox>
  )
}
