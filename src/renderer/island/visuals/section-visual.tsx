import type { ReactNode } from 'react'
import type { AnswerVisual } from '../../../shared/answers/records.ts'
import { cellText } from '../../../shared/answers/visuals/fields.ts'
import { edgesOf, nodesOf, starCentreOf } from '../../../shared/answers/visuals/graph.ts'
import { pickElement, visualTitleFor } from '../../../shared/answers/visuals/pick-element.ts'
import { isPlainObject, textOr } from '../../../shared/util/json.ts'
import { AnswerCode } from './code.tsx'
import { Hub } from './hub.tsx'
import { entriesOf, PlainEntries } from './plain-entries.tsx'
import { PromptCard } from './prompt-card.tsx'
import { SecureTable } from './secure-table.tsx'
import styles from './visuals.module.css'

/** The frame of a section's visual. */
export function VisualCard({ title, kind, children }: { title?: string; kind: string; children: ReactNode }) {
  return (
    <figure className={styles.visual} data-kind={kind}>
      {title && <figcaption>{title}</figcaption>}
      {children}
    </figure>
  )
}

const promptLinesOf = ({ lines }: AnswerVisual) =>
  (Array.isArray(lines) ? lines : [])
    .map((line) =>
      isPlainObject(line)
        ? { text: textOr(line.text, ''), note: cellText(line.note) }
        : { text: textOr(line, '') },
    )
    .filter(({ text }) => text.trim())

interface SectionVisualProps {
  visual: AnswerVisual
  cardTitle: string
  /** The card is narrower than its full width. */
  compact: boolean
}

/** Draws the element that is chosen for a visual. An element without a widget here is drawn as a plain list. */
export function SectionVisual({ visual, cardTitle, compact }: SectionVisualProps) {
  const choice = pickElement({ visual })
  const title = visualTitleFor(cardTitle, visual.title)
  const framed = (widget: ReactNode) => (
    <VisualCard title={title} kind={visual.kind}>
      {widget}
    </VisualCard>
  )

  switch (choice.element) {
    case 'none':
      return null
    case 'code-block':
      return <AnswerCode {...choice.code} />
    case 'secure-table':
      return <SecureTable secure={choice.secure} />
    case 'prompt-card': {
      const lines = promptLinesOf(visual)
      return lines.length > 0 && <PromptCard title={title} lines={lines} />
    }
    case 'hub': {
      const nodes = nodesOf(visual)
      const edges = edgesOf(visual, nodes)
      const centre = starCentreOf(nodes, edges)
      return centre && framed(<Hub {...{ centre, nodes, edges, compact }} />)
    }
    default: {
      const entries = entriesOf(visual)
      const more = typeof visual.more === 'number' ? visual.more : 0
      return (
        entries.length > 0 &&
        framed(<PlainEntries entries={entries} more={more} numbered={visual.kind === 'steps'} />)
      )
    }
  }
}
