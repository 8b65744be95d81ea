/*
 * Collects an idea and two optional answers in local state and joins them into one text for
 * `onSubmit`. The form doesn't clear itself after submitting, so the text is still there if the
 * planning fails, as long as the parent keeps the form mounted. `isBusy` locks the fields and both
 * buttons while an action runs.
 */
import { type FormEvent, useState } from 'react'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { Field, FieldDescription, FieldLabel } from '../../../ui/kit/forms/field.tsx'
import { Input } from '../../../ui/kit/forms/input.tsx'
import styles from './roadmap.module.css'

interface IdeaFormProps {
  /** An action runs, such as the planning of the idea. */
  isBusy: boolean
  onSubmit(idea: string): void
  /**
   * Called by the button for people who already have a project; what they typed is not passed
   * along.
   */
  onAddFolder(): void
}

/** Takes the idea of a project that has no code yet. */
export function IdeaForm({ isBusy, onSubmit, onAddFolder }: IdeaFormProps) {
  const [idea, setIdea] = useState('')
  const [audience, setAudience] = useState('')
  const [firstVersion, setFirstVersion] = useState('')

  function submit(event: FormEvent): void {
    event.preventDefault()
    // An idea of spaces alone counts as empty. The same condition disables the submit button, so
    // keep the two in step.
    if (isBusy || !idea.trim()) return
    // Each answer gets its own line, and blank ones are filtered out. "Guitar shop" with no
    // audience and the first version "Browse" gives "Guitar shop", then "First version: Browse".
    onSubmit(
      [
        idea.trim(),
        audience.trim() && `For: ${audience.trim()}`,
        firstVersion.trim() && `First version: ${firstVersion.trim()}`,
      ]
        .filter(Boolean)
        .join('\n'),
    )
  }

  return (
    <form className={styles.idea} onSubmit={submit}>
      <Field disabled={isBusy}>
        <FieldLabel>What are you making?</FieldLabel>
        <Input
          autoFocus
          render={<textarea rows={2} />}
          maxLength={200}
          placeholder="A place for musicians to buy and sell vintage instruments"
          value={idea}
          onValueChange={setIdea}
        />
      </Field>
      <Field disabled={isBusy}>
        <FieldLabel>
          Who is it for? <small>Optional</small>
        </FieldLabel>
        <Input
          maxLength={100}
          placeholder="Independent musicians and collectors"
          value={audience}
          onValueChange={setAudience}
        />
      </Field>
      <Field disabled={isBusy}>
        <FieldLabel>
          What should the first version do? <small>Optional</small>
        </FieldLabel>
        <Input
          render={<textarea rows={2} />}
          maxLength={240}
          placeholder="Browse instruments, save favorites, and contact a seller"
          value={firstVersion}
          onValueChange={setFirstVersion}
        />
        <FieldDescription>You can change the plan and technology choices later.</FieldDescription>
      </Field>
      <div className={styles.buttons}>
        <Button tone="plain" disabled={isBusy} onClick={onAddFolder}>
          I already have a project
        </Button>
        <Button tone="ink" type="submit" disabled={isBusy || !idea.trim()}>
          {isBusy ? 'Creating your plan…' : 'Create my plan'}
        </Button>
      </div>
    </form>
  )
}
