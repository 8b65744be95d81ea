import styles from './shimmer.module.css'

/** A text that is lit up from left to right, again and again, while something is under way. */
export const Shimmer = ({ text }: { text: string }) => (
  <span className={styles.text}>
    {text}
    <span className={styles.window} data-copy={text} aria-hidden="true" />
  </span>
)
