import { type ComponentProps, useLayoutEffect } from 'react'
import { Slider } from '../../kit/choices/slider.tsx'
import { useMovingLens } from './use-moving-lens.tsx'

const THUMB = { light: [1, 1, 1], dark: [1, 1, 1] } as const

const thumbIn = (root: HTMLElement) =>
  root.querySelector<HTMLElement>('[data-index]:has(:focus)') ??
  root.querySelector<HTMLElement>('[data-index]')

/** A slider whose thumb turns into a lens of glass while it is held. It takes what a `Slider` takes. */
export function GlassSlider<Value extends number | readonly number[]>(
  props: Omit<ComponentProps<typeof Slider<Value>>, 'children' | 'ref'>,
) {
  const lens = useMovingLens(thumbIn, THUMB)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the thumb's place depends on it
  useLayoutEffect(() => lens.follow(), [props.value])
  return <Slider {...props}>{lens.canvas}</Slider>
}
