/*
 * Draws the card with its title bar, and reports drags of the bar to `window.jarnStage` as phases.
 * Pointer capture holds the phases together: a press takes it, moves count while it is held, and
 * losing it for whatever reason ends the drag.
 */
import type { PointerEvent, ReactNode } from 'react'
import { CARD } from '../../../../shared/setup/canvas.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { IS_WIN } from '../../../shared/platform-wording.ts'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import { Interactive } from '../../controls/interactive.tsx'
import styles from './card-frame.module.css'

/**
 * Returns a handler, hence the second pair of brackets where it is called directly. It sends the
 * phase alone, without coordinates.
 */
const drag = (phase: 'start' | 'move' | 'end') => () => window.jarnStage.drag(phase)

function startDrag(event: PointerEvent<HTMLElement>): void {
  // Only the main button drags. Capturing a press on the close button would redirect its later
  // pointer events to the bar.
  if (event.button !== 0 || (event.target as Element).closest('button')) return
  event.currentTarget.setPointerCapture(event.pointerId)
  drag('start')()
}

/** The window around the setup card. Closing it puts the setup off. */
export const CardFrame = ({ children }: { children: ReactNode }) => (
  <Interactive
    className={styles.card}
    style={{ left: CARD.left, top: CARD.top, width: CARD.width, height: CARD.height }}
  >
    <header
      className={styles.bar}
      data-system={IS_WIN ? 'win' : 'mac'}
      onPointerDown={startDrag}
      onPointerMove={(event) => event.currentTarget.hasPointerCapture(event.pointerId) && drag('move')()}
      onLostPointerCapture={drag('end')}
    >
      <BareButton
        className={styles.close}
        aria-label="Close, and set up Jarn later"
        onClick={() => withoutWaiting(() => window.jarnSetup.later())}
      >
        <svg viewBox="0 0 10 10" aria-hidden="true">
          <path d="M2 2l6 6M8 2l-6 6" />
        </svg>
      </BareButton>
      <span className={styles.title}>Set up Jarn</span>
    </header>
    {children}
  </Interactive>
)
