/*
 * Shows the standing rules, each with a menu or its edit form, then a form for a new rule and the
 * buttons for the style of answers. The component keeps no state of its own: useRules holds the
 * rules, the draft, the open edit, the note and the busy flag, and the handlers here call back
 * into it. As edit holds a single id, one rule at a time can be open for editing.
 */
import type { FormEvent } from 'react'
import type { Dimension } from '../../../../shared/answer-style/preferences.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { Input } from '../../../../ui/kit/forms/input.tsx'
import { isCancelKey } from '../../../controls/keyboard.ts'
import text from '../../../controls/text.module.css'
import { SettingsMenu } from '../../rows/menu.tsx'
import { ProfileSection } from '../../rows/section.tsx'
import styles from './rules.module.css'
import { useRules } from './use-rules.ts'

/**
 * Each entry becomes a group of buttons. The dimension and the value are what the section compares
 * with the chosen preferences and passes on when a button is clicked, while title and label are
 * only shown. A new wording therefore leaves the preferences as they are, but a new value would no
 * longer match those already chosen.
 */
const STYLE_GROUPS: { dimension: Dimension; title: string; options: { value: string; label: string }[] }[] = [
  {
    dimension: 'brevity',
    title: 'Length',
    options: [
      { value: 'brief', label: 'Brief' },
      { value: 'detailed', label: 'Detailed' },
    ],
  },
  {
    dimension: 'explanation',
    title: 'Explain',
    options: [
      { value: 'simple', label: 'Simply' },
      { value: 'stepwise', label: 'Step by step' },
      { value: 'technical', label: 'Technically' },
    ],
  },
  {
    dimension: 'tone',
    title: 'Tone',
    options: [
      { value: 'plain', label: 'Plain' },
      { value: 'warm', label: 'Warm' },
    ],
  },
  { dimension: 'emoji', title: 'Emoji', options: [{ value: 'none', label: 'None' }] },
  {
    dimension: 'spelling',
    title: 'Spelling',
    options: [
      { value: 'british', label: 'British' },
      { value: 'american', label: 'American' },
    ],
  },
]

/**
 * Makes the submit handler for both forms. The event stays here, so section.addRule is called
 * without arguments.
 */
const submitting = (action: () => unknown) => (event: FormEvent) => {
  // Without this the browser would submit the form itself and load the page anew.
  event.preventDefault()
  action()
}

/** Standing rules and the answer style. While memory is off, rules can only be removed. */
export function RulesMemorySection({ enabled }: { enabled: boolean }) {
  const section = useRules(enabled)
  // The chosen styles get another name here, because styles is already the CSS module.
  const { rules, styles: chosen, busy, note, draft, edit } = section
  // Locks the Add and Save buttons and the style buttons. The menu of a rule goes by enabled
  // alone, and Cancel is open at any time, so an edit can be left even while something is busy.
  const isLocked = busy || !enabled

  return (
    <ProfileSection title="Rules and answers">
      <div className={styles.rules}>
        {rules.length > 0 && (
          <ul aria-label="Standing rules">
            {rules.map((rule) => {
              // A rule without validTo is active. Any value there counts as paused, as the time in
              // it is not compared with the present.
              const isActive = rule.validTo === undefined
              // Matches by id and not by place, so the form stays with its rule when others are
              // added or removed. If the rule itself goes, its form goes with it.
              if (edit?.id === rule.id)
                return (
                  <li key={rule.id}>
                    <form
                      className={styles.entry}
                      onSubmit={submitting(() => section.saveEdit(rule))}
                      onKeyDown={(event) => {
                        // Other keys pass through untouched, so typing works and Enter still
                        // submits the form.
                        if (!isCancelKey(event)) return
                        // Marks the key as used, which a handler further out can read from the
                        // event.
                        event.preventDefault()
                        // Closes the form and drops the typed text. The rule has not changed,
                        // since typing goes only into edit.
                        section.setEdit(null)
                      }}
                    >
                      <Input
                        autoFocus
                        aria-label="Rule"
                        value={edit.text}
                        onValueChange={(value) => section.setEdit({ id: rule.id, text: value })}
                      />
                      <Button small onClick={() => section.setEdit(null)}>
                        Cancel
                      </Button>
                      <Button small tone="ink" type="submit" disabled={isLocked}>
                        Save
                      </Button>
                    </form>
                  </li>
                )
              return (
                <li key={rule.id} className={styles.rule} data-paused={!isActive}>
                  <span>{rule.text}</span>
                  {!isActive && <small className={text.tag}>Paused</small>}
                  <SettingsMenu
                    label={`Change the rule “${rule.text}”`}
                    actions={[
                      ...(enabled
                        ? [
                            {
                              key: 'edit',
                              label: 'Edit',
                              // Starts from the present text, so the field opens filled. The id
                              // ties the edit to this rule.
                              run: () => section.setEdit({ id: rule.id, text: rule.text }),
                            },
                            {
                              key: 'toggle',
                              label: isActive ? 'Pause' : 'Enable',
                              // Passes the state that is wanted: an active rule sends false to be
                              // paused, and a paused one sends true.
                              run: () => void section.toggleRule(rule.id, !isActive),
                            },
                          ]
                        : []),
                      {
                        key: 'remove',
                        label: 'Remove',
                        danger: true,
                        // Stands after the part that depends on enabled, so this entry is in the
                        // menu in either case.
                        run: () => void section.removeItem(rule.id, 'Rule'),
                      },
                    ]}
                  />
                </li>
              )
            })}
          </ul>
        )}
        <form className={styles.entry} onSubmit={submitting(section.addRule)}>
          <Input
            aria-label="New rule"
            placeholder={enabled ? 'A rule to keep to, such as “Reply in English”' : 'Memory is off'}
            value={draft}
            disabled={!enabled}
            onValueChange={section.setDraft}
          />
          <Button small type="submit" disabled={isLocked || !draft.trim()}>
            Add
          </Button>
        </form>
        <p className={text.note} role="status">
          {note}
        </p>
      </div>
      {STYLE_GROUPS.map(({ dimension, title, options }) => (
        <fieldset key={dimension} className={styles.group}>
          <legend>{title}</legend>
          {options.map(({ value, label }) => (
            <Button
              key={value}
              small
              disabled={isLocked}
              aria-pressed={chosen.some((pref) => pref.dimension === dimension && pref.value === value)}
              onClick={() => void section.toggleStyleOption(dimension, value)}
            >
              {label}
            </Button>
          ))}
        </fieldset>
      ))}
    </ProfileSection>
  )
}
