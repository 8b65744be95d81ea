import type { CSSProperties } from 'react'

// Delays and durations are in seconds from the start of the lesson.

interface StrokeProps {
  d: string
  delay: number
  dur?: number
  cls?: 'ink' | 'accent'
}

/** A path that draws itself from its start to its end. */
export function Stroke({ d, delay, dur = 0.8, cls = 'ink' }: StrokeProps) {
  const timing = { '--d': `${delay}s`, '--dur': `${dur}s` } as CSSProperties
  return <path d={d} pathLength={1} className={`${cls} draw`} style={timing} />
}

interface WordProps {
  x: number
  y: number
  size: number
  delay: number
  /** In degrees, about the anchor. */
  rotate?: number
  bold?: boolean
  children: string
}

export function Word({ x, y, size, delay, rotate, bold, children }: WordProps) {
  return (
    <text
      className="word"
      x={x}
      y={y}
      fontSize={size}
      fontWeight={bold ? 'bold' : undefined}
      transform={rotate ? `rotate(${rotate} ${x} ${y})` : undefined}
      style={{ '--d': `${delay}s` } as CSSProperties}
    >
      {children}
    </text>
  )
}
