import { useEffect, useState } from 'react'
import { withoutWaiting } from '../shared/bridge/without-waiting.ts'
import { SketchLesson } from '../shared/sketch-lesson/sketch-lesson.tsx'

export function SketchWindowApp({ firstTopic }: { firstTopic: string | null }) {
  const [topic, setTopic] = useState(firstTopic || 'table')
  useEffect(() => window.jarnOverlay.onSketch((lesson) => lesson.topic && setTopic(lesson.topic)), [])

  return (
    <div className="jarn-sketch-window">
      <div className="jarn-sketch-tint" />
      <button
        type="button"
        className="jarn-sketch-close"
        aria-label="Close sketch"
        onClick={() => withoutWaiting(window.jarnOverlay.closeSketch)}
      >
        ✕
      </button>
      <SketchLesson key={topic} topic={topic} />
    </div>
  )
}
