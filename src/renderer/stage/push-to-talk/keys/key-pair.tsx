/*
 * Draws the keys to hold as a row of key caps joined by plus signs. Mac combinations come from a
 * fixed table, and each key follows its own half of held. Windows triggers are read from their
 * label, split at the plus sign, and all their keys go down together.
 */
import { Fragment } from 'react'
import { PTT_TRIGGER_LABEL } from '../../../../shared/voice/ptt-trigger.ts'
import { type Combo, isMacCombo } from './combos.ts'
import styles from './key-pair.module.css'

/**
 * The order must match the halves that heldHalves returns: fn or option first, then control.
 */
const COMBO_KEYS = {
  fn: [
    { label: 'fn', symbol: '' },
    { label: 'control', symbol: '⌃' },
  ],
  option: [
    { label: 'option', symbol: '⌥' },
    { label: 'control', symbol: '⌃' },
  ],
}

interface MacKeyProps {
  label: string
  symbol?: string
  held: boolean
  size: number
}

const GlobeGlyph = () => (
  <svg viewBox="0 0 24 24" aria-hidden="true">
    <circle cx="12" cy="12" r="9" />
    <path d="M3 12h18M12 3c3 3 3.500 6 3.500 9s-.5 6-3.500 9c-3-3-3.500-6-3.500-9s.5-6 3.500-9Z" />
  </svg>
)

/**
 * Corners and text scale with the size: at 152 pixels the corner radius is 38. The fn key shows
 * the globe, so its symbol is not used.
 */
const MacKey = ({ label, symbol, held, size }: MacKeyProps) => (
  <span
    className={styles.key}
    data-held={held || undefined}
    style={{ width: size, height: size, borderRadius: size * 0.25, fontSize: size * 0.17 }}
  >
    {label === 'fn' ? <GlobeGlyph /> : symbol && <i aria-hidden="true">{symbol}</i>}
    {label}
  </span>
)

interface KeyPairProps {
  combo: Combo
  held: [boolean, boolean]
  size?: number
}

/** A picture of the keys to hold, which go down with the real ones. */
export function KeyPair({ combo, held, size = 152 }: KeyPairProps) {
  const keys = isMacCombo(combo)
    ? COMBO_KEYS[combo].map((key, i) => ({ ...key, held: held[i] ?? false }))
    : PTT_TRIGGER_LABEL[combo]
        .toLowerCase()
        .split(' + ')
        .map((label) => ({ label, held: held[0] || held[1] }))
  // Labels serve as React keys, so the keys of one combination need different labels.
  return (
    <div className={styles.pair}>
      {keys.map((key, i) => (
        <Fragment key={key.label}>
          {i > 0 && (
            <span className={styles.plus} style={{ fontSize: size * 0.22 }}>
              +
            </span>
          )}
          <MacKey {...key} size={size} />
        </Fragment>
      ))}
    </div>
  )
}
