/*
 * Offers a form for a new spending limit when a task has paused at its old one, and resumes the
 * task with the amount entered. The same test that shows the form is exported, so the card can
 * tell that this notice already explains the pause.
 */
import { type FormEvent, useState } from 'react'
import { WORKER_BUDGET_MOST_USD } from '../../../../../shared/tasks/budget.ts'
import type { BackgroundTask } from '../../../../../shared/tasks/task.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { Field, FieldError, FieldLabel } from '../../../../ui/kit/forms/field.tsx'
import { Input } from '../../../../ui/kit/forms/input.tsx'
import { takeKeyboard } from '../../../controls/keyboard.ts'
import type { AgentControls } from '../use-task-controls.ts'
import styles from './sections.module.css'

const dollars = (amount: number) => `$${amount.toFixed(2)}`

/**
 * Both conditions count: a task can be paused for another reason, and a `budgetStop` alone doesn't
 * show the form once the task is no longer paused.
 */
export const reachedSpendingLimit = ({ status, budgetStop }: BackgroundTask) =>
  status === 'paused' && budgetStop !== undefined

interface SpendingLimitProps {
  task: BackgroundTask
  controls: AgentControls
}

/** Lets the user raise the spending limit at which the task paused. */
export function SpendingLimit(props: SpendingLimitProps) {
  return reachedSpendingLimit(props.task) ? <LimitForm {...props} /> : null
}

function LimitForm({ task: { usage, budget }, controls }: SpendingLimitProps) {
  const [spent, limit] = [usage?.costUsd ?? 0, budget?.maxCostUsd ?? 0]
  // Undefined until the user types. An emptied field is an empty string, which `??` keeps, so the
  // suggestion doesn't jump back in while the user clears it.
  const [typed, setTyped] = useState<string>()
  // Suggests what was spent plus the old limit, in whole dollars and within the maximum. With 5.25
  // spent of 5.00 that is 10, while the field's minimum is 5.26, a cent above what was spent.
  const amount = typed ?? String(Math.min(WORKER_BUDGET_MOST_USD, Math.round(spent + limit)))

  function submit(event: FormEvent): void {
    // Without this the browser would submit the form itself and load the page anew. The field's
    // `required`, `min` and `max` are checked by the browser before this event comes.
    event.preventDefault()
    void controls.control('resume', { budget: { maxCostUsd: Number(amount) } })
  }
  return (
    <form className={styles.notice} onSubmit={submit}>
      <p>
        Paused at its spending limit. It has used {dollars(spent)} of {dollars(limit)}.
      </p>
      <Field name="limit" className={styles.limit}>
        <FieldLabel>New limit in dollars</FieldLabel>
        <Input
          type="number"
          min={Math.ceil(spent * 100 + 1) / 100}
          max={WORKER_BUDGET_MOST_USD}
          step="any"
          required
          value={amount}
          onValueChange={setTyped}
          onPointerDown={takeKeyboard}
          // The wheel would change a focused number.
          onWheel={({ currentTarget }) => currentTarget.blur()}
        />
        <FieldError />
      </Field>
      <Button type="submit" tone="ink" disabled={controls.busy}>
        Continue
      </Button>
    </form>
  )
}
