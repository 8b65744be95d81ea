// biome-ignore-all lint/suspicious/noArrayIndexKey: pieces of one text have no identity but their position
import type { ReactNode } from 'react'
import type { InlinePart, ResultArtifact } from '../../../shared/answers/results/records.ts'
import { resultInline } from '../../../shared/answers/results/session-result.ts'
import { taskResultInline } from '../../../shared/answers/results/task/inline.ts'
import { BareButton } from '../../ui/kit/controls/button.tsx'
import { OutsideLink } from '../visuals/evidence-link.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './results.module.css'

/**
 * Only strong and emphasised parts draw the inner content. Code shows its text literally, and
 * plain text must ignore inner: TaskInline passes a nested TaskInline for every part that is not a
 * link, so drawing it for plain text would recurse without end.
 */
function Marked({ part: { kind, text }, inner = text }: { part: InlinePart; inner?: ReactNode }) {
  if (kind === 'code') return <code className={styles.code}>{text}</code>
  if (kind === 'strong') return <strong>{inner}</strong>
  return kind === 'em' ? <em>{inner}</em> : text
}

/** A line of a coding-agent session's result. */
export function Inline({ text }: { text: string }) {
  return resultInline(text).map((part, index) => <Marked key={index} part={part} />)
}

interface TaskInlineProps {
  text: string
  artifactRoot?: string
  onOpen(artifact: ResultArtifact): void
}

/** A line of a background task's result. */
export function TaskInline(props: TaskInlineProps): ReactNode {
  return taskResultInline(props.text, props.artifactRoot).map((part, index) => {
    // Marks inside marks are found by parsing the part's text again with the same root and
    // handler.
    if (part.kind !== 'link')
      return <Marked key={index} part={part} inner={<TaskInline {...props} text={part.text} />} />
    const { kind, target } = part.artifact
    // Web and other targets both report the whole artifact to the owner, which decides how to open
    // it. The text of a link is drawn as it is, without looking for marks in it.
    const open = () => props.onOpen(part.artifact)
    return kind === 'web' ? (
      <OutsideLink key={index} className={kit.link} href={target} onOpen={open}>
        {part.text}
      </OutsideLink>
    ) : (
      <BareButton key={index} className={kit.link} title={target} onClick={open}>
        {part.text}
      </BareButton>
    )
  })
}
