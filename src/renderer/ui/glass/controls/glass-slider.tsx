import { type ComponentProps, useLayoutEffect } from 'react'
import { Slider } from '../../kit/choices/slider.tsx'
import type { SliderValue } from '../../kit/choices/slider-state.ts'
import { useMovingLens } from './use-moving-lens.tsx'

const THUMB = { light: [1, 1, 1], dark: [1, 1, 1] } as const

const thumbIn = (root: HTMLElement) =>
  root.querySelector<HTMLElement>('[data-index]:has(:focus)') ??
  root.querySelector<HTMLElement>('[data-index]')

interface FollowerProps {
  values: readonly number[]
  follow(): void
}

/** Lets the lens follow the thumb, which has its new place once the slider is rendered. */
function Follower({ values, follow }: FollowerProps) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the thumb's place depends on it
  useLayoutEffect(() => follow(), [values])
  return null
}

/** A slider whose thumb turns into a lens of glass while it is held. It takes what a `Slider` takes. */
export function GlassSlider<Value extends SliderValue>(
  props: Omit<ComponentProps<typeof Slider<Value>>, 'children'>,
) {
  const lens = useMovingLens(thumbIn, THUMB)
  return (
    <Slider {...props}>
      {({ values }) => (
        <>
          {lens.canvas}
          <Follower values={values} follow={lens.follow} />
        </>
      )}
    </Slider>
  )
}
