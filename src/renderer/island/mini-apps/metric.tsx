// biome-ignore-all lint/suspicious/noArrayIndexKey: figures have no identity but their position
import { useMemo } from 'react'
import { Pill } from '../visuals/pill.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import { type MiniAppProps, OpenButton } from './parts/actions.tsx'

/** A line through the values in a box of 120 by 34; empty for fewer than two. */
function sparklinePath(series: number[] = []): string {
  // One value would make the step below divide by zero, as `series.length - 1` is 0.
  if (series.length < 2) return ''
  const low = Math.min(...series)
  // A flat series has a span of 0; taking 1 instead avoids 0 / 0 and draws a level line at y 30.
  const span = Math.max(...series) - low || 1
  // SVG's y grows downwards, so heights are subtracted from 30. The values 10, 20, 15 give
  // `2.0,30.0`, `60.0,4.0` and `118.0,17.0`, which leaves a margin of 2 at the sides and 4 above
  // and below.
  const points = series.map((value, index) => {
    const x = (index / (series.length - 1)) * 116 + 2
    return `${x.toFixed(1)},${(30 - ((value - low) / span) * 26).toFixed(1)}`
  })
  return `M${points.join(' L')}`
}

export function MetricMiniApp({ embed, actions }: MiniAppProps<'metric'>) {
  const { title, symbol, value, delta, series, stats = [] } = embed
  // The embed's own flag wins, even when it is false. Otherwise the first character of `delta`
  // decides: a minus, dash or down arrow means a fall, so "−2%" is one. A missing delta counts as
  // a rise.
  const positive = embed.positive ?? !/^[-−–▼↓]/.test(delta ?? '')
  // An empty path also hides the drawing below.
  const path = useMemo(() => sparklinePath(series), [series])
  return (
    <>
      <div className={styles.head}>
        <div className={kit.grow}>
          <p className={kit.wrap}>
            <small className={kit.sub}>{title}</small>
            <Pill>{symbol}</Pill>
          </p>
          <p className={kit.wrap}>
            <span className={kit.figure}>{value}</span>
            <Pill tone={positive ? 'good' : 'warn'}>{delta}</Pill>
          </p>
        </div>
        {path && (
          <svg className={styles.sparkline} width="120" height="34" aria-hidden="true">
            <path d={path} stroke={positive ? 'var(--good)' : 'var(--danger)'} />
          </svg>
        )}
        <OpenButton url={embed.url} actions={actions}>
          Open
        </OpenButton>
      </div>
      <dl className={styles.stats}>
        {stats.map((stat, index) => (
          <div key={index}>
            <dt className={kit.sub}>{stat.label}</dt>
            <dd>{stat.value}</dd>
          </div>
        ))}
      </dl>
    </>
  )
}
