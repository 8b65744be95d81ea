import { classNames } from '../../shared/class-names.ts'
import { Button, type ButtonProps } from '../../ui/kit/controls/button.tsx'
import styles from './stage-button.module.css'

/** A button in the size of the stage. */
export const StageButton = ({
  className,
  ...props
}: Omit<ButtonProps, 'className'> & { className?: string }) => (
  <Button tone="ink" className={classNames(styles.button, className)} {...props} />
)
