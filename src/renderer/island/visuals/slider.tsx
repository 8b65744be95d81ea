/*
 * Draws a range slider between its label and its value in words. Both texts are hidden from screen
 * readers, because RangeSlider gets the same texts through `aria-label` and `format`.
 */
import { RangeSlider } from '../../ui/glass/controls/drawn/range-slider.tsx'
import styles from './slider.module.css'

interface SliderProps {
  label: string
  'aria-label'?: string
  min: number
  max: number
  step?: number
  value: number
  valueText: string
  onValue(value: number): void
}

/**
 * The remaining props are spread last, so an `aria-label` from the caller replaces the visible
 * label as the spoken name.
 */
export const Slider = ({ label, valueText, onValue, ...slider }: SliderProps) => (
  <div className={styles.slider}>
    <span aria-hidden="true">{label}</span>
    <RangeSlider aria-label={label} format={() => valueText} onValueChange={onValue} {...slider} />
    <span aria-hidden="true">{valueText}</span>
  </div>
)
