/*
 * Shows the sketch for a topic: the drawing and its captions both start at mount and run side by
 * side, with no signal between them. A topic without a drawing gets a plain sentence instead.
 */
import { useEffect, useState } from 'react'
import { LINES, TableDrawing } from './table-lesson.tsx'
import './sketch-lesson.css'

function Captions() {
  const [text, setText] = useState('')
  useEffect(() => {
    const timers = LINES.map((line) => setTimeout(() => setText(line.text), line.at * 1000))
    // Keeps a late caption from setting state after unmount.
    return () => timers.forEach(clearTimeout)
  }, [])
  return <figcaption aria-live="polite">{text}</figcaption>
}

/** Plays once, from the moment it is mounted. The table is the only topic that has a drawing. */
export function SketchLesson({ topic }: { topic: string }) {
  if (topic.trim().toLowerCase() !== 'table')
    return (
      <figure className="jarn-sketch-lesson">
        <figcaption>Jarn has no sketch of “{topic}”.</figcaption>
      </figure>
    )
  return (
    <figure className="jarn-sketch-lesson">
      <svg viewBox="0 0 400 280" role="img" aria-label="A table with three rows and three columns">
        <TableDrawing />
      </svg>
      <Captions />
    </figure>
  )
}
