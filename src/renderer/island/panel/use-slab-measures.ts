/*
 * Measures the slab at mount and on each resize, hands its height to the caller, and writes its
 * size and squash factors as custom properties on the root element, where any style can read them.
 */
import { type RefObject, useEffectEvent, useLayoutEffect } from 'react'
import { clamp } from '../../../shared/util/clamp.ts'

/**
 * Floor for the vertical factor: a notch top of 30 over a height of 400 gives 0.075, which is
 * raised to 0.12.
 */
const MIN_SQUASH_Y = 0.12

/** Reports the slab's height, and publishes the factors that squash the slab into the camera's housing. */
export function useSlabMeasures(
  ref: RefObject<HTMLElement | null>,
  onHeight: (height: number) => void,
): void {
  const emit = useEffectEvent(onHeight)

  useLayoutEffect(() => {
    const slab = ref.current!
    const { style } = document.documentElement

    function clearSquash(): void {
      style.removeProperty('--panel-squash-x')
      style.removeProperty('--panel-squash-y')
    }

    function measure(): void {
      // Offset sizes ignore transforms, so a slab that is being squashed still measures at its
      // full size.
      const { offsetWidth: width, offsetHeight: height } = slab
      if (height > 0) emit(height)
      style.setProperty('--slab-w-real', `${width}px`)
      style.setProperty('--slab-h-real', `${height}px`)
      // An unset property parses to NaN, which becomes 0 and leads to the branch that clears the
      // factors.
      const pixels = (name: string) => Number.parseFloat(getComputedStyle(slab).getPropertyValue(name)) || 0
      const halfWidth = pixels('--notch-half-width')
      if (halfWidth > 0 && width > 0 && height > 0) {
        // A half width of 100 and a slab 400 wide give 0.5. The cap keeps a slab narrower than the
        // housing from being stretched.
        style.setProperty('--panel-squash-x', String(Math.min(1, (2 * halfWidth) / width)))
        style.setProperty('--panel-squash-y', String(clamp(pixels('--notch-top') / height, MIN_SQUASH_Y, 1)))
      } else {
        clearSquash()
      }
    }

    const observer = new ResizeObserver(measure)
    observer.observe(slab, { box: 'border-box' })
    // Measures before the first paint, without waiting for the observer.
    measure()
    return () => {
      observer.disconnect()
      // Zero tells the caller that the slab is gone, as a measurement is only emitted above zero.
      emit(0)
      style.removeProperty('--slab-w-real')
      clearSquash()
    }
  }, [ref])
}
