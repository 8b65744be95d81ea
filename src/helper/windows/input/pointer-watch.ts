import koffi from 'koffi'
import type { PointerWatch } from '../../program/back.ts'
import { HOOK_CALLBACK, type WindowsApi } from '../system/api.ts'

const MOUSE_HOOK = 14
const MESSAGE_SIZE = 48

/** The messages that begin a press of each button, and those of both wheels. */
const KINDS = new Map<number, 'click' | 'scroll'>([
  [0x201, 'click'],
  [0x204, 'click'],
  [0x207, 'click'],
  [0x20a, 'scroll'],
  [0x20e, 'scroll'],
])

/**
 * Windows reports the wheel only to a hook, and passes the mouse's events on when the hook has returned. So this thread
 * does nothing but wait for them: `start` never returns, and timers don't run any more.
 */
export const createPointerWatch = (
  api: Pick<WindowsApi, 'SetWindowsHookExW' | 'CallNextHookEx' | 'GetMessageW'>,
  place: () => { x: number; y: number },
): PointerWatch => ({
  async start(used) {
    const take = (code: number, message: number, event: bigint): number => {
      const kind = code === 0 ? KINDS.get(message) : undefined
      try {
        if (kind) used(kind, place())
      } catch {
        // Nobody reads the reports any more.
        process.exit(1)
      }
      return api.CallNextHookEx(0, code, message, event)
    }
    if (!api.SetWindowsHookExW(MOUSE_HOOK, koffi.register(take, HOOK_CALLBACK), 0, 0))
      throw new Error('The mouse hook was refused')
    while (api.GetMessageW(Buffer.alloc(MESSAGE_SIZE), 0, 0, 0) > 0);
  },
})
