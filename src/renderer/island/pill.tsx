import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import type { IslandMode, NotchInsets } from '../../shared/island/sizes.ts'

interface PillProps {
  mode: IslandMode
  safeArea: NotchInsets
  /** As wide as a card, and not as the strip. */
  wide: boolean
  /** Grows each time that the island is asked for. */
  summons: number
  jarnIsland: Window['jarnIsland']
  children: ReactNode
}

const NUDGE = [{ scale: '1 1' }, { scale: '1 1.12' }, { scale: '1 1' }]

/** The shape around what the island shows. It takes the height of that, as the window does. */
export function Pill({ mode, safeArea, wide, summons, jarnIsland, children }: PillProps) {
  const shape = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const [height, setHeight] = useState<number>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new summons may find the window at another size
  useLayoutEffect(() => {
    const element = content.current!
    let told = 0
    async function tell() {
      const wanted = element.offsetHeight
      if (wanted === told) return
      told = wanted
      // The window grows before the shape does.
      setHeight((await jarnIsland.setMode(mode, wanted)) ?? wanted)
    }
    const observer = new ResizeObserver(tell)
    observer.observe(element)
    void tell()
    return () => observer.disconnect()
  }, [jarnIsland, mode, summons])

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a summons is answered, by the strip alone
  useLayoutEffect(() => {
    const calm = matchMedia('(prefers-reduced-motion: reduce)').matches
    if (summons > 1 && !wide && !calm) shape.current!.animate(NUDGE, { duration: 260, easing: 'ease-out' })
  }, [summons])

  return (
    <div
      ref={shape}
      className="pill"
      data-wide={wide}
      style={
        { '--cutout': `${safeArea.halfWidth * 2}px`, '--top': `${safeArea.top}px`, height } as CSSProperties
      }
      onPointerEnter={() => jarnIsland.pointerOver(true)}
      onPointerLeave={() => jarnIsland.pointerOver(false)}
    >
      <div className="view">
        <div ref={content} className="content">
          {children}
        </div>
      </div>
    </div>
  )
}
