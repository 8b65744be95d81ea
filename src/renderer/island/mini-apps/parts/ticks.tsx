/*
 * Keeps the ticks of a list as positions and draws the rows that show them. A row holds no state:
 * its owner passes in whether it is ticked and calls `flip` when it is clicked.
 */
import { type ReactNode, useState } from 'react'
import { CheckIcon } from '../../../shared/icons/line-icons.tsx'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import kit from '../../visuals/visuals.module.css'
import styles from '../mini-apps.module.css'

/** The positions in a list that the user has ticked. */
export function useTicks(atFirst: number[] = []) {
  const [ticked, setTicked] = useState(atFirst)
  // Works on the state at the time of the update, so quick flips do not overwrite each other.
  // Flipping 2 turns [0, 2] into [0].
  const flip = (index: number) =>
    setTicked((before) =>
      before.includes(index) ? before.filter((each) => each !== index) : [...before, index],
    )
  return { ticked, flip }
}

interface TickRowProps {
  text: string
  ticked: boolean
  /** Shown in the box while it is not ticked. */
  number?: number
  onFlip(): void
  children?: ReactNode
}

export function TickRow({ text, ticked, number, onFlip, children }: TickRowProps) {
  return (
    <li>
      <BareButton className={styles.tick} aria-pressed={ticked} onClick={onFlip}>
        <i data-numbered={number !== undefined}>{ticked ? <CheckIcon strokeWidth={3.5} /> : number}</i>
        <span className={kit.grow}>{text}</span>
        {children}
      </BareButton>
    </li>
  )
}
