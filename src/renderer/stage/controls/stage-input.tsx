import { Input, type InputProps } from '../../ui/kit/forms/input.tsx'
import styles from './stage-input.module.css'

/** A text field in the size of the stage. */
export const StageInput = (props: Omit<InputProps, 'className'>) => (
  <Input className={styles.input} {...props} />
)
