/*
 * Joins the card and its chips into one layout and sends the chosen chip as a new ask. The
 * handlers that the card gets serve the chips as well.
 */
import { type ComponentProps, useState } from 'react'
import { NotchGlassChips } from '../chips/glass-chips.tsx'
import styles from './answer.module.css'
import { AnswerView } from './answer-view.tsx'

const CHIP_MAX_CHARS = 200

interface AnswerModeProps extends ComponentProps<typeof AnswerView> {
  onChipsHeight(height: number): void
}

/** The answer card with its follow-up chips floating below it. Key it by the answer. */
export function AnswerMode({ onChipsHeight, ...card }: AnswerModeProps) {
  const [picked, setPicked] = useState<string>()
  const { answerChips, nextAction } = card.mirror
  // The suggested next action becomes the last chip, unless the same text is already among them.
  // Blank texts are dropped.
  const chips = [...new Set([...(answerChips ?? []), nextAction?.ask ?? ''])].filter((chip) => chip.trim())

  function onSelect(choice: string): void {
    // Nothing here clears the pick, so a new choice needs a fresh mount.
    if (picked !== undefined) return
    setPicked(choice)
    card.onShowHow(choice.slice(0, CHIP_MAX_CHARS))
  }

  return (
    <div className={styles.withChips}>
      <AnswerView {...card} />
      <NotchGlassChips
        items={chips.map((value) => ({ value, label: value }))}
        selectedValue={picked}
        onSelect={onSelect}
        onHeight={onChipsHeight}
      />
    </div>
  )
}
