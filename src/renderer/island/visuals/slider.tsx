import type { ComponentProps } from 'react'
import styles from './slider.module.css'

interface SliderProps extends ComponentProps<'input'> {
  label: string
  valueText: string
  onValue(value: number): void
}

export function Slider({ label, valueText, onValue, ...input }: SliderProps) {
  return (
    <label className={styles.slider}>
      <span>{label}</span>
      <input
        type="range"
        aria-valuetext={valueText}
        onChange={(event) => onValue(event.target.valueAsNumber)}
        {...input}
      />
      <span aria-hidden="true">{valueText}</span>
    </label>
  )
}
