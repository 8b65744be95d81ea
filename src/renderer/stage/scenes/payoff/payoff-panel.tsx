/*
 * Shows the task chips and one form that serves both a free ask and the question a chip may raise.
 * `asked` decides which of the two the field stands for. Clicks, typed text and speech all end in
 * `choose`, which the parent supplies; text passes through `submit` first, which reads `asked` to
 * tell a chip's detail from a free ask.
 */
import { type FormEvent, useEffect, useState } from 'react'
import { STARTER_DETAIL_MAX, type StarterChip } from '../../../../shared/setup/starter-tasks.ts'
import { BareButton, Button } from '../../../ui/kit/controls/button.tsx'
import { StageButton } from '../../controls/stage-button.tsx'
import { StageInput } from '../../controls/stage-input.tsx'
import { useStage } from '../../script/stage-context.ts'
import { SceneCard } from '../scene-card.tsx'
import type { PayoffChip } from './payoff-chips.ts'
import type { PayoffChoice } from './payoff-choice.ts'
import styles from './payoff-panel.module.css'
import { useReducedMotion } from './use-reduced-motion.ts'
import { useTypewriterExample } from './use-typewriter-example.ts'

const SAID_MAX = 900
const NOT_HEARD = "I didn't catch that. You can also type it."

interface Asked {
  chip: StarterChip
  index: number
}

interface PayoffPanelProps {
  chips: PayoffChip[]
  choose(choice: PayoffChoice): void
}

/** Offers first tasks, and a field for any other ask. A task that needs a detail asks for it first. */
export function PayoffPanel({ chips, choose }: PayoffPanelProps) {
  const { say, onUtterance } = useStage()
  // While this is undefined, the chips are shown and the field takes a free ask. While it is set,
  // the chips are hidden and the text answers that chip's question.
  const [asked, setAsked] = useState<Asked>()
  const [text, setText] = useState('')
  const [preview, setPreview] = useState('')
  // The example runs just while the free field is empty. Once a question is open or a letter is
  // typed, its timers stop.
  const example = useTypewriterExample(!asked && text === '', useReducedMotion())

  // The listener closes over `asked`, so it must be renewed when that changes. With a stale one,
  // an answer spoken to a chip's question would go out as a free ask.
  useEffect(
    () =>
      onUtterance(({ text: said }) => {
        // A blank utterance chooses nothing; the user is told, and the panel stays as it is.
        if (said.trim()) submit(said, 'spoken', asked, choose)
        else void say({ text: NOT_HEARD })
        return true
      }),
    [say, onUtterance, asked, choose],
  )

  /** Opens the question of a task, or returns to the tasks. Each has a text of its own. */
  function turnTo(task?: Asked): void {
    setAsked(task)
    // Without this, a half-typed free ask would turn into the detail of the chip just pressed, and
    // the other way round on return.
    setText('')
  }
  function press({ kind, chip }: PayoffChip, index: number): void {
    // The kind is tested first, so a context chip is chosen at once and its `needs` is not looked
    // at.
    if (kind === 'context') choose({ via: 'context_chip', id: chip.id, index })
    else if (!chip.needs) choose({ via: 'chip', id: chip.id, index })
    else turnTo({ chip, index })
  }
  function send(event: FormEvent): void {
    event.preventDefault()
    // Blank text is also stopped here, so the rule does not rest on the disabled button alone.
    if (text.trim()) submit(text, 'typed', asked, choose)
  }

  // Undefined for a free ask, which is what makes the title, label and placeholder fall back to
  // their general texts.
  const field = asked?.chip.needs
  return (
    <SceneCard title={field?.question ?? 'What should we do first?'}>
      {!asked && (
        <>
          <div className={styles.chips}>
            {chips.map((each, index) => (
              <BareButton
                key={each.chip.id}
                className={styles.chip}
                onClick={() => press(each, index)}
                onPointerEnter={() => setPreview(each.chip.hoverPreview ?? '')}
                onPointerLeave={() => setPreview('')}
              >
                {each.chip.label}
              </BareButton>
            ))}
          </div>
          <p className={styles.preview}>{preview}</p>
        </>
      )}
      <form className={styles.form} onSubmit={send}>
        <StageInput
          key={asked?.chip.id ?? 'any'}
          aria-label={field?.question ?? 'Your ask'}
          placeholder={field?.placeholder ?? example}
          maxLength={asked ? STARTER_DETAIL_MAX : SAID_MAX}
          value={text}
          onValueChange={setText}
          onKeyDown={(event) => {
            // During composition, Escape belongs to the input method and must not close the
            // question. With no question open, the key is left to its usual handling.
            if (event.key !== 'Escape' || event.nativeEvent.isComposing || !asked) return
            // Escape would leave the setup.
            event.preventDefault()
            turnTo()
          }}
          autoFocus={asked !== undefined}
        />
        <StageButton type="submit" disabled={!text.trim()} focusableWhenDisabled>
          Start
        </StageButton>
      </form>
      {asked ? (
        <Button tone="plain" className={styles.aside} onClick={() => turnTo()}>
          Back
        </Button>
      ) : (
        <Button tone="plain" className={styles.aside} onClick={() => choose({ via: 'not_now' })}>
          Not now
        </Button>
      )}
    </SceneCard>
  )
}

/**
 * Expects text that is not blank; both callers check that. For the chip at index 2, a typed ' two
 * days ' becomes { via: 'chip', index: 2, detail: 'two days', detailVia: 'typed' } plus the chip's
 * id. With no chip asked, it becomes { via: 'typed', said: 'two days' }.
 */
function submit(
  text: string,
  via: 'typed' | 'spoken',
  asked: Asked | undefined,
  choose: (choice: PayoffChoice) => void,
): void {
  const said = text.trim()
  if (asked) choose({ via: 'chip', id: asked.chip.id, index: asked.index, detail: said, detailVia: via })
  else choose({ via, said })
}
