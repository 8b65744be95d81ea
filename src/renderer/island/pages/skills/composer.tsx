/*
 * Draws the form for a new skill: a text area, the progress of the work and the buttons. Text,
 * progress and open state live in the `composer` object, and this component only shows them and
 * calls back. Whether the text looks like a skill file changes just the label of the main button
 * here, as `build` is called either way. While work is under way the text cannot be changed or
 * sent again, but Close stays enabled.
 */
import { useEffect, useRef } from 'react'
import { GenerationLoader } from '../../../shared/icons/generation-loader.tsx'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { Input } from '../../../ui/kit/forms/input.tsx'
import { giveKeyboardTo, isCancelKey } from '../../controls/keyboard.ts'
import text from '../../controls/text.module.css'
import { looksLikeSkillFile } from './skill-file.ts'
import styles from './skills.module.css'
import type { useNewSkill } from './use-new-skill.ts'

/**
 * The keys have to match the values of `progress.phase`, which is looked up here without a
 * fallback.
 */
const PHASE_LABELS = {
  reading: 'Reading what you wrote',
  writing: 'Writing the skill',
  saving: 'Saving it',
}

/** Takes a skill in the user's words, or a whole skill file. Its text outlasts it, so that Escape loses nothing. */
export function Composer({ composer }: { composer: ReturnType<typeof useNewSkill> }) {
  const { progress, isBusy } = composer
  const field = useRef<HTMLTextAreaElement>(null)
  // React fills the ref before effects run, so the `!` holds. The empty list makes this happen
  // once per mount, and typing does not trigger it again.
  useEffect(() => giveKeyboardTo(field.current!), [])

  return (
    <section
      className={styles.composer}
      aria-label="New skill"
      onKeyDown={(event) => {
        if (!isCancelKey(event)) return
        // Marks the key as handled, so that a listener further out which checks `defaultPrevented`
        // does not act on the same press.
        event.preventDefault()
        composer.setIsOpen(false)
      }}
    >
      <Input
        className={styles.field}
        render={<textarea ref={field} rows={4} />}
        aria-label="Skill"
        placeholder="Say how you want something done, or paste a skill file"
        value={composer.text}
        readOnly={isBusy}
        onValueChange={composer.setText}
      />
      {progress && (
        <div className={styles.progress}>
          <GenerationLoader label={PHASE_LABELS[progress.phase]} />
          {progress.thoughts.map((thought) => (
            <p key={thought} className={text.note}>
              {thought}
            </p>
          ))}
        </div>
      )}
      <div className={styles.buttons}>
        <Button small className={styles.chooseFile} disabled={isBusy} onClick={composer.upload}>
          Choose file
        </Button>
        <Button small tone="plain" onClick={() => composer.setIsOpen(false)}>
          Close
        </Button>
        <Button small tone="ink" disabled={isBusy || !composer.text.trim()} onClick={composer.build}>
          {looksLikeSkillFile(composer.text) ? 'Save skill' : 'Write skill'}
        </Button>
      </div>
    </section>
  )
}
