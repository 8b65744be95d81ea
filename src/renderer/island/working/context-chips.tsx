/*
 * Lists the first two context chips, folds the rest into one "+n" item whose tooltip describes
 * them, and ends with a spinner while more may follow.
 */
import type { ContextChip } from '../../../shared/island/records.ts'
import { SpinnerGlyph } from '../../shared/icons/glyphs.tsx'
import { BookOpenIcon, BrainIcon } from '../../shared/icons/line-icons.tsx'
import text from '../controls/text.module.css'
import styles from './working.module.css'

const SHOWN_MAX = 2

/**
 * A detail equal to the text becomes `false` and is filtered out with the empty parts, so the
 * tooltip does not say it twice.
 */
const titleOf = ({ text, detail, source }: ContextChip) =>
  [text, detail !== text && detail, source].filter(Boolean).join('\n')

interface ContextChipsProps {
  chips: readonly ContextChip[]
  /** More may follow. */
  loading?: boolean
}

/** The memories and skills that the running ask takes into account. */
export function ContextChips({ chips, loading }: ContextChipsProps) {
  // Without chips nothing is drawn, not even the spinner while `loading` is set.
  if (chips.length === 0) return null
  // Five chips leave three here, so the last counter reads "+3".
  const others = chips.slice(SHOWN_MAX)
  return (
    <ul className={styles.context} aria-label="What Jarn takes into account">
      {chips.slice(0, SHOWN_MAX).map((chip) => (
        <li key={chip.id} title={titleOf(chip)}>
          {chip.kind === 'skill' ? <BookOpenIcon width={11} /> : <BrainIcon width={11} />}
          <span className={text.oneLine}>{chip.text || chip.detail}</span>
        </li>
      ))}
      {others.length > 0 && <li title={others.map(titleOf).join('\n\n')}>+{others.length}</li>}
      {loading && (
        <li aria-hidden="true">
          <SpinnerGlyph />
        </li>
      )}
    </ul>
  )
}
