/*
 * Puts the renewal setting in plain words and offers one button. The parent owns both states:
 * `visible` goes to EntranceCard, and `switchedOff` picks the button's icon, label and `data-done`
 * mark. A click only reports through `onSwitchOff`, so the button changes once the parent passes
 * `switchedOff` back as true.
 */
import { Check, CircleCheck, ToggleLeft } from 'lucide-react'
import { Interactive } from '../../controls/interactive.tsx'
import { StageButton } from '../../controls/stage-button.tsx'
import { EntranceCard } from '../shared/entrance-card.tsx'
import { Eyebrow } from '../shared/eyebrow.tsx'
import styles from './explain-offer-card.module.css'

interface ExplainOfferCardProps {
  visible: boolean
  /** Whether the offer has been taken. */
  switchedOff: boolean
  onSwitchOff(): void
}

/**
 * The amount and date repeat the next charge on BillingPage, so change them together.
 */
const FACTS = [
  'Priority restore stays included through the end of your paid period.',
  'Turning this off stops the $14.99/mo charge scheduled for Dec 1.',
]

/** Explains the setting, and offers to switch it off. */
export const ExplainOfferCard = ({ visible, switchedOff, onSwitchOff }: ExplainOfferCardProps) => (
  <EntranceCard visible={visible} className={styles.offer}>
    <Eyebrow>Plain English</Eyebrow>
    <h3>Auto-Renew & Priority Archive</h3>
    <p>Keeps monthly $14.99 billing active after your promo ends.</p>
    <ul>
      {FACTS.map((fact) => (
        <li key={fact}>
          <CircleCheck size={17} />
          {fact}
        </li>
      ))}
    </ul>
    <Interactive>
      <StageButton
        className={styles.pill}
        data-done={switchedOff || undefined}
        onClick={() => {
          // The button is not disabled once the offer is taken, so this check keeps a second click
          // from reporting again.
          if (!switchedOff) onSwitchOff()
        }}
      >
        {switchedOff ? <Check size={17} /> : <ToggleLeft size={19} />}
        {switchedOff ? 'Auto-renew switched off' : 'Switch off auto-renew for me'}
      </StageButton>
    </Interactive>
  </EntranceCard>
)
