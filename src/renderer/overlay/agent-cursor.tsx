import type { AgentCursor } from '../../shared/ipc/overlay.ts'
import { useGlide } from './motion/use-glide.ts'
import { usePageSize } from './use-page-size.ts'

const OVERLAY_POINTER_SIZE = 28
/** In the glyph's drawing box, which is 24 wide. */
const HOTSPOT = 2
const HOTSPOT_OFFSET = (HOTSPOT * OVERLAY_POINTER_SIZE) / 24

/** Jarn's own pointer. Key it by the cursor's task, so that it never flies over from another task's place. */
export function OverlayAgentCursor({ cursor }: { cursor: AgentCursor }) {
  const { width, height } = usePageSize()
  const { task, seq, target } = cursor
  const { x, y } = useGlide(
    { x: cursor.x * width, y: cursor.y * height },
    {
      seed: `${task}|${seq}`,
      target: {
        x: target.x * width,
        y: target.y * height,
        w: Math.max(target.width * width, 1),
        h: Math.max(target.height * height, 1),
      },
    },
  )
  const [left, top] = [x, y].map((value) => (value - HOTSPOT_OFFSET).toFixed(1))
  return (
    <svg
      className="jarn-agent-cursor"
      data-jarn-pointer=""
      aria-hidden="true"
      viewBox="0 0 24 28"
      width={OVERLAY_POINTER_SIZE}
      height={(OVERLAY_POINTER_SIZE * 28) / 24}
      style={{ translate: `${left}px ${top}px` }}
    >
      <path
        className="jarn-pointer-body"
        d="M2 2 20.6 11.6Q22.4 12.8 20.4 13.6L13.2 15.9 10.2 24.4Q9.2 26.2 8.4 24.2Z"
      />
      <circle className="jarn-pointer-hot" cx={HOTSPOT} cy={HOTSPOT} r={1.6} />
    </svg>
  )
}
