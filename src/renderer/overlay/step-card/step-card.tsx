/*
 * Shows one step of a walkthrough and reports its buttons to the main process through window.jarn.
 * The card renders once with no size, is measured, and is then placed by its ring. Each button
 * keeps track of its own hold on the mouse, which must end on leaving, on a click and on
 * unmounting.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { stripEmDashes } from '../../../shared/asks/dashes.ts'
import type { OverlayRing } from '../../../shared/ipc/overlay.ts'
import type { CoachAction, CoachStepCard } from '../../../shared/overlay/step-card.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import { classNames } from '../../shared/class-names.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { BareButton, type BareButtonProps } from '../../ui/kit/controls/button.tsx'
import { placeOnRing } from './place.ts'

const takeMouse = (on: boolean) => withoutWaiting(() => window.jarn.overlaySetInteractive(on))

function report(action: CoachAction): void {
  const { jarn } = window
  // Closing also removes what is highlighted, both the single ring and the list, before the action
  // itself is reported.
  if (action === 'close') {
    withoutWaiting(() => jarn.overlayHideRing())
    withoutWaiting(() => jarn.overlayHighlight([]))
  }
  withoutWaiting(() => jarn.overlayCoachNext(action))
}

/** The overlay is click-through, so a button asks for the mouse while the pointer is on it. */
function StepActionButton({ action, ...props }: { action: CoachAction } & BareButtonProps) {
  // A ref, because the cleanup below keeps the closure of the first render and would see an old
  // state value.
  const isHovered = useRef(false)
  function setHovered(on: boolean): void {
    isHovered.current = on
    takeMouse(on)
  }
  useEffect(
    () => () => {
      // A button removed under the pointer gets no leave event. The check keeps the other buttons
      // from releasing a mouse they do not hold.
      if (isHovered.current) takeMouse(false)
    },
    [],
  )
  return (
    <BareButton
      onMouseEnter={() => setHovered(true)}
      onMouseLeave={() => setHovered(false)}
      onClick={() => {
        // The report may lead to the card's removal, so the mouse is given back first.
        setHovered(false)
        report(action)
      }}
      {...props}
    />
  )
}

interface StepCardProps {
  card: CoachStepCard
  /** Without a ring the card stands at the bottom of the display. */
  ring?: OverlayRing
}

export function StepCard({ card, ring }: StepCardProps) {
  const { step, total, title, text, canBack } = card
  const [size, setSize] = useState({ w: 0, h: 0 })
  const element = useRef<HTMLDivElement>(null)
  // Runs before the browser paints, so the position for a size of zero is not seen. It measures
  // once per mount; Overlay's key mounts a new card when the step or text changes.
  useLayoutEffect(() => setSize({ w: element.current!.offsetWidth, h: element.current!.offsetHeight }), [])
  // Undefined without a ring and null where nothing fits; either way the card gets the class for
  // standing alone and no inline position.
  const place = ring && placeOnRing(ring, size)
  // Without a total no step counts as the last, so the button keeps saying Next.
  const isLast = total !== undefined && step >= total

  return (
    <div
      ref={element}
      role="note"
      className={classNames('jarn-element-explanation jarn-step-card', !place && 'jarn-step-card--alone')}
      style={place ? { left: place.x, top: place.y } : undefined}
    >
      <StepActionButton
        action="close"
        className="jarn-element-explanation-close"
        aria-label="Close walkthrough"
        title="Close walkthrough"
      >
        <XIcon />
      </StepActionButton>
      <div className="jarn-step-eyebrow">{`Step ${step}${total ? ` of ${total}` : ''}`}</div>
      {title && <div className="jarn-step-title">{stripEmDashes(title)}</div>}
      <p className="jarn-step-text">{stripEmDashes(text)}</p>
      <div className="jarn-step-actions">
        {canBack && step > 1 && (
          <StepActionButton action="back" className="jarn-step-back">
            <ChevronLeft size={13} aria-hidden />
            Back
          </StepActionButton>
        )}
        <StepActionButton action="next" className="jarn-step-next">
          {isLast ? 'Done' : 'Next'}
          {!isLast && <ChevronRight size={13} aria-hidden />}
        </StepActionButton>
      </div>
    </div>
  )
}
