// biome-ignore-all lint/suspicious/noArrayIndexKey: a column keeps its place while its digit changes
import type { ComponentProps } from 'react'
import { classNames } from '../../../shared/class-names.ts'
import styles from './figures.module.css'

/** The style sheet starts the column at 0, so it rolls once when it appears and again with each new digit. */
const RollingDigit = ({ digit }: { digit: number }) => (
  <span className={styles.digits} style={{ translate: `0 ${-digit}lh` }}>
    {[...'0123456789'].join('\n')}
  </span>
)

export function NumberTicker({ value, className, ...root }: { value: number } & ComponentProps<'span'>) {
  const written = value.toLocaleString('en-US')
  return (
    <span
      className={classNames(styles.ticker, className)}
      role="img"
      aria-label={written}
      data-slot="number-ticker"
      {...root}
    >
      {[...written].map((character, index) => (
        <span key={written.length - index} aria-hidden="true">
          {/\d/.test(character) ? <RollingDigit digit={Number(character)} /> : character}
        </span>
      ))}
    </span>
  )
}
