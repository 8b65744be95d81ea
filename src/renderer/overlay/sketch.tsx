import { useEffect, useState } from 'react'
import { SketchLesson } from '../shared/sketch-lesson/sketch-lesson.tsx'
import type { OverlayBridge } from './slots.ts'

/** The lesson and time to read its last line. */
const SHOWN_MS = 16_000

/** A sketch lesson that floats over other apps. It has no controls, and leaves by itself. */
export function Sketch({ source }: { source: OverlayBridge['onSketch'] }) {
  const [topic, setTopic] = useState('')
  useEffect(() => source((lesson) => lesson.topic && setTopic(lesson.topic)), [source])
  useEffect(() => {
    const timer = topic ? setTimeout(() => setTopic(''), SHOWN_MS) : undefined
    return () => clearTimeout(timer)
  }, [topic])

  return topic ? (
    <div className="jarn-overlay-sketch">
      <SketchLesson key={topic} topic={topic} />
    </div>
  ) : null
}
