/*
 * Shows an animated character that moves from one point to another, and renders nothing once it is
 * over. Two timers drive the phases: the first adds the class that marks the flight as started,
 * the second ends it. The component computes no positions in between, but hands the offsets,
 * scales and duration to the stylesheet as custom properties.
 */
import { type CSSProperties, useEffect, useState } from 'react'
import type { ExitFlightPayload } from '../../shared/ipc/overlay.ts'
import { classNames } from '../shared/class-names.ts'
import { prefersReducedMotion } from '../shared/reduced-motion.ts'

const CLEANUP_PAD_MS = 200

/** The character's flight out of the onboarding window. It removes itself when it is over. */
export function ExitFlight({ flight }: { flight: ExitFlightPayload }) {
  const [phase, setPhase] = useState<'waiting' | 'flying' | 'over'>('waiting')
  const { x, y, toX, toY, size, scale, endScale, durMs, startInMs, sentAt } = flight

  useEffect(() => {
    // The time that the message took is subtracted: sent at 10000 with a start in 300, and handled
    // at 10120, it waits 180 ms. A late message starts at once.
    const delayMs = Math.max(0, sentAt + startInMs - Date.now())
    const timers = [
      setTimeout(() => setPhase('flying'), delayMs),
      setTimeout(() => setPhase('over'), delayMs + Math.max(0, durMs) + CLEANUP_PAD_MS),
    ]
    return () => timers.forEach(clearTimeout)
  }, [sentAt, startInMs, durMs])

  if (phase === 'over' || prefersReducedMotion()) return null
  // `x` and `y` are the centre of the character, hence the half size.
  const style = {
    left: x - size / 2,
    top: y - size / 2,
    width: size,
    height: size,
    '--flight-dx': `${toX - x}px`,
    '--flight-dy': `${toY - y}px`,
    '--flight-from-scale': scale,
    '--flight-to-scale': endScale,
    '--flight-dur': `${durMs}ms`,
  } as CSSProperties
  return (
    <div
      className={classNames('jarn-overlay-flight', phase === 'flying' && 'jarn-overlay-flight--go')}
      aria-hidden="true"
      style={style}
    >
      {/* biome-ignore lint/a11y/useIframeTitle: it is decoration, hidden from assistive technology */}
      <iframe title="" tabIndex={-1} src="./frames/preview.html?src=flyingloop" />
    </div>
  )
}
