import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react'
import { classNames } from '../../shared/class-names.ts'
import styles from './chips.module.css'

const STILL_UP_TO_PX = 4

/** One line that scrolls by exactly as much as it is too wide. */
export function Marquee({ text, className }: { text: string; className?: string }) {
  const box = useRef<HTMLSpanElement>(null)
  const [overflow, setOverflow] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text decides the width
  useLayoutEffect(() => {
    const line = box.current!.firstElementChild as HTMLElement
    setOverflow(line.offsetWidth - box.current!.clientWidth)
  }, [text])

  const scrolls = overflow > STILL_UP_TO_PX
  return (
    <span ref={box} className={classNames(styles.marquee, className)} title={text} data-scrolls={scrolls}>
      <span key={text} style={scrolls ? ({ '--overflow': overflow } as CSSProperties) : undefined}>
        {text}
      </span>
    </span>
  )
}
