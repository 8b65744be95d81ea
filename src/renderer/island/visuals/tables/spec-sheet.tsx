// biome-ignore-all lint/suspicious/noArrayIndexKey: a label may occur twice
import type { ComponentProps } from 'react'
import { classNames } from '../../../shared/class-names.ts'
import { renderInlineRich } from '../../answer/text/rich-text.tsx'
import kit from '../visuals.module.css'
import styles from './tables.module.css'

interface SpecSheetProps extends ComponentProps<'div'> {
  subtitle?: string
  rows: { label: string; value: string; emphasis?: boolean }[]
  /**
   * Left out, it shows all rows, because slice then runs to the end. With 0 none are shown.
   */
  visibleCount?: number
}

/**
 * `title` is also an attribute of a div. It is taken out of the rest so that it becomes the
 * heading and not a tooltip on the whole sheet. Without title and subtitle the head paragraph is
 * left out, so its padding takes no room.
 */
export function SpecSheet({ title, subtitle, rows, visibleCount, className, ...root }: SpecSheetProps) {
  return (
    <div className={classNames(kit.panel, className)} data-slot="spec-sheet" {...root}>
      {(title || subtitle) && (
        <p className={kit.padded}>
          <strong>{title}</strong>
          <small className={kit.sub}>{subtitle}</small>
        </p>
      )}
      <dl className={classNames(kit.rows, styles.spec)}>
        {rows.slice(0, visibleCount).map(({ label, value, emphasis }, index) => (
          <div key={index} data-emphasis={emphasis}>
            <dt className={kit.mono}>{renderInlineRich(label)}</dt>
            <dd>{renderInlineRich(value)}</dd>
          </div>
        ))}
      </dl>
    </div>
  )
}
