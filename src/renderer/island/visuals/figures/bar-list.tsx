// biome-ignore-all lint/suspicious/noArrayIndexKey: a label may occur twice
import type { ComponentProps } from 'react'
import { classNames } from '../../../shared/class-names.ts'
import kit from '../visuals.module.css'
import styles from './figures.module.css'

const MIN_FILL_PERCENT = 1.5
const BAR_DELAY_MS = 90

interface BarListProps extends ComponentProps<'ul'> {
  bars: { label: string; value: number; figure: string; color: string }[]
}

/** Bars whose lengths are the sizes of their values. Zero and a value that is not finite have no bar. */
export function BarList({ bars, ...root }: BarListProps) {
  if (bars.length === 0) return null
  const scale = Math.max(0, ...bars.map(({ value }) => Math.abs(value)).filter(Number.isFinite))
  const percentOf = (value: number) =>
    value !== 0 && Number.isFinite(value) ? Math.max(MIN_FILL_PERCENT, (Math.abs(value) / scale) * 100) : 0
  return (
    <ul className={classNames(kit.panel, kit.padded, styles.bars)} {...root}>
      {bars.map(({ label, value, figure, color }, index) => (
        <li key={index}>
          <span>{label}</span>
          <span className={styles.track}>
            <i
              style={{
                width: `${percentOf(value)}%`,
                background: color,
                animationDelay: `${index * BAR_DELAY_MS}ms`,
              }}
            />
          </span>
          <span className={styles.amount}>{figure}</span>
        </li>
      ))}
    </ul>
  )
}
