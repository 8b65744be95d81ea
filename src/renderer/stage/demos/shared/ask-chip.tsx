import styles from './ask-chip.module.css'

/** Shows the words that the user is invited to say. */
export const AskChip = ({ text }: { text: string }) => (
  <p className={styles.chip} data-ask-chip="">
    Say <strong>“{text}”</strong>
  </p>
)
