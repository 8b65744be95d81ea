/*
 * Presents the privacy promises beside a glass card and speaks one line. The Continue button does
 * not depend on that line: a press calls `onDone` whether or not it has been said to the end. The
 * component holds no state.
 */
import { Check, Lock } from 'lucide-react'
import { SCREENSHOT_NOTE } from '../../../shared/permissions/screenshot-note.ts'
import { ownLine } from '../../../shared/platform-wording.ts'
import { GlassCard } from '../../../ui/glass/surfaces/glass-card.tsx'
import { StageButton } from '../../controls/stage-button.tsx'
import { useScript } from '../../script/script.ts'
import { Halves } from './halves.tsx'
import styles from './privacy.module.css'

/**
 * The texts double as React keys in the list, so no two may be equal. They pass through `ownLine`
 * when shown, as the screenshot note does.
 */
const PROMISES = [
  'What Jarn keeps of your screen is on this Mac',
  'Nothing is sent or bought without your OK',
  'Stop Jarn any time with the Stop button',
  'Change what Jarn sees and keeps in Settings',
]

export function Privacy({ onDone }: { onDone(): void }) {
  useScript(({ say }) => say('b5-privacy', { notch: true }))
  return (
    <Halves
      sky={
        <GlassCard tint={0.78} blur={16} className={styles.glass}>
          <Lock size={44} aria-hidden="true" />
          <h2>Private by default</h2>
          <p>You decide what Jarn sees.</p>
        </GlassCard>
      }
    >
      <h1>You're in control</h1>
      <ul className={styles.promises}>
        {PROMISES.map((promise) => (
          <li key={promise}>
            <Check size={18} aria-hidden="true" />
            {ownLine(promise)}
          </li>
        ))}
      </ul>
      <p className={styles.note}>{ownLine(SCREENSHOT_NOTE)}</p>
      <StageButton className={styles.continue} autoFocus onClick={() => onDone()}>
        Continue
      </StageButton>
    </Halves>
  )
}
