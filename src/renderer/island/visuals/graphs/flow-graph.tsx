// biome-ignore-all lint/suspicious/noArrayIndexKey: a model may repeat an id or an edge
import type { ComponentProps } from 'react'
import type { FlowLayout } from '../../../../shared/answers/visuals/graph.ts'
import { classNames } from '../../../shared/class-names.ts'
import text from '../../controls/text.module.css'
import { flowGeometry } from './flow-geometry.ts'
import styles from './flow-graph.module.css'

/** Nodes that are narrower than this take smaller type. */
const TIGHT_NODE_W = 90

interface FlowGraphProps extends FlowLayout, ComponentProps<'div'> {
  compact: boolean
  /**
   * Counts nodes from the start of the list, so their order is the order of appearance. Left out,
   * it shows them all.
   */
  visibleCount?: number
}

/**
 * Needs at least one node, because the first box decides whether the type is tight: four compact
 * columns are 86 pixels wide and count as tight, five full-size ones are 94 and don't. The
 * remaining props are spread last, so a style passed in replaces the computed width and height.
 */
export function FlowGraph(props: FlowGraphProps) {
  const { nodes, edges, compact, visibleCount = nodes.length, className, ...root } = props
  // The geometry is computed from all nodes, not just the visible ones, so the stage keeps its
  // size and nothing moves while visibleCount rises. Wires stay in the drawing with data-live
  // false until both of their ends are visible, whereas nodes and wire labels are left out until
  // then.
  const { width, height, pitch, boxes, wires } = flowGeometry({ nodes, edges }, compact)
  return (
    <div
      className={classNames(styles.stage, className)}
      style={{ width, height }}
      data-slot="flow-graph"
      data-tight={boxes[0]!.width < TIGHT_NODE_W}
      {...root}
    >
      <svg width={width} height={height} aria-hidden="true">
        {wires.map(({ path, lastEnd }, index) => (
          <path key={index} d={path} data-live={lastEnd < visibleCount} />
        ))}
      </svg>
      {nodes.slice(0, visibleCount).map(({ label, sub, state }, index) => (
        <div
          key={index}
          className={styles.node}
          style={boxes[index]}
          title={[label, sub].filter(Boolean).join(': ')}
          data-state={state}
        >
          <span>{label}</span>
          {sub && <small className={text.oneLine}>{sub}</small>}
        </div>
      ))}
      {wires.map(
        ({ label, anchor, lastEnd }, index) =>
          label &&
          lastEnd < visibleCount && (
            <small
              key={index}
              className={classNames(styles.label, text.oneLine)}
              style={{ ...anchor, maxWidth: pitch }}
              title={label}
            >
              {label}
            </small>
          ),
      )}
    </div>
  )
}
