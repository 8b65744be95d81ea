import styles from './ask-chip.module.css'

interface AskChipProps {
  text: string
  /** The keys to hold while circling something. */
  pointKeys?: string
}

/** Shows the words that the user is invited to say. */
export const AskChip = ({ text, pointKeys }: AskChipProps) => (
  <p className={styles.chip} data-ask-chip="">
    {pointKeys ? (
      <>
        Hold <strong>{pointKeys}</strong>, circle it with your mouse, and say{' '}
      </>
    ) : (
      'Say '
    )}
    <strong>“{text}”</strong>
  </p>
)
