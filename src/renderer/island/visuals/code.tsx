/*
 * Draws an answer's code in a panel whose head names the language and holds a copy button.
 * CopyButton keeps its own copy state, while HeadedPanel only lays out what it is given.
 */
import type { ReactNode } from 'react'
import { CheckIcon, CopyIcon } from '../../shared/icons/line-icons.tsx'
import { Button } from '../controls/button.tsx'
import { useCopy } from '../controls/copy.ts'
import styles from './visuals.module.css'

const COPIED_MS = 1700

export function CopyButton({ text, title }: { text: string; title?: string }) {
  // Each button has its own useCopy and one text, so it is enough to test whether copied is set.
  const { copied, copy } = useCopy(COPIED_MS)
  return (
    <Button tone="plain" small title={title} onClick={() => copy(text)}>
      {copied ? <CheckIcon /> : <CopyIcon width={11} height={11} />}
      {copied ? 'Copied' : 'Copy'}
    </Button>
  )
}

/** A filled panel with a head line. */
export function HeadedPanel({ head, control, children }: Record<'head' | 'control' | 'children', ReactNode>) {
  return (
    <div className={styles.panel}>
      <div className={styles.panelHead}>
        <span>{head}</span>
        {control}
      </div>
      {children}
    </div>
  )
}

export function AnswerCode({ language, code }: { language: string; code: string }) {
  // An empty language is shown as "text"; the button copies the code exactly as drawn.
  return (
    <HeadedPanel head={<code>{language || 'text'}</code>} control={<CopyButton text={code} />}>
      <pre className={styles.code}>{code}</pre>
    </HeadedPanel>
  )
}
