import type { PointerWatch } from '../../program/back.ts'
import type { WindowsApi } from '../system/api.ts'

const LOOK_EVERY_MS = 15
const BUTTONS = [1, 2, 4]

/** Reports presses of the buttons. Windows tells about the wheel only programs that hold up all input. */
export const createPointerWatch = (
  api: Pick<WindowsApi, 'GetAsyncKeyState'>,
  place: () => { x: number; y: number },
): PointerWatch => ({
  async start(used) {
    const read = () => BUTTONS.map((button) => api.GetAsyncKeyState(button) < 0)
    let held = read()
    setInterval(() => {
      const now = read()
      if (now.some((down, at) => down && !held[at])) used('click', place())
      held = now
    }, LOOK_EVERY_MS)
  },
})
