// biome-ignore-all lint/suspicious/noArrayIndexKey: a prompt's lines have no identity but their position
import { CopyButton, HeadedPanel } from './code.tsx'
import styles from './visuals.module.css'

const PROMPT_PREVIEW_MAX = 142
const PROMPT_PREVIEW_LINES = 6
const PROMPT_PREVIEW_CHARS = 420

const promptPreviewFades = (text: string) =>
  text.split('\n').length > PROMPT_PREVIEW_LINES || text.length > PROMPT_PREVIEW_CHARS

/** The start of an answer that is a prompt. The card's buttons copy all of it. */
export function PromptPreview({ text }: { text: string }) {
  return (
    <div className={styles.panel}>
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

export function PromptCard({ title, lines }: { title?: string; lines: { text: string; note?: string }[] }) {
  const prompt = lines
    .map(({ text }) => text.trim())
    .filter(Boolean)
    .join('\n')
  return (
    <HeadedPanel
      head={title || 'Prompt to copy'}
      control={<CopyButton text={prompt} title="Copy this prompt" />}
    >
      <div className={styles.prompt}>
        {lines.map(({ text, note }, index) => (
          <p key={index}>
            {text}
            {note && <small>{note}</small>}
          </p>
        ))}
      </div>
    </HeadedPanel>
  )
}
