// biome-ignore-all lint/suspicious/noArrayIndexKey: frames have no identity but their position
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { BareButton, IconButton } from '../../ui/kit/controls/button.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './show.module.css'

const STEP_MS = 2600

/** Plays its frames once by itself, until the user takes over. */
export function Stepper({ frames }: { frames: ReactNode[] }) {
  // Both values share one state, so a click changes the frame and stops the playing in a single
  // update.
  const [{ current, playing }, setState] = useState({ current: 0, playing: true })
  const last = frames.length - 1
  // Each run schedules one step, and the change of current starts the next run. Three frames
  // change after 2.6 and 5.2 seconds, then it stops.
  useEffect(() => {
    // Without frames last is -1, so this returns before a timer is set.
    if (!playing || current >= last) return
    const timer = setTimeout(() => setState({ current: current + 1, playing }), STEP_MS)
    // Drops the pending step when the user clicks. Left alive, it would move on from the old frame
    // and turn playing on again.
    return () => clearTimeout(timer)
  }, [current, playing, last])
  if (frames.length === 0) return null

  // Returns a click handler. The targets -1 and last + 1 are out of reach, because Back and Next
  // are disabled at the ends.
  const goTo = (frame: number) => () => setState({ current: frame, playing: false })
  return (
    <div className={kit.stack}>
      <div className={styles.stage}>
        {frames.map((frame, index) => (
          <div key={index} inert={index !== current}>
            {frame}
          </div>
        ))}
      </div>
      <div className={styles.controls}>
        <IconButton small label="Back" disabled={current === 0} onClick={goTo(current - 1)}>
          <ChevronLeft size={14} aria-hidden="true" />
        </IconButton>
        {frames.map((_, index) => (
          <BareButton
            key={index}
            className={styles.dot}
            aria-label={`Step ${index + 1}`}
            aria-current={index === current && 'step'}
            onClick={goTo(index)}
          />
        ))}
        <span className={kit.mono}>
          {current + 1} / {frames.length}
        </span>
        <IconButton small label="Next" disabled={current === last} onClick={goTo(current + 1)}>
          <ChevronRight size={14} aria-hidden="true" />
        </IconButton>
      </div>
    </div>
  )
}
