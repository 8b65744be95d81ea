import type { PhaseId, PhaseNode } from '../../../../../shared/roadmap/phase-graph.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import { relatives } from '../model/phase-states.ts'
import styles from './journey.module.css'

interface PhaseLinksProps {
  /** The phases that apply to the project. */
  nodes: readonly PhaseNode[]
  id: PhaseId
  onOpen(phase: PhaseNode): void
}

/** Leads to the phases that this one builds on, and to those that build on it. */
export function PhaseLinks({ nodes, id, onOpen }: PhaseLinksProps) {
  const { requires, unlocks } = relatives(nodes, id)
  const row = (label: string, ids: ReadonlySet<PhaseId>) => {
    const phases = nodes.filter((node) => ids.has(node.id))
    return (
      phases.length > 0 && (
        <p className={text.note}>
          {label}
          {phases.map((phase) => (
            <Button key={phase.id} small tone="plain" onClick={() => onOpen(phase)}>
              {phase.title}
            </Button>
          ))}
        </p>
      )
    )
  }
  return (
    <div className={styles.links}>
      {row('Builds on', requires)}
      {row('Leads to', unlocks)}
    </div>
  )
}
