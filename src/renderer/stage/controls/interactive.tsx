import { type ComponentProps, useEffect, useRef } from 'react'
import { useStage } from '../script/stage-context.ts'

/** A part of the page that takes the mouse while the pointer is over it. Elsewhere, clicks may reach other apps. */
export function Interactive(props: ComponentProps<'div'>) {
  const { claimMouse } = useStage()
  const release = useRef(() => {})
  const leave = () => {
    release.current()
    release.current = () => {}
  }
  useEffect(() => () => release.current(), [])
  return (
    <div
      onPointerEnter={() => {
        leave()
        release.current = claimMouse()
      }}
      onPointerLeave={leave}
      {...props}
    />
  )
}
