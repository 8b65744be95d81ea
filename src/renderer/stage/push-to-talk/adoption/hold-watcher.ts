import type { PttTrigger } from '../../../../shared/voice/ptt-trigger.ts'
import { triggerOfKeys } from './triggers-of-keys.ts'

const PTT_ADOPT_HOLD_MS = 500

/** Recognises a trigger that the user holds for a moment and then releases. */
export function holdWatcher() {
  const down = new Set<string>()
  let formed: PttTrigger | undefined
  let formedAt = 0

  return {
    /** Returns the trigger that this release completes. */
    key(code: string, isDown: boolean, now: number): PttTrigger | undefined {
      if (isDown) down.add(code)
      else down.delete(code)
      const trigger = triggerOfKeys(down)
      if (trigger === formed) return undefined
      const ended = !isDown && now - formedAt >= PTT_ADOPT_HOLD_MS ? formed : undefined
      formed = trigger
      formedAt = now
      return ended
    },

    reset(): void {
      down.clear()
      formed = undefined
    },
  }
}
