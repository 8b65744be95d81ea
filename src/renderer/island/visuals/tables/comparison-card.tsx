// biome-ignore-all lint/suspicious/noArrayIndexKey: options and traits have no identity but their position
import type { ComponentProps, ReactNode } from 'react'
import type { ComparisonOption } from '../../../../shared/answers/visuals/comparison.ts'
import { classNames } from '../../../shared/class-names.ts'
import { CheckIcon, MinusIcon } from '../../../shared/icons/line-icons.tsx'
import text from '../../controls/text.module.css'
import { Pill } from '../pill.tsx'
import kit from '../visuals.module.css'
import styles from './tables.module.css'

/**
 * An undefined trait means that the option lacks what the label names. It then shows a minus and
 * the label, and the word "Without" is there for screen readers, which cannot tell the two icons
 * apart.
 */
function Trait({ trait, label }: { trait: ComparisonOption['traits'][number] | undefined; label: string }) {
  return (
    <div className={styles.trait} data-absent={!trait}>
      {trait ? <CheckIcon strokeWidth={3} /> : <MinusIcon />}
      <p>
        {!trait && <span className={text.spokenOnly}>Without: </span>}
        {trait ? trait.text : label}
        {trait && <small className={kit.sub}>{trait.sub}</small>}
      </p>
    </div>
  )
}

interface ComparisonCardProps extends ComponentProps<'div'> {
  traitLabels: string[]
  options: ComparisonOption[]
  /**
   * The option with this id gets the mark and the pill. An id that no option has marks none.
   */
  recommendedId?: string
  reason?: string
  renderMark?(option: ComparisonOption): ReactNode
}

/**
 * The labels decide how many rows a lane has, and traits are matched to them by position alone.
 * `option.traits` must therefore keep the order of `traitLabels`, with a gap where a trait is
 * missing; traits beyond the last label are not drawn. Each lane spans one grid row for its head
 * and one per label, so three labels give `span 4`.
 */
export function ComparisonCard(props: ComparisonCardProps) {
  // `className` is taken out to be merged with the card's own class. The rest goes on the root
  // after `data-slot`, so a caller can replace that too.
  const { traitLabels, options, recommendedId, reason, renderMark, className, ...root } = props
  return (
    <div className={classNames(kit.stack, className)} data-slot="comparison-card" {...root}>
      <div className={styles.lanes}>
        {options.map((option, index) => (
          <div
            key={index}
            className={classNames(kit.panel, kit.padded, styles.lane)}
            style={{ gridRow: `span ${traitLabels.length + 1}` }}
            data-recommended={option.id === recommendedId}
          >
            <div>
              <p className={kit.line}>
                {renderMark?.(option)}
                <strong>{option.name}</strong>
                {option.id === recommendedId && <Pill tone="accent">pick</Pill>}
              </p>
              <small className={kit.sub}>{option.headline}</small>
            </div>
            {traitLabels.map((label, row) => (
              <Trait key={row} trait={option.traits[row]} label={label} />
            ))}
          </div>
        ))}
      </div>
      {reason && <p className={kit.sub}>{reason}</p>}
    </div>
  )
}
