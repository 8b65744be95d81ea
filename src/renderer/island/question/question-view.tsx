import { type KeyboardEvent, useRef, useState } from 'react'
import { extractCommandFromPrompt } from '../../../shared/answers/prompt-command.ts'
import type { ConfirmDetail } from '../../../shared/island/records.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { choiceLabelOf } from '../../../shared/replies/choices.ts'
import { yesOrNo } from '../../../shared/replies/plain-reply.ts'
import { wholeWords } from '../../../shared/util/phrase-pattern.ts'
import { Prose } from '../answer/prose.tsx'
import { JarnGlyph } from '../character/slot.tsx'
import { Suggestions } from '../chips/suggestions.tsx'
import { Card } from '../controls/card.tsx'
import { isSendKey } from '../controls/keyboard.ts'
import { Composer } from '../controls/reply-field.tsx'
import text from '../controls/text.module.css'
import { QUESTION_FOOTER_ALLOWANCE } from '../shell/sizes.ts'
import { QuestionMembers } from './members.tsx'
import { OUTSIDE_CONTENT_WARNING } from './outside-content.ts'
import styles from './question.module.css'
import { useQuestionReply } from './use-question-reply.ts'

const TYPING_GAP_MS = 1000

/**
 * A card takes the keyboard from whatever the user is typing into. Returns a function that takes each key and says
 * whether it goes on with typing that began before the card could be read.
 */
function useStrayKeys() {
  const last = useRef({ isStray: true, at: performance.now() })
  // A busy page may handle a key long after its press, so only the time of the press counts.
  return function isStrayKey({ timeStamp }: KeyboardEvent): boolean {
    const { isStray, at } = last.current
    last.current = { isStray: isStray && timeStamp - at < TYPING_GAP_MS, at: timeStamp }
    return last.current.isStray
  }
}

interface QuestionViewProps {
  mirror: IslandState
  questionId: number
  /** Counts how often the user has summoned the island. */
  summonses: number
  onClose(): void
  onSize(height: number): void
}

/** Whether one of the choices may approve something. For "Do them", only the "Not now" beside it tells. */
const askForYes = (choices: string[]) =>
  choices.some((choice) => /^yes\b/i.test(choice) || yesOrNo(choice) !== null)

/** A digit picks a choice by its place, unless it may begin a reply, as in "10:30" to "What time?". */
const areNumbered = (choices: string[]) => !choices.some((choice) => /^\D?\d/.test(choiceLabelOf(choice)))

function labelOf(choice: string, choices: string[], confirms: boolean): string {
  if (!areNumbered(choices)) return choiceLabelOf(choice)
  const index = choices.indexOf(choice)
  if (confirms && choices.length === 2) {
    if (index === 0 && /^yes$/i.test(choice)) return '1  Do it'
    if (index === 1 && /^no$/i.test(choice)) return '2  Not now'
  }
  return `${index + 1}  ${choiceLabelOf(choice)}`
}

/**
 * Shows what the card's question leaves out, without reading markup into it. A step on one thing often has that thing
 * as its target, its text and its only item.
 */
function ConfirmFacts({ detail }: { detail: ConfirmDetail }) {
  const { channel, target, recipient, summary } = detail
  // A message that mentions its recipient does not say where it goes.
  const [lead = ''] = summary.split(/["“]/, 1)
  const to = recipient && !wholeWords(recipient).test(lead) ? `To ${recipient}` : ''
  const isListed = (detail.items?.length ?? 0) > 1 && detail.items?.includes(target ?? '')
  const where = [channel, !isListed && target].filter(Boolean).join(' · ')
  // A question that a tool asks is its card's text too, and may follow a remark in the summary.
  const isAsked = ` ${summary}`.endsWith(` ${detail.body}`)
  const body = isAsked || detail.body === target ? '' : detail.body
  const isShown = (item: string) => item === target || item === body || summary.includes(`“${item}”`)
  const items = detail.items?.filter((item) => isListed || !isShown(item)) ?? []
  if (!to && !where && !body && items.length === 0) return null
  return (
    <div className={styles.facts}>
      {to && <p>{to}</p>}
      {where && <p className={text.note}>{where}</p>}
      {body && <pre>{body}</pre>}
      {items.length > 0 && (
        <ul>
          {items.map((item, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: an item may occur twice
            <li key={index}>{item}</li>
          ))}
        </ul>
      )}
    </div>
  )
}

/** A command at the question's end is shown as it is written, because marks in it are part of it. */
function QuestionText({ question }: { question: string }) {
  const { lead, command } = extractCommandFromPrompt(question) ?? { lead: question }
  return (
    <>
      <div className={styles.question} data-question>
        <Prose text={lead} />
      </div>
      {command && (
        <div className={styles.facts}>
          <pre>{command}</pre>
        </div>
      )}
    </>
  )
}

export function QuestionView({ mirror, questionId, summonses, onClose, onSize }: QuestionViewProps) {
  const { question = '', members = [], loopConfirm, review = false, listening, transcript = '' } = mirror
  const choices = [...new Set(mirror.choices)]
  const [typed, setTyped] = useState<string>()
  const reply = typed ?? (review || listening ? transcript : '')
  const { submit, sent, picked, note } = useQuestionReply({ questionId, choices, review })

  const isStrayKey = useStrayKeys()
  const [summonsesBefore] = useState(summonses)
  const mayApprove = Boolean(loopConfirm) || askForYes(choices)

  /** A stray key may write into the field, but must not approve anything. */
  function onKeyDownCapture(event: KeyboardEvent): void {
    if (!mayApprove || event.key === 'Escape' || !isStrayKey(event)) return
    // After a summons the user types to Jarn, but a single digit may still begin an ask.
    if (isSendKey(event) && summonses > summonsesBefore) return
    event.stopPropagation()
    if (isSendKey(event)) event.preventDefault()
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (reply !== '' || event.metaKey || event.ctrlKey || event.altKey || !/^[1-9]$/.test(event.key)) return
    // A reply may begin with a digit, as "11 is better" does, so a digit alone approves nothing.
    if (mayApprove || !areNumbered(choices)) return
    const choice = choices[Number(event.key) - 1]
    if (choice === undefined) return
    event.preventDefault()
    // A held key must not answer the next question too.
    if (!event.repeat) submit(choice, 'chip')
  }

  const footer = (
    <>
      {loopConfirm?.untrusted && (
        <p role="status" className={`${text.note} ${styles.inset}`} data-tone="warn">
          {OUTSIDE_CONTENT_WARNING}
        </p>
      )}
      {note && (
        <p role="alert" className={`${text.note} ${styles.inset}`} data-tone="danger">
          {note}
        </p>
      )}
      {choices.length > 0 && (
        <Suggestions
          variant="choices"
          suggestions={choices}
          selectedSuggestion={picked}
          disabled={sent}
          labelOf={(choice) => labelOf(choice, choices, Boolean(loopConfirm))}
          onSuggestion={(choice) => submit(choice, 'chip')}
        />
      )}
      <Composer
        autoFocus
        label="Your answer"
        placeholder={listening ? 'Listening…' : choices.length > 0 ? 'Or type an answer…' : 'Type an answer…'}
        value={reply}
        pinEnd={listening}
        busy={sent}
        onChange={(written) => {
          setTyped(written || (review ? '' : undefined))
          window.jarnIsland.replying()
        }}
        onSend={(written) => submit(written, 'typed')}
      />
    </>
  )

  return (
    <Card
      variant="sheet"
      title={loopConfirm?.title || 'Jarn asks'}
      glyph={<JarnGlyph />}
      footer={footer}
      footerAllowance={QUESTION_FOOTER_ALLOWANCE}
      onKeyDownCapture={onKeyDownCapture}
      onKeyDown={onKeyDown}
      onClose={onClose}
      onSize={onSize}
    >
      {loopConfirm ? (
        <p className={styles.question} data-question>
          {loopConfirm.summary || question}
        </p>
      ) : (
        <QuestionText question={question} />
      )}
      {loopConfirm && <ConfirmFacts detail={loopConfirm} />}
      <QuestionMembers members={members} />
    </Card>
  )
}
