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
      <pre>{prompt}</pre>
    </div>
  )
}
