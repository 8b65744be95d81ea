import { useEffect, useState } from 'react'
import { copyAgentText } from '../../../controls/copy.ts'
import text from '../../../controls/text.module.css'
import styles from './journey.module.css'

/** Copies a prompt and shows it. */
export function PromptBlock({ prompt }: { prompt: string }) {
  const [isCopied, setIsCopied] = useState<boolean>()
  useEffect(() => {
    void copyAgentText(prompt).then(setIsCopied)
  }, [prompt])
  return (
    <div className={styles.prompt}>
      <p className={text.note} role="status">
        {isCopied && 'Copied. Paste it into your coding assistant.'}
        {isCopied === false && 'Select the text to copy it.'}
      </p>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long prompt scrolls, also by the keyboard */}
      <pre tabIndex={0}>{prompt}</pre>
    </div>
  )
}
