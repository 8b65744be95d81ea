/*
 * Tells a real hold from a short press. While mounted, it has the key capture on, mirrors the
 * keys, and takes a tap event as the hold: that shows the island, flashes the keys and calls
 * `onHold`. Keys that went down and up without a tap lead to the hint.
 */
import { useEffect, useState } from 'react'
import type { PttMods } from '../../../shared/ipc/ptt.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import { IS_WIN } from '../../shared/platform-wording.ts'

const HINT_AFTER_MS = 400
const FLASH_MS = 180

const areAllDown = ({ fn, ctrl, key = false }: PttMods) => (IS_WIN ? ctrl || key : fn && ctrl)
const areAllUp = ({ fn, ctrl, key = false }: PttMods) => !(fn || ctrl || key)

/** Follows the keys until the user has held them once. */
export function useFirstHold(onHold: () => void) {
  const [mods, setMods] = useState<PttMods>({ fn: false, ctrl: false })
  const [isFlashing, setIsFlashing] = useState(false)
  const [wasShort, setWasShort] = useState(false)

  useEffect(() => {
    const { jarn, jarnOnboarding } = window
    // A new `onHold` function runs the effect again, which resets these and turns the capture off
    // and on, so callers should pass a stable one.
    let hasHeld = false
    let wereDown = false
    let hint: number | undefined
    let flash: number | undefined
    withoutWaiting(() => jarnOnboarding.pttCapture(true))
    const stopMods = jarnOnboarding.onPttMods((now) => {
      setMods(now)
      if (hasHeld) return
      if (areAllDown(now)) {
        wereDown = true
        clearTimeout(hint)
      } else if (wereDown && areAllUp(now)) {
        wereDown = false
        // The delay lets a tap that arrives just after the release cancel the hint.
        hint = window.setTimeout(setWasShort, HINT_AFTER_MS, true)
      }
    })
    const stopTaps = jarnOnboarding.onPttTap(() => {
      hasHeld = true
      clearTimeout(hint)
      clearTimeout(flash)
      setWasShort(false)
      setIsFlashing(true)
      flash = window.setTimeout(setIsFlashing, FLASH_MS, false)
      withoutWaiting(() => jarn.islandShow())
      onHold()
    })
    return () => {
      stopMods()
      stopTaps()
      clearTimeout(hint)
      clearTimeout(flash)
      withoutWaiting(() => jarnOnboarding.pttCapture(false))
    }
  }, [onHold])
  return { mods, isFlashing, wasShort }
}
