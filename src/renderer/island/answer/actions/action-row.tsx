/*
 * Draws the buttons under an answer, together with a status line. The state comes from
 * `useAnswerActions` through the parent, and presses go back through its `runAction`; nothing is
 * stored here.
 */
import { Button } from '../../../ui/kit/controls/button.tsx'
import text from '../../controls/text.module.css'
import styles from '../answer.module.css'
import { type ActionPair, confirmingActions } from './actions.ts'
import type { useAnswerActions } from './use-actions.ts'

interface ActionRowProps {
  actions: ActionPair
  state: ReturnType<typeof useAnswerActions>
}

export function ActionRow({ actions, state }: ActionRowProps) {
  const { runAction, armed, launched, note, copied } = state
  // While armed, the usual pair gives way to the one that `confirmingActions` builds from the
  // primary action. Without a primary action there is nothing to confirm, so the usual pair stays.
  const { primary, secondary } = armed && actions.primary ? confirmingActions(actions.primary) : actions
  // With no button to draw, the status line is left out as well.
  if (!primary && !secondary) return null
  return (
    <div className={styles.actions}>
      <p role="status" className={text.note} data-tone={armed ? 'warn' : undefined}>
        {armed ? primary?.confirm?.question : note}
      </p>
      {/* The yes stands first, as in every card that asks. */}
      {primary && (
        <Button tone="ink" title={primary.hint} disabled={launched} onClick={() => runAction(primary)}>
          {copied ? 'Copied' : primary.label}
        </Button>
      )}
      {secondary && (
        <Button title={secondary.hint} onClick={() => runAction(secondary)}>
          {secondary.label}
        </Button>
      )}
    </div>
  )
}
