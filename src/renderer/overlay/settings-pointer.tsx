/*
 * Places an arrow beside a target, with a chip for the label if there is one. pickSide compares
 * the room on each side with the length the pointer takes up, and SettingsPointer turns the side
 * into an anchor point just off that edge of the target. The side also goes into the class name
 * for the styles.
 */
import type { CSSProperties } from 'react'
import { centreOf, type Frame, validFrame } from '../../shared/desktop/frame.ts'
import type { SettingsPointerTarget } from '../../shared/ipc/overlay.ts'
import { clamp } from '../../shared/util/clamp.ts'
import { usePageSize } from './use-page-size.ts'

const [ARROW_LEN, ARROW_THICK] = [54, 30]
const [CHIP_W, CHIP_H] = [220, 44]
const GAP = 10
const EDGE = 12
const ARROW = 'M4 11H30V3L50 15 30 27V19H4Z'

/** The first side of the target with enough room, else the one with the most. */
function pickSide({ x, y, w, h }: Frame, width: number, height: number, hasLabel: boolean) {
  // With a label the pointer needs 54 + 10 + 220 = 284 across or 54 + 10 + 44 = 108 down, and
  // without one 64 either way.
  const [across, down] = [CHIP_W, CHIP_H].map((chip) => ARROW_LEN + GAP + (hasLabel ? chip : 0)) as [
    number,
    number,
  ]
  const sides = [
    { side: 'right', room: width - EDGE - (x + w), need: across },
    { side: 'left', room: x - EDGE, need: across },
    { side: 'below', room: height - EDGE - (y + h), need: down },
    { side: 'above', room: y - EDGE, need: down },
  ] as const
  return (
    sides.find(({ room, need }) => room >= need) ?? sides.toSorted((one, other) => other.room - one.room)[0]!
  ).side
}

/** An arrow that points at a control in another app's window. */
export function SettingsPointer({ target }: { target: SettingsPointerTarget }) {
  // Stays above the early return, because hooks must run on every render.
  const { width, height } = usePageSize()
  if (!validFrame(target)) return null
  const { x, y, w, h, label } = target
  const side = pickSide(target, width, height, !!label)
  const centre = centreOf(target)
  // Leaves room for half a chip on both sides of the anchor: on a page 1000 wide it stays between
  // 122 and 878. Only the sides above and below use it.
  const left = clamp(centre.x, EDGE + CHIP_W / 2, width - EDGE - CHIP_W / 2)
  const place: CSSProperties = {
    right: { left: x + w + GAP, top: centre.y },
    left: { left: x - GAP, top: centre.y },
    below: { left, top: y + h + GAP },
    above: { left, top: y - GAP },
  }[side]
  const isAcross = side === 'left' || side === 'right'
  // The drawing keeps its 54 by 30 size; only the box around it swaps the two for above and below.
  const box = isAcross ? { width: ARROW_LEN, height: ARROW_THICK } : { width: ARROW_THICK, height: ARROW_LEN }
  return (
    <div className={`jarn-overlay-pointer jarn-overlay-pointer--${side}`} style={place}>
      <div className="jarn-overlay-pointer-bob" style={box}>
        <svg
          className="jarn-overlay-pointer-arrow"
          aria-hidden="true"
          width={ARROW_LEN}
          height={ARROW_THICK}
          viewBox="0 0 54 30"
        >
          <path className="jarn-overlay-pointer-arrow-halo" d={ARROW} />
          <path className="jarn-overlay-pointer-arrow-fill" d={ARROW} />
        </svg>
      </div>
      {label && (
        <span className="jarn-overlay-pointer-chip" style={{ maxWidth: CHIP_W }}>
          {label}
        </span>
      )}
    </div>
  )
}
