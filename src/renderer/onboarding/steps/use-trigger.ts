/*
 * Starts from the platform's default keys and swaps in the armed trigger, or else the set one,
 * once the bridge answers. An unknown trigger or a failed read keeps the default.
 */
import { useEffect, useState } from 'react'
import { asPttTrigger, type PttTrigger } from '../../../shared/voice/ptt-trigger.ts'
import { IS_WIN } from '../../shared/platform-wording.ts'

/** The keys that the user holds to talk. */
export function useTrigger(): PttTrigger {
  const [trigger, setTrigger] = useState<PttTrigger>(IS_WIN ? 'rctrl' : 'fn-control')
  useEffect(() => {
    let isHere = true
    window.jarn.getShortcut().then(
      (shortcut) => {
        const armed = asPttTrigger(shortcut.armedTrigger ?? shortcut.trigger)
        if (isHere && armed) setTrigger(armed)
      },
      () => {},
    )
    return () => {
      isHere = false
    }
  }, [])
  return trigger
}
