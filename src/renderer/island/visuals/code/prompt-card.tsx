// biome-ignore-all lint/suspicious/noArrayIndexKey: a prompt's lines have no identity but their position
import type { AnswerVisual } from '../../../../shared/answers/records.ts'
import { cellText } from '../../../../shared/answers/visuals/fields.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { listOf } from '../../../../shared/util/present.ts'
import { useCopy } from '../../controls/copy.ts'
import kit from '../visuals.module.css'
import styles from './code.module.css'
import { COPIED_MS, CopyButton, HeadedPanel } from './code-block.tsx'

/**
 * A plain number in a style is in pixels. The whole text is rendered and only its height is
 * limited.
 */
const PROMPT_PREVIEW_MAX = 142
const PROMPT_PREVIEW_LINES = 6
const PROMPT_PREVIEW_CHARS = 420

/**
 * Judges by the text and not by its drawn height: a seventh line or a 421st character is enough. A
 * line break at the end counts as one more line.
 */
const promptPreviewFades = (text: string) =>
  text.split('\n').length > PROMPT_PREVIEW_LINES || text.length > PROMPT_PREVIEW_CHARS

/** The start of an answer that is a prompt. The card's buttons copy all of it. */
export function PromptPreview({ text }: { text: string }) {
  return (
    <div className={kit.panel}>
      <p
        className={styles.preview}
        style={{ maxHeight: PROMPT_PREVIEW_MAX }}
        data-fades={promptPreviewFades(text)}
      >
        {text}
      </p>
    </div>
  )
}

/**
 * An entry may be an object with a text and a note, or a bare value, which is wrapped as the text.
 * An entry whose text comes out empty is dropped together with its note, so that it leaves no
 * blank line in the copied prompt.
 */
export const promptLinesOf = ({ lines }: AnswerVisual) =>
  listOf(lines)
    .map((line) => asObject(line) ?? { text: line })
    .map(({ text, note }) => ({ text: cellText(text), note: cellText(note) }))
    .filter(({ text }) => text)

export function PromptCard({ title, lines }: { title: string; lines: ReturnType<typeof promptLinesOf> }) {
  const { copied, copy } = useCopy(COPIED_MS)
  // The notes are for the reader only: they are drawn beside their lines but not copied.
  const prompt = lines.map(({ text }) => text).join('\n')
  // The button shows its mark only while the copied text equals this prompt, so a prompt that
  // changes loses it.
  const head = (
    <>
      <span className={kit.grow}>{title || 'Prompt to copy'}</span>
      <CopyButton title="Copy this prompt" copied={copied === prompt} onCopy={() => copy(prompt)} />
    </>
  )
  return (
    <HeadedPanel head={head} data-slot="prompt-card">
      <div className={styles.prompt}>
        {lines.map(({ text, note }, index) => (
          <p key={index}>
            {text}
            <small className={kit.sub}>{note}</small>
          </p>
        ))}
      </div>
    </HeadedPanel>
  )
}
