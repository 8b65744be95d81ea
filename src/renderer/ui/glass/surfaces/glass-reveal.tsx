/*
 * Reveals a word by animating between measured widths, which CSS can't derive from the content
 * alone. One variant keeps the icon and opens a clip beside it; the other holds word and icon
 * together and switches the outer width between theirs. In both, the word stays mounted while
 * hidden, so its width is known before it is shown.
 */
import { type CSSProperties, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { classNames } from '../../kit/class-names.ts'
import styles from './glass-reveal.module.css'

/** The width that an element was last laid out with. */
function useWidth(element: RefObject<HTMLElement | null>): number | undefined {
  const [width, setWidth] = useState<number>()
  // A layout effect measures before the first paint, and the observer catches later changes, such
  // as another word.
  useLayoutEffect(() => {
    const measure = () => {
      const now = element.current!.getBoundingClientRect().width
      // An element that isn't laid out measures 0, so the last real width is kept.
      if (now > 0) setWidth(now)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element.current!)
    return () => observer.disconnect()
  }, [element])
  return width
}

interface RevealProps {
  word: string
  shown: boolean
  children?: ReactNode
}

function SlidingWord({ word, shown, children }: RevealProps) {
  const wordRef = useRef<HTMLSpanElement>(null)
  const width = useWidth(wordRef)
  const style = { '--shown': shown ? 1 : 0, '--word-width': `${width ?? 0}px` } as CSSProperties
  return (
    <span className={classNames(styles.reveal, styles.slide)}>
      {children}
      <span className={styles.clip} style={style} aria-hidden={!shown}>
        <span ref={wordRef} className={styles.word}>
          {word}
        </span>
      </span>
    </span>
  )
}

function SwappedWord({ word, shown, children }: RevealProps) {
  const wordRef = useRef<HTMLSpanElement>(null)
  const iconRef = useRef<HTMLSpanElement>(null)
  const wordWidth = useWidth(wordRef)
  const iconWidth = useWidth(iconRef)
  // With a 14 px icon and a 60 px word, the width goes from 14 to 60. Until measured it is
  // undefined, and React sets none.
  return (
    <span className={classNames(styles.reveal, styles.swap)} style={{ width: shown ? wordWidth : iconWidth }}>
      <span ref={wordRef} aria-hidden={!shown}>
        {word}
      </span>
      <span ref={iconRef} aria-hidden={shown}>
        {children}
      </span>
    </span>
  )
}

/** Shows a word in place of an icon, or beside it with `keep`. */
export const GlassReveal = ({ keep = false, ...props }: RevealProps & { keep?: boolean }) =>
  keep ? <SlidingWord {...props} /> : <SwappedWord {...props} />
