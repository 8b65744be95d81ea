import { useStageNow } from '../../script/stage-context.ts'
import styles from './ask-chip.module.css'

interface AskChipProps {
  text: string
  /** The keys to hold while circling something. */
  pointKeys?: string
}

/** Shows the words that the user is invited to say. */
export function AskChip({ text, pointKeys }: AskChipProps) {
  const { canHoldKeys } = useStageNow()
  return (
    <p className={styles.chip} data-ask-chip="">
      {!canHoldKeys && 'You can ask '}
      {canHoldKeys && !pointKeys && 'Say '}
      {canHoldKeys && pointKeys && (
        <>
          Hold <strong>{pointKeys}</strong>, circle it with your mouse, and say{' '}
        </>
      )}
      <strong>“{text}”</strong>
    </p>
  )
}
