import { Children, type CSSProperties, type ReactNode, useState } from 'react'
import styles from './glass-swap.module.css'
import { sameLook } from './same-look.ts'

/** A text whose letters appear one after the other. Screen readers get it whole. */
export const Letters = ({ text }: { text: string }) => (
  <>
    <span className={styles.hidden}>{text}</span>
    <span aria-hidden="true">
      {[...text].map((letter, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a letter is its place in the text
        <span key={i} data-glass-letter="" style={{ '--glass-c': i } as CSSProperties}>
          {letter}
        </span>
      ))}
    </span>
  </>
)

function SwapOne({ children }: { children: ReactNode }) {
  const [shown, setShown] = useState({ content: children, turn: 0 })
  if (!sameLook(shown.content, children)) setShown({ content: children, turn: shown.turn + 1 })
  const isEmpty = children === null || children === undefined || typeof children === 'boolean'
  if (shown.turn === 0 || isEmpty) return children
  if (typeof children === 'string' || typeof children === 'number')
    return <Letters key={shown.turn} text={String(children)} />
  return (
    <span key={shown.turn} data-glass-in="" className={styles.swapped}>
      {children}
    </span>
  )
}

/** Animates a label or an icon in when it changes its look. */
export const GlassSwap = ({ children }: { children?: ReactNode }) =>
  Array.isArray(children) ? (
    Children.map(children, (child: ReactNode) => <SwapOne>{child}</SwapOne>)
  ) : (
    <SwapOne>{children}</SwapOne>
  )
