// biome-ignore-all lint/suspicious/noArrayIndexKey: curves have no identity but their position
import { useMemo, useState } from 'react'
import type { PropsOf } from '../../../shared/answers/show/components.ts'
import { formatNumber } from '../../../shared/answers/show/format-number.ts'
import { classNames } from '../../shared/class-names.ts'
import { Slider } from '../visuals/slider.tsx'
import kit from '../visuals/visuals.module.css'
import { showColor } from './colors.ts'
import { H, PAD, plotModel, variableOf, W } from './plot-model.ts'
import styles from './show.module.css'

/**
 * The y where the lowest value lands: 190 - 22 = 168.
 */
const FLOOR = H - PAD.bottom

/** Curves with a slider that reads off their values. */
export function Plot(props: PropsOf<'Plot'>) {
  // A pick renders again with the same props object, so moving the slider does not sample the
  // curves again. A render by the parent brings a new object and does.
  const model = useMemo(() => plotModel(props), [props])
  // Stays undefined until the slider moves, and until then the marker stands at the right end of
  // the range.
  const [picked, setPicked] = useState<number>()
  // Must stay below both hooks, since React needs the same hooks on each render.
  if (!model) return null
  const { from, to, low, high, step, curves, xOf, yOf } = model
  // A pick of 0 is valid, so the fallback tests for undefined and not for a falsy value.
  const x = picked ?? to
  // A log scale has no place for 0, so its base line sits on the floor. Otherwise the model counts
  // 0 among its values, which keeps this line inside the frame.
  const zeroY = props.log ? FLOOR : yOf(0)
  const name = props.xLabel || variableOf(props)
  return (
    <div className={classNames(kit.panel, kit.padded, kit.stack, styles.plot)}>
      <svg viewBox={`0 0 ${W} ${H}`} role="img" aria-label={curves.map(({ label }) => label).join(', ')}>
        <line x1={PAD.left} x2={W - PAD.right} y1={PAD.top} y2={PAD.top} strokeDasharray="2 4" />
        <line x1={PAD.left} x2={W - PAD.right} y1={zeroY} y2={zeroY} />
        <line x1={xOf(x)} x2={xOf(x)} y1={PAD.top} y2={FLOOR} />
        {curves.map(({ path, valueAt }, index) => {
          // Computed from the formula at the picked x, not read off the sampled path. At a pole,
          // such as 1 / n at 0, the result is not finite and the dot is left out.
          const y = yOf(valueAt(x))
          return (
            <g key={index} color={showColor(index)}>
              <path d={path} />
              {Number.isFinite(y) && <circle cx={xOf(x)} cy={y} r="4" />}
            </g>
          )
        })}
        <text x={PAD.left} y={PAD.top + 16}>
          {formatNumber(high)}
          {props.log && ' (log scale)'}
        </text>
        {low < 0 && (
          <text x={PAD.left} y={FLOOR - 4}>
            {formatNumber(low)}
          </text>
        )}
        <text x={PAD.left} y={H - 4}>
          {formatNumber(from)}
        </text>
        <text x={W - PAD.right} y={H - 4} textAnchor="end">
          {formatNumber(to)}
        </text>
      </svg>
      <Slider
        label={name}
        min={from}
        max={to}
        step={step}
        value={x}
        valueText={formatNumber(x)}
        onValue={setPicked}
      />
      <ul>
        {curves.map(({ label, valueAt }, index) => (
          <li key={index} className={kit.line}>
            <i style={{ background: showColor(index) }} />
            <span className={kit.grow}>{label}</span>
            <code>{formatNumber(valueAt(x))}</code>
          </li>
        ))}
      </ul>
    </div>
  )
}
