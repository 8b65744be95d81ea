/*
 * Lays out an answer: the reading area with prose and sections, then attachments, definitions, an
 * engineering note, links and copy targets, with the action row and reply field in the footer.
 * Nearly all content comes from the mirrored state, and what the user does leaves through the
 * handlers in the props. AnswerView holds one action state for the footer and the links, while
 * FollowUp decides whether the reply field shows the typed draft or the dictated words and where
 * its text is sent.
 */
import { type ClipboardEventHandler, useState } from 'react'
import { decideBrief } from '../../../shared/answers/brief.ts'
import { ANSWER_W } from '../../../shared/island/sizes.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { ArrowUpRightIcon } from '../../shared/icons/line-icons.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import { JarnGlyph } from '../character/slot.tsx'
import { Card } from '../controls/card.tsx'
import { Composer } from '../controls/reply-field.tsx'
import text from '../controls/text.module.css'
import { collectKeyTerms } from '../tiles/teach-text.tsx'
import { PromptPreview } from '../visuals/code/prompt-card.tsx'
import { SectionVisual } from '../visuals/section-visual.tsx'
import { ActionRow } from './actions/action-row.tsx'
import { actionsOf, linkAction } from './actions/actions.ts'
import type { PromptDoc } from './actions/prompt-doc.ts'
import { type AnswerHandlers, useAnswerActions } from './actions/use-actions.ts'
import styles from './answer.module.css'
import { repeatsAnswer, textRepeatsTitle } from './answer-facts.ts'
import { Attachments } from './attachments.tsx'
import { CopyBar } from './copy-bar.tsx'
import { CtoDecisionCard } from './cto-decision-card.tsx'
import { Prose } from './prose.tsx'
import { KeyTerms, renderInlineRich } from './text/rich-text.tsx'

/**
 * Includes the AnswerHandlers because the props are passed on whole, to useAnswerActions and to
 * FollowUp.
 */
interface AnswerViewProps extends AnswerHandlers {
  mirror: IslandState
  title: string
  width: number
  promptDoc: PromptDoc | undefined
  /** Opens the background task that the answer reports on. */
  onOpen(): void
  /** The island's draft, which outlasts this answer. */
  draft: string
  onDraft(draft: string): void
  onPaste: ClipboardEventHandler
  /** Sends what the user has typed. */
  onSend(reply: string): void
  onSize(height: number): void
}

/** Holds a typed follow-up, or the dictated one while it is heard and reviewed. */
function FollowUp({ mirror, draft, onDraft, onPaste, onSend }: AnswerViewProps) {
  /** The user has deleted the dictated words. */
  const [isEmptied, setIsEmptied] = useState(false)
  const { listening, review, transcript = '' } = mirror
  // The field shows the draft if there is one and this text otherwise. Without isEmptied, deleting
  // all the words in review would leave an empty draft and bring the transcript straight back.
  const heard = (listening || review) && !isEmptied ? transcript : ''

  function sendReviewed(reply: string): void {
    // A reviewed reply ends the voice turn instead of going through onSend, so the draft has to be
    // cleared here.
    void window.jarnIsland.endVoice(reply.trim())
    onDraft('')
  }

  return (
    <Composer
      label="Ask a follow-up"
      placeholder={listening ? 'Listening…' : 'Ask a follow-up…'}
      value={draft || heard}
      pinEnd={listening}
      onPaste={onPaste}
      onChange={(reply) => {
        // Set just when the field is emptied during review; the next typed character resets it,
        // and from then on the draft is what shows.
        setIsEmptied(review === true && reply === '')
        onDraft(reply)
      }}
      onSend={review ? sendReviewed : onSend}
    />
  )
}

export function AnswerView(props: AnswerViewProps) {
  const { mirror, title, width, promptDoc, dismiss, onOpen, onSize } = props
  const {
    answer = '',
    answerSections = [],
    answerDefinitions,
    answerLinks,
    readAlong,
    ctoNote,
    answerBrief,
  } = mirror
  // Shared by the action row and the link buttons below. A picked link therefore also blocks the
  // "Open in …" button of a prompt document, as both run through the same "open" case.
  const actions = useAnswerActions(props)

  const footer = (
    <>
      <ActionRow actions={actionsOf(mirror, promptDoc)} state={actions} />
      <FollowUp {...props} />
    </>
  )

  // A prompt document replaces the prose. Otherwise the prose is left out when it merely repeats
  // the title and more follows, as with the title "Saved" and the text "Saved." above a timeline.
  // A section that repeats the answer loses its text but keeps its visual. The engineering note
  // gives way to a brief, and its key remounts it for a new insight. A link's address is both its
  // key and its pressed mark, so addresses must differ within a card.
  return (
    <Card
      variant="detached"
      title={title}
      glyph={<JarnGlyph />}
      footer={footer}
      onClose={dismiss}
      onSize={onSize}
    >
      <div
        className={styles.reading}
        data-answer
        data-brief={decideBrief(answerBrief, answer, answerSections)}
      >
        {promptDoc ? (
          <PromptPreview text={promptDoc.answer} />
        ) : (
          !textRepeatsTitle(mirror, title) && <Prose text={answer} readAlong={readAlong} />
        )}
        {answerSections.map((section, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: sections have no identity but their position
          <div key={index} className={styles.section}>
            <KeyTerms value={collectKeyTerms([section.visual])}>
              {!repeatsAnswer(section.text, answer) && <Prose text={section.text} />}
            </KeyTerms>
            <SectionVisual section={section} cardTitle={title} compact={width < ANSWER_W} />
          </div>
        ))}
      </div>

      <Attachments mirror={mirror} onAsk={props.onAskMore} />

      {answerDefinitions && answerDefinitions.length > 0 && (
        <dl className={styles.terms} aria-label="Key terms">
          {answerDefinitions.map(({ term, definition }) => (
            <div key={term}>
              <dt>{renderInlineRich(term)}</dt> <dd>{renderInlineRich(definition)}</dd>
            </div>
          ))}
        </dl>
      )}

      {ctoNote && !answerBrief && (
        <CtoDecisionCard key={ctoNote.insight} note={ctoNote} onAsk={props.onAskMore} />
      )}

      <div className={styles.wrapRow}>
        {answerLinks?.map(linkAction).map((link) => (
          <Button
            key={link.url}
            small
            title={link.hint}
            aria-pressed={link.url === actions.pickedLink}
            onClick={() => actions.runAction(link)}
          >
            <span className={text.oneLine}>{link.label}</span>
            <ArrowUpRightIcon />
          </Button>
        ))}
        {actions.linkFailure}
        {mirror.backgroundResult && (
          <Button small onClick={onOpen}>
            Open task
          </Button>
        )}
      </div>

      <CopyBar
        copied={mirror.answerCopied || promptDoc?.copied}
        copiedLabel={mirror.answerCopiedLabel}
        copyTargets={mirror.answerCopyTargets ?? undefined}
      />
    </Card>
  )
}
