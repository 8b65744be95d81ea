import { grown } from '../../shared/desktop/frame.ts'
import type { OverlayRing } from '../../shared/ipc/overlay.ts'
import { companionLayout } from '../../shared/overlay/companion.ts'
import { intersectHighlightRect } from '../../shared/overlay/highlight/rects.ts'
import { classNames } from '../shared/class-names.ts'

const PADDING = 4

function Explanation({ ring }: { ring: OverlayRing }) {
  const layout = companionLayout(ring, ring.displayBounds)
  // Without room beside it the target fills most of the display, so the text goes inside.
  const { x, y, w, h } = layout?.card ?? { x: ring.x + 16, y: ring.y + 16, w: 268, h: 160 }
  const placeItems = `${layout?.isAbove ? 'end' : 'start'} ${layout?.isLeft ? 'end' : 'start'}`
  return (
    <div className="jarn-ring-note" style={{ left: x, top: y, width: w, height: h, placeItems }}>
      <p>{ring.explanation}</p>
    </div>
  )
}

interface RingProps {
  ring: OverlayRing
  fading: boolean
}

export function Ring({ ring, fading }: RingProps) {
  // At the edge of the display, such as around a menu's name, all sides must stay visible.
  const { x, y, w, h } = intersectHighlightRect(grown(ring, PADDING), ring.displayBounds) ?? ring
  return (
    <div className={classNames('jarn-ring', fading && 'jarn-ring--fading')}>
      <div className="jarn-ring-outline" style={{ left: x, top: y, width: w, height: h }} />
      {ring.explanation && <Explanation ring={ring} />}
    </div>
  )
}
