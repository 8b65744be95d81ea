/*
 * Asks for the user's name and stores it before the card goes on. Three sources fill the same
 * `name` state: the name already known, typing, and speech through `extractName`. None of them
 * saves by itself; `save` runs when the form is submitted.
 */
import { useEffect, useState } from 'react'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { Field, FieldLabel } from '../../../ui/kit/forms/field.tsx'
import { StageButton } from '../../controls/stage-button.tsx'
import { StageInput } from '../../controls/stage-input.tsx'
import { useScript } from '../../script/script.ts'
import { useStage, useStageNow } from '../../script/stage-context.ts'
import { extractName } from './extract-name.ts'
import { Halves } from './halves.tsx'
import styles from './name.module.css'

const NAME_MAX = 40

/** The user types their name, or says it. */
export function Name({ onDone }: { onDone(): void }) {
  const { say, onUtterance, expectSpeech } = useStage()
  const { canHoldKeys } = useStageNow()
  const [name, setName] = useState('')

  useScript(async ({ say, until }) => {
    const known = await until(window.jarn.userName().catch(() => null))
    // The update reads the field when the answer arrives, so a name entered meanwhile is kept. A
    // known 'Sam Lee' fills in 'Sam'.
    if (known) setName((typed) => typed || known.name.split(' ')[0]!)
    await say('b3-hi', { notch: true })
  })
  useEffect(() => {
    const stopSpeech = expectSpeech()
    const stopUtterances = onUtterance(({ text }) => {
      const heard = extractName(text)
      // A heard name replaces what is in the field, even typed text. When `extractName` finds
      // none, the field stays and a hint is spoken.
      if (heard) setName(heard)
      else void say('b3-hint', { notch: true })
      return true
    })
    // Both must be undone, or speech would still be expected, and heard, after this step is gone.
    return () => {
      stopSpeech()
      stopUtterances()
    }
  }, [say, onUtterance, expectSpeech])

  function save(): void {
    const given = name.trim()
    // A name of spaces alone neither saves nor ends the step.
    if (!given) return
    // The step ends without waiting for the name to be stored.
    withoutWaiting(() => window.jarn.setUserName(given))
    onDone()
  }

  return (
    <Halves sky={<p className={styles.greeting}>{name.trim() ? `Hi, ${name.trim()}!` : 'Hi!'}</p>}>
      <h1>What should I call you?</h1>
      {canHoldKeys && <p>Type your name, or hold the keys to talk and say it.</p>}
      <form
        className={styles.form}
        onSubmit={(event) => {
          event.preventDefault()
          save()
        }}
      >
        <Field name="name">
          <FieldLabel>Your name</FieldLabel>
          <StageInput
            value={name}
            onValueChange={setName}
            maxLength={NAME_MAX}
            autoComplete="given-name"
            autoFocus
          />
        </Field>
        <StageButton type="submit" disabled={!name.trim()} focusableWhenDisabled>
          Continue
        </StageButton>
      </form>
    </Halves>
  )
}
