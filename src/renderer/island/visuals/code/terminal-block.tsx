// biome-ignore-all lint/suspicious/noArrayIndexKey: lines and tokens have no identity but their position
import { type ComponentProps, Fragment } from 'react'
import { tokenizeShellLine } from '../../../../shared/answers/shell-tokens.ts'
import { classNames } from '../../../shared/class-names.ts'
import kit from '../visuals.module.css'
import styles from './code.module.css'
import { CopyButton, type CopyProps, HeadedPanel } from './code-block.tsx'

function ShellLine({ line }: { line: string }) {
  // The prompt mark stands before a line whose first visible character is not "#". So "npm test"
  // has one, while a comment, an indented comment and a blank line have none.
  return (
    <>
      {/^\s*[^\s#]/.test(line) && <span className={styles.shellPrompt} aria-hidden="true" />}
      {tokenizeShellLine(line).map(({ kind, text }, index) => (
        <span key={index} data-token={kind}>
          {text}
        </span>
      ))}
    </>
  )
}

/**
 * The div's own onCopy, a clipboard event handler, would clash with the one in CopyProps.
 */
interface TerminalBlockProps extends CopyProps, Omit<ComponentProps<'div'>, 'onCopy'> {
  command: string
  label?: string
}

export function TerminalBlock(props: TerminalBlockProps) {
  // The default label stands in for undefined only; an empty string is shown as it is. The copy
  // props are taken out so that they do not land on the panel's div.
  const { command, label = 'Terminal', copied, onCopy, copyLabel, copiedLabel, ...box } = props
  const head = (
    <>
      <span className={kit.mono} aria-hidden="true">
        {'>_'}
      </span>
      <span className={classNames(kit.mono, kit.grow)}>{label}</span>
      <CopyButton copied={copied} onCopy={onCopy} copyLabel={copyLabel} copiedLabel={copiedLabel} />
    </>
  )
  // Splitting drops the line breaks, so one is put back before each line but the first. "a\r\nb"
  // becomes two lines with a single "\n" between them, and nothing is added at the end.
  return (
    <HeadedPanel head={head} data-slot="terminal-block" {...box}>
      <pre className={styles.code}>
        {command.split(/\r?\n/).map((line, index) => (
          <Fragment key={index}>
            {index > 0 && '\n'}
            <ShellLine line={line} />
          </Fragment>
        ))}
      </pre>
    </HeadedPanel>
  )
}
