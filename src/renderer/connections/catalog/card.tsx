/*
 * Draws one service as a list item with two separate targets: the opener shows the service, and
 * the button at the side runs its action. Progress and errors take the place of the capability
 * line. Which service is busy comes from outside, so one running action disables the action
 * buttons of the other cards too.
 */
import { memo } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { ConnectorMark } from '../../shared/icons/marks/connector-mark.tsx'
import { BareButton, Button } from '../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../ui/kit/controls/rest-of-press.ts'
import type { CatalogCard } from '../model/cards.ts'
import styles from './catalog.module.css'

interface CardProps {
  card: CatalogCard
  /** The action under way, for whichever service. */
  busy: string | undefined
  error?: string | undefined
  open(card: CatalogCard): void
  act(card: CatalogCard): void
}

/**
 * Shows one thing at most, and the order decides: "Soon" wins over the state, and a connected
 * service shows its state instead of an action.
 */
function Side({ card, busy, act }: Pick<CardProps, 'card' | 'busy' | 'act'>) {
  const { service, name, soon, state, stateLabel, cardAction } = card
  if (soon) return <span className={styles.tag}>Soon</span>
  // Hidden from screen readers because the label of the opener already tells the state.
  if (state === 'connected') {
    return (
      <span className={styles.state} aria-hidden="true">
        <span className={styles.dot} />
        {stateLabel !== 'Connected' && stateLabel}
      </span>
    )
  }
  if (!cardAction) return null
  const { label } = cardAction
  return (
    <Button
      small
      focusableWhenDisabled
      className={styles.action}
      disabled={busy !== undefined}
      aria-label={`${label} ${name}`}
      // The second click of a double click may find the next service in this place.
      onClick={(event) => isFurtherClick(event) || act(card)}
    >
      {busy === service ? 'Waiting' : label}
    </Button>
  )
}

/** The user may have scrolled on while the service was being connected. */
const scrollIntoView = (el: HTMLElement | null) => el?.scrollIntoView({ block: 'nearest' })

/**
 * The ref function is defined outside the component and set only while there is an error. React
 * therefore calls it when the error appears, and not again on each render.
 */
export const Card = memo(({ card, busy, error, open, act }: CardProps) => {
  const { service, name, icon, stateLabel, soon, capability, waitingLabel } = card
  // An error goes before the waiting label. With neither, the capability is shown.
  const news = error ?? (busy === service ? waitingLabel : undefined)
  const label = `${name}, ${soon ? 'coming soon' : stateLabel}. ${capability}`
  return (
    <li
      ref={error === undefined ? undefined : scrollIntoView}
      className={classNames(styles.card, error !== undefined && styles.failed)}
    >
      <BareButton className={styles.opener} aria-label={label} onClick={() => open(card)} />
      <ConnectorMark icon={icon} name={name} />
      <span className={styles.words} title={error}>
        <span className={styles.name}>{name}</span>
        <span className={styles.line} role={error === undefined ? undefined : 'alert'}>
          {news ?? capability}
        </span>
      </span>
      <Side card={card} busy={busy} act={act} />
    </li>
  )
})
