/*
 * Edits the planned choice for each stack role and hands a trimmed plan to the parent. The typed
 * text lives in the parent as draft, while the saving flag and the note live here. A save goes
 * through validation, then onSave, then the clearing of the draft. A refusal at either of the
 * first two stops it and keeps the draft.
 */
import { type FormEvent, useState } from 'react'
import { STACK_ROLES, type StackPlan, type StackRole } from '../../../../../shared/roadmap/roadmap.ts'
import { validStackPlanChoices } from '../../../../../shared/roadmap/stack-plan.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { Field, FieldLabel } from '../../../../ui/kit/forms/field.tsx'
import { Input } from '../../../../ui/kit/forms/input.tsx'
import text from '../../../controls/text.module.css'
import styles from './details.module.css'

const FIELDS: Record<StackRole, { label: string; example: string }> = {
  frontend: { label: 'Frontend', example: 'React with Vite' },
  backend: { label: 'Backend', example: 'Node.js' },
  database: { label: 'Database', example: 'Postgres' },
  hosting: { label: 'Hosting', example: 'Vercel' },
}

interface StackPlanFormProps {
  saved: StackPlan
  draft: StackPlan | null
  onDraft(draft: StackPlan | null): void
  /** Resolves to whether the plan was saved. */
  onSave(plan: StackPlan): Promise<boolean>
}

/** Takes what the user wants to build the project with. */
export function StackPlanForm({ saved, draft, onDraft, onSave }: StackPlanFormProps) {
  const [isSaving, setIsSaving] = useState(false)
  const [note, setNote] = useState<{ tone: 'good' | 'danger'; line: string } | null>(null)
  // A null draft means that there are no unsaved edits, so the fields show the saved plan. The
  // first change copies the saved choices into a draft with one role replaced.
  const choices = draft ?? saved

  async function save(event: FormEvent): Promise<void> {
    event.preventDefault()
    if (isSaving) return
    if (!validStackPlanChoices(choices)) {
      setNote({
        tone: 'danger',
        line: 'Use at most 120 characters per choice, with no control characters.',
      })
      return
    }
    setIsSaving(true)
    setNote(null)
    // Goes through the known roles, so the plan gets an entry for each of them. A missing choice
    // becomes an empty string, and Postgres typed with outer spaces loses them.
    const plan = Object.fromEntries(STACK_ROLES.map((role) => [role, choices[role]?.trim() ?? '']))
    const isSaved = await onSave(plan)
    // Runs before the result is looked at, so the fields open again after a refusal too. onSave
    // has to report a failure as false, because a rejection would skip this line.
    setIsSaving(false)
    if (!isSaved) {
      setNote({
        tone: 'danger',
        line: 'Could not save your plan. Your edits are still here. Try again.',
      })
      return
    }
    // With the draft gone, the fields show what the parent passes as saved.
    onDraft(null)
    setNote({
      tone: 'good',
      line: 'Your technology plan is saved. Your project code has not changed.',
    })
  }

  return (
    <form className={styles.plan} onSubmit={save}>
      {STACK_ROLES.map((role) => (
        <Field key={role} disabled={isSaving}>
          <FieldLabel>{FIELDS[role].label}</FieldLabel>
          <Input
            placeholder={FIELDS[role].example}
            value={choices[role] ?? ''}
            onValueChange={(value) => onDraft({ ...choices, [role]: value })}
          />
        </Field>
      ))}
      <Button small tone="ink" type="submit" disabled={isSaving}>
        Save plan
      </Button>
      {note && (
        <p className={text.note} data-tone={note.tone} role="status">
          {note.line}
        </p>
      )}
    </form>
  )
}
