/*
 * Shows one sketch lesson at a time, for the topic given at opening or the latest one sent over
 * the bridge. The topic is also the key of the lesson, so another topic mounts a fresh one, while
 * a repeated topic changes nothing.
 */
import { useEffect, useState } from 'react'
import { withoutWaiting } from '../shared/bridge/without-waiting.ts'
import { XIcon } from '../shared/icons/glyphs.tsx'
import { SketchLesson } from '../shared/sketch-lesson/sketch-lesson.tsx'
import { IconButton } from '../ui/kit/controls/button.tsx'

export function SketchWindowApp({ firstTopic }: { firstTopic: string | null }) {
  const [topic, setTopic] = useState(firstTopic || 'table')
  // An empty topic is ignored.
  useEffect(() => window.jarnOverlay.onSketch((lesson) => lesson.topic && setTopic(lesson.topic)), [])

  return (
    <div className="jarn-sketch-window">
      <div className="jarn-sketch-tint" />
      <IconButton
        label="Close sketch"
        tone="quiet"
        className="jarn-sketch-close"
        onClick={() => withoutWaiting(window.jarnOverlay.closeSketch)}
      >
        <XIcon />
      </IconButton>
      <SketchLesson key={topic} topic={topic} />
    </div>
  )
}
