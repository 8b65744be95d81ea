// biome-ignore-all lint/suspicious/noArrayIndexKey: steps have no identity but their position
import type { ComponentProps } from 'react'
import { classNames } from '../../../shared/class-names.ts'
import { onDemand } from '../on-demand.tsx'
import kit from '../visuals.module.css'
import styles from './figures.module.css'

/**
 * The dynamic import keeps KaTeX and its style sheet out of this module's own imports, so that
 * they can load when a formula needs them.
 */
const Latex = onDemand(async () => (await import('./latex.tsx')).Latex)

interface MathBlockProps extends ComponentProps<'div'> {
  label?: string
  steps: { expression: string; latex?: string; note?: string }[]
  /**
   * Shows only that many steps from the start. Zero shows none, and leaving it out shows all,
   * because slice then runs to the end.
   */
  visibleSteps?: number
}

export function MathBlock({ label, steps, visibleSteps, className, ...root }: MathBlockProps) {
  // A step without latex is written as its plain expression, which is also the fallback for a
  // formula that cannot be typeset.
  return (
    <div className={classNames(kit.panel, kit.padded, kit.stack, className)} data-slot="math-block" {...root}>
      {label && <p className={kit.mono}>{label}</p>}
      {steps.slice(0, visibleSteps).map(({ expression, latex, note }, index) => (
        <div key={index} className={styles.step}>
          {latex ? <Latex latex={latex} fallback={expression} /> : expression}
          {note && <p className={kit.mono}>{note}</p>}
        </div>
      ))}
    </div>
  )
}
