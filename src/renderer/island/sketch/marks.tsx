// biome-ignore-all lint/suspicious/noArrayIndexKey: strokes and lines have no identity but their position
import type { ComponentProps, CSSProperties } from 'react'
import { labelLines } from './label-lines.ts'
import styles from './sketch.module.css'
import { type Drawable, HOT, INK, type Point, pen } from './strokes.ts'

interface PathsProps {
  drawables: Drawable[]
  /** The colour of the hachure strokes, which keep it also in a hot object. */
  fill?: string
  hot?: boolean
  dashes?: string
}

export function Paths({ drawables, fill, hot, dashes }: PathsProps) {
  return drawables
    .flatMap((drawable) => pen.toPaths(drawable))
    .map((path, index) => (
      <path
        key={index}
        d={path.d}
        fill={path.fill ?? 'none'}
        stroke={path.stroke === fill ? fill : hot ? HOT : INK}
        strokeOpacity={path.stroke === fill ? 0.6 : undefined}
        strokeWidth={path.strokeWidth}
        strokeDasharray={dashes}
        pathLength={dashes ? undefined : 1}
      />
    ))
}

interface LabelProps {
  at: Point
  text: string
  size?: number
  anchor?: 'start' | 'middle'
  limit?: number
  tone?: 'hot' | 'note' | false
}

export function Label({ at: [x, y], text, size = 15, anchor = 'middle', limit, tone }: LabelProps) {
  return labelLines(text, limit).map((line, index) => (
    <text key={index} x={x} y={y + index * 1.1 * size} fontSize={size} textAnchor={anchor} data-tone={tone}>
      {line}
    </text>
  ))
}

/** A group that comes into view after a delay. */
export function Appearing({ delayMs, ...group }: { delayMs: number } & ComponentProps<'g'>) {
  return <g className={styles.appearing} style={{ '--delay': `${delayMs}ms` } as CSSProperties} {...group} />
}
