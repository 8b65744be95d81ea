import type { PointerWatch } from '../../program/back.ts'
import type { MacSystem } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'

const LOOK_EVERY_MS = 15
const ALL_SOURCES = 0
const [LEFT_DOWN, RIGHT_DOWN, SCROLL] = [1, 3, 22] as const

/** Polls the numbers of events, which needs no permission. */
export const createPointerWatch = ({ functions: mac }: MacSystem, objects: Objects): PointerWatch => ({
  async start(used) {
    const count = (type: number) => mac.CGEventSourceCounterForEventType(ALL_SOURCES, type)
    const counts = () => ({ clicks: count(LEFT_DOWN) + count(RIGHT_DOWN), scrolls: count(SCROLL) })
    let last = counts()
    setInterval(() => {
      const now = counts()
      const at = () => objects.release(() => mac.CGEventGetLocation(objects.own(mac.CGEventCreate(null))))
      if (now.clicks !== last.clicks) used('click', at())
      if (now.scrolls !== last.scrolls) used('scroll', at())
      last = now
    }, LOOK_EVERY_MS)
  },
})
