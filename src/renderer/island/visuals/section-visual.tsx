// biome-ignore-all lint/suspicious/noArrayIndexKey: a visual's entries have no identity but their position
import type { ReactNode } from 'react'
import type { AnswerVisual } from '../../../shared/answers/records.ts'
import { isPlainObject, textOr } from '../../../shared/util/json.ts'
import { renderInlineRich } from '../answer/text/rich-text.tsx'
import { AnswerCode } from './code.tsx'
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

/** Reads the entries of any list-shaped visual as a label with a second line. */
function entriesOf(visual: AnswerVisual): { label: string; sub: string }[] {
  const list =
    ['items', 'events', 'rows', 'nodes', 'bars'].map((key) => visual[key]).find(Array.isArray) ?? []
  return list
    .map((entry: unknown) => {
      const parts = isPlainObject(entry)
        ? [entry.label ?? entry.title, entry.sub ?? entry.meta ?? entry.detail ?? entry.value, entry.pill]
        : [entry].flat()
      const texts = parts.map((part) => (typeof part === 'number' ? String(part) : textOr(part, '')))
      return { label: texts[0] ?? '', sub: texts.slice(1).filter(Boolean).join(' · ') }
    })
    .filter(({ label }) => label)
}

/** Chooses the widget for a section's visual. A kind without a widget of its own is drawn as a plain list. */
export function SectionVisual({ visual }: { visual: AnswerVisual }) {
  if (typeof visual.code === 'string')
    return <AnswerCode language={textOr(visual.language, '')} code={visual.code} />
  const entries = entriesOf(visual)
  if (entries.length === 0) return null
  return (
    <VisualCard title={visual.title} kind={visual.kind}>
      <ol className={styles.entries} data-numbered={visual.kind === 'steps'}>
        {entries.map(({ label, sub }, index) => (
          <li key={index}>
            <div>
              {renderInlineRich(label)}
              {sub && <small>{renderInlineRich(sub)}</small>}
            </div>
          </li>
        ))}
      </ol>
    </VisualCard>
  )
}
