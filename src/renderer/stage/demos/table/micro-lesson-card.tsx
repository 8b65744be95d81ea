/*
 * Shows a lesson as a card with a title, a text, an optional diagram, its terms and one button. It
 * keeps no state: the parent decides when the card is visible and what happens after the button.
 */
import { StageButton } from '../../controls/stage-button.tsx'
import { EntranceCard } from '../shared/entrance-card.tsx'
import { Eyebrow } from '../shared/eyebrow.tsx'
import styles from './micro-lesson-card.module.css'

interface MicroLessonCardProps {
  /** The small line above the title. */
  eyebrow: string
  title: string
  body: string
  /**
   * Names a drawing that the card knows. Without it the card shows text alone.
   */
  diagram?: 'foreign-key'
  /**
   * Each term is also its React key, so a term may not appear twice. An empty list leaves out the
   * list element.
   */
  terms: string[]
  visible: boolean
  onGotIt(): void
}

const ForeignKeyDiagram = () => (
  <div className={styles.diagram}>
    <dl>
      <dt>habits</dt>
      <dd data-muted="">name</dd>
      <dd>* user_id</dd>
    </dl>
    <svg width="64" height="14" viewBox="0 0 64 14" aria-label="points to" role="img">
      <path d="M1 7h60M55 1l6 6-6 6" />
    </svg>
    <dl>
      <dt>auth.users</dt>
      <dd>* id</dd>
      <dd data-muted="">email</dd>
    </dl>
  </div>
)

/** A short lesson about what the user has circled. */
export const MicroLessonCard = ({
  eyebrow,
  title,
  body,
  diagram,
  terms,
  visible,
  onGotIt,
}: MicroLessonCardProps) => (
  <EntranceCard visible={visible} className={styles.lesson}>
    <Eyebrow>{eyebrow}</Eyebrow>
    <h3>{title}</h3>
    <p>{body}</p>
    {diagram === 'foreign-key' && <ForeignKeyDiagram />}
    {terms.length > 0 && (
      <ul>
        {terms.map((term) => (
          <li key={term}>{term}</li>
        ))}
      </ul>
    )}
    <StageButton onClick={() => onGotIt()}>Got it</StageButton>
  </EntranceCard>
)
