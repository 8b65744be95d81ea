/*
 * Supplies the headed panel and the copy button from which the code visuals are put together, and
 * the plain code block itself. Nothing here remembers a copy: the caller passes copied and onCopy
 * down, and a block hands them on to CopyButton.
 */
import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '../../../shared/class-names.ts'
import { CheckIcon, CopyIcon } from '../../../shared/icons/line-icons.tsx'
import { Button } from '../../../ui/kit/controls/button.tsx'
import kit from '../visuals.module.css'
import styles from './code.module.css'

export const COPIED_MS = 1700

export interface CopyProps {
  copied?: boolean
  /** Without it there is no button. */
  onCopy?(): void
  copyLabel?: string
  copiedLabel?: string
}

export function CopyButton(props: CopyProps & { title?: string }) {
  // The blocks pass these on even when they are undefined, and the defaults still apply then.
  const { copied = false, onCopy, copyLabel = 'Copy', copiedLabel = 'Copied', title } = props
  return (
    onCopy && (
      <Button tone="plain" small title={title} onClick={onCopy}>
        {copied ? <CheckIcon /> : <CopyIcon width={11} height={11} />}
        {copied ? copiedLabel : copyLabel}
      </Button>
    )
  )
}

/** A filled panel with a head line. */
export function HeadedPanel({
  head,
  className,
  children,
  ...box
}: { head: ReactNode } & ComponentProps<'div'>) {
  return (
    <div className={classNames(kit.panel, className)} {...box}>
      <div className={styles.head}>{head}</div>
      {children}
    </div>
  )
}

/**
 * A div has an onCopy of its own, for the clipboard event. It is left out because its type clashes
 * with that of CopyProps.
 */
interface CodeBlockProps extends CopyProps, Omit<ComponentProps<'div'>, 'onCopy'> {
  language: string
  code: string
}

/** The children follow the button in the head. */
export function CodeBlock(props: CodeBlockProps) {
  // The copy props must not stay in box: an onCopy that reached the div would also run whenever
  // the user copies a selection from it.
  const { language, code, copied, onCopy, copyLabel, copiedLabel, children, ...box } = props
  const head = (
    <>
      <span className={classNames(kit.mono, kit.grow)}>{language}</span>
      <CopyButton copied={copied} onCopy={onCopy} copyLabel={copyLabel} copiedLabel={copiedLabel} />
      {children}
    </>
  )
  return (
    <HeadedPanel head={head} data-slot="code-block" {...box}>
      <pre className={styles.code}>{code}</pre>
    </HeadedPanel>
  )
}
