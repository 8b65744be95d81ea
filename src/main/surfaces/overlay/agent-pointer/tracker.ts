import type { Rectangle } from '../../../../platform/screen.ts'
import { centreOf, type Frame } from '../../../../shared/desktop/frame.ts'
import type { AgentCursor } from '../../../../shared/ipc/overlay.ts'

export const AGENT_CURSOR_IDLE_MS = 4000

type CursorOwner = Pick<AgentCursor, 'task' | 'pid' | 'windowId'>

/** Returns the frame and its centre as fractions of the bounds, or null when the centre lies outside them. */
function cursorPoint(
  frame: Frame,
  { x, y, width, height }: Rectangle,
): Pick<AgentCursor, 'x' | 'y' | 'target'> | null {
  const centre = centreOf(frame)
  const point = { x: (centre.x - x) / width, y: (centre.y - y) / height }
  if (![point.x, point.y].every((share) => share >= 0 && share <= 1)) return null
  const target = {
    x: (frame.x - x) / width,
    y: (frame.y - y) / height,
    width: frame.w / width,
    height: frame.h / height,
  }
  return { ...point, target }
}

/** Holds the position of one drawn pointer, and removes the pointer when it has been idle. */
export class AgentCursorTracker {
  readonly #publish: (cursor: AgentCursor | null) => void
  #cursor: AgentCursor | null = null
  #seq = 0
  #idle: NodeJS.Timeout | undefined

  constructor(publish: (cursor: AgentCursor | null) => void) {
    this.#publish = publish
  }

  get(): AgentCursor | null {
    return structuredClone(this.#cursor)
  }

  /** A target outside the bounds removes the pointer, so that it never stays at an old place. */
  point(target: CursorOwner & { generation: number; frame: Frame; bounds: Rectangle }): void {
    const { frame, bounds, ...owner } = target
    const place = cursorPoint(frame, bounds)
    if (!place) {
      this.clear()
      return
    }
    this.#cursor = { ...owner, ...place, seq: ++this.#seq, at: Date.now() }
    clearTimeout(this.#idle)
    this.#idle = setTimeout(() => this.clear(), AGENT_CURSOR_IDLE_MS).unref()
    this.#publish(this.get())
  }

  /** Does nothing when the filter names another task, process or window. */
  clear(filter: Partial<CursorOwner> = {}): void {
    const cursor = this.#cursor
    const keys = ['task', 'pid', 'windowId'] as const
    if (!cursor || keys.some((key) => filter[key] !== undefined && filter[key] !== cursor[key])) return
    this.#cursor = null
    clearTimeout(this.#idle)
    this.#publish(null)
  }
}
