import { useEffect, useRef, useState } from 'react'
import { useStage } from '../../script/stage-context.ts'
import { type Combo, heldHalves } from './combos.ts'

/** On the Mac, Option and Control held this long count as done even if no turn is reported. */
const JOINT_HOLD_MS = 600

/**
 * Follows which halves of a combination are down while `active`, and calls `onDone` when the user has held the keys
 * and spoken.
 */
export function useHeldKeys(combo: Combo, active: boolean, onDone: () => void): [boolean, boolean] {
  const { keys, expectSpeech } = useStage()
  const [held, setHeld] = useState<[boolean, boolean]>([false, false])
  const latest = useRef(onDone)
  useEffect(() => {
    latest.current = onDone
  }, [onDone])

  useEffect(() => {
    if (!active) return
    let heldSince: number | undefined
    const releases = [
      expectSpeech(),
      window.jarnOnboarding.onPttTap(() => {
        heldSince = undefined
        keys.clear()
        latest.current()
      }),
      keys.onChange((now) => {
        const halves = heldHalves(combo, now)
        setHeld(halves)
        const isHeld = halves[0] && halves[1]
        const heldMs = heldSince === undefined ? 0 : performance.now() - heldSince
        if (isHeld) heldSince ??= performance.now()
        else heldSince = undefined
        if (!isHeld && combo === 'option' && heldMs >= JOINT_HOLD_MS) latest.current()
      }),
    ]
    return () => {
      for (const release of releases) release()
      setHeld([false, false])
    }
  }, [combo, active, keys, expectSpeech])

  return held
}
