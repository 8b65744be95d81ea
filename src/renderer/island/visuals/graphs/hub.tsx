/*
 * Draws one node in the middle of an ellipse of others, with a spoke to each where there is room.
 * The layout comes from hubLayout, which works in coordinates around the hub's centre; the SVG
 * uses them directly through its viewBox, while the HTML boxes convert them to offsets from the
 * top left corner. Satellites and nodes are matched by index, so both must come from the same
 * filtered list.
 */
import type { GraphEdge, GraphNode } from '../../../../shared/answers/visuals/graph.ts'
import { wholeWords } from '../labels.ts'
import styles from './hub.module.css'
import { HUB_R, HUB_SAT_H, hubLayout } from './hub-layout.ts'
import { NodeIcon } from './node-icon.tsx'

const LABEL_CHARS = 24
const EDGE_LABEL_CHARS = 14

interface HubProps {
  centre: GraphNode
  nodes: GraphNode[]
  edges: GraphEdge[]
  compact: boolean
}

/** One node in the centre, and the others around it. */
export function Hub({ centre, nodes, edges, compact }: HubProps) {
  // The centre may be part of the nodes as well, and would otherwise also appear as its own
  // satellite.
  const others = nodes.filter(({ id }) => id !== centre.id)
  const { width, satelliteWidth, top, height, satellites } = hubLayout(others.length, compact)
  // Moves the origin from the hub's centre to the corner. A single full-size satellite at x 0, y
  // -110 with top -134 lands at left 248, top 24.
  const at = ({ x, y }: { x: number; y: number }) => ({ left: width / 2 + x, top: y - top })

  return (
    <div className={styles.hub} style={{ width, height }} data-slot="hub">
      <svg
        width={width}
        height={height}
        viewBox={`${-width / 2} ${top} ${width} ${height}`}
        aria-hidden="true"
      >
        {satellites.map(
          ({ spoke }, index) =>
            spoke && (
              <g key={others[index]!.id}>
                <line x1={spoke.from.x} y1={spoke.from.y} x2={spoke.to.x} y2={spoke.to.y} />
                <circle cx={spoke.to.x} cy={spoke.to.y} r="2.6" />
              </g>
            ),
        )}
      </svg>
      <div className={styles.centre} style={{ ...at({ x: 0, y: 0 }), width: 2 * HUB_R, height: 2 * HUB_R }}>
        <NodeIcon label={centre.label} size={18} />
        {wholeWords(centre.label, LABEL_CHARS)}
      </div>
      {others.map(({ id, label, sub }, index) => {
        const satellite = satellites[index]!
        // Direction doesn't matter, and the first edge that joins the two nodes supplies the
        // label. Edges between two satellites are not drawn.
        const edge = edges.find(({ from, to }) => [from, to].includes(id) && [from, to].includes(centre.id))
        return (
          <div key={id}>
            <div
              className={styles.satellite}
              style={{ ...at(satellite), width: satelliteWidth, height: HUB_SAT_H }}
              title={label}
            >
              <span>
                <NodeIcon label={label} size={12} /> {wholeWords(label, LABEL_CHARS)}
              </span>
              {sub && <small>{sub}</small>}
            </div>
            {satellite.spoke && edge?.label && (
              <small className={styles.edge} style={at(satellite.spoke.label)}>
                {wholeWords(edge.label, EDGE_LABEL_CHARS)}
              </small>
            )}
          </div>
        )
      })}
    </div>
  )
}
