/*
 * Draws the rail and keeps its dots level with the rows beside it. The first render uses the
 * graph's default spacing; an observer then measures the rows, and storing their positions renders
 * the graph again with real heights.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { buildBranchGraph } from './branch-graph.ts'
import type { TimelineEntry } from './entries.ts'
import styles from './timeline.module.css'

const FIRST_LINE_CENTRE = 15

/** Draws the branch graph beside the rows of the entries, which have the same parent. */
export function BranchRail({ entries }: { entries: readonly TimelineEntry[] }) {
  const svg = useRef<SVGSVGElement>(null)
  const [dotYs, setDotYs] = useState<number[]>([])

  // biome-ignore lint/correctness/useExhaustiveDependencies: other entries stand elsewhere
  useLayoutEffect(() => {
    const parent = svg.current!.parentElement!
    function measure(): void {
      // Positions are relative to the parent, so scrolling does not change them. Rows must stand
      // in the order of the entries, because the graph matches them by index.
      const top = parent.getBoundingClientRect().top
      const rows = [...parent.querySelectorAll('[data-entry]')]
      setDotYs(rows.map((row) => row.getBoundingClientRect().top - top + FIRST_LINE_CENTRE))
    }
    // Observing reports once at the start, so the first measurement needs no separate call.
    const observer = new ResizeObserver(measure)
    observer.observe(parent)
    return () => observer.disconnect()
  }, [entries])

  const { svgHeight, paths, dots } = buildBranchGraph(entries, dotYs)
  return (
    <svg ref={svg} className={styles.rail} width="44" height={svgHeight} aria-hidden="true">
      {paths.map(({ key, d, colour }) => (
        <path key={key} d={d} style={{ stroke: colour }} />
      ))}
      {dots.map(({ id, x, y, r, colour }) => (
        <circle key={id} cx={x} cy={y} r={r} style={{ fill: colour }} />
      ))}
    </svg>
  )
}
