import { useState } from 'react'
import type { PhaseId } from '../../../../../shared/roadmap/phase-graph.ts'
import type { ProjectRoadmap } from '../../../../../shared/roadmap/roadmap.ts'
import { countOf } from '../../../../../shared/util/words.ts'
import { CheckIcon } from '../../../../shared/icons/line-icons.tsx'
import { GlassTabs } from '../../../../ui/glass/controls/glass-tabs.tsx'
import text from '../../../controls/text.module.css'
import { EntryRow } from '../../entries/entry-row.tsx'
import { ProfileSection } from '../../rows/section.tsx'
import { nodeStates } from '../model/phase-states.ts'
import type { NodeState, ProjectJourney, StageCount } from '../model/records.ts'
import styles from './journey.module.css'
import { PhaseSteps } from './phase-steps.tsx'
import { useHandover } from './use-handover.ts'

const STATUS_WORDS = { done: 'Done', partial: 'Started', missing: 'Not started' }

function readinessOf({ na, status, done, total }: NodeState): string {
  if (na) return 'Not needed'
  if (!status) return 'Not assessed'
  return status !== 'done' && total > 0 ? `${done} of ${countOf(total, 'step')}` : STATUS_WORDS[status]
}

function stageName({ title, done, total, unknown }: StageCount): string {
  if (total === 0) return `${title}, not needed`
  return `${title}, ${unknown === total ? 'not assessed' : `${done} of ${total} phases covered`}`
}

interface JourneyBarProps {
  roadmap: ProjectRoadmap
  journey: ProjectJourney
}

/** How far the project has come, stage by stage, with the steps of each phase. */
export function JourneyBar({ roadmap, journey }: JourneyBarProps) {
  const { stages, covered, total, nextPhase } = journey
  const [depth, setDepth] = useState(
    () => (stages.find(({ title }) => title === nextPhase) ?? stages[0])?.depth,
  )
  const [openId, setOpenId] = useState<PhaseId | null>(null)
  const handover = useHandover(roadmap.repo.full_name)
  const nodes = window.jarn.PHASE_GRAPH
  const states = nodeStates(nodes, roadmap)
  const titles = new Map(nodes.map(({ id, title }) => [id, title]))

  return (
    <ProfileSection title="Journey">
      <div className={styles.journey}>
        {total > 0 && (
          <p className={text.note}>
            {covered} of {total} phases covered{nextPhase && ` · next: ${nextPhase}`}
          </p>
        )}
        <GlassTabs
          size="sm"
          className={styles.stages}
          aria-label="Stage"
          options={stages.map((stage) => ({
            value: String(stage.depth),
            label: stage.title,
            icon: stage.total > 0 && stage.done === stage.total && <CheckIcon />,
            'aria-label': stageName(stage),
          }))}
          value={String(depth)}
          onValueChange={(value) => {
            setDepth(Number(value))
            setOpenId(null)
          }}
        />
      </div>
      <ul>
        {nodes
          .filter((node) => node.depth === depth)
          .map((node) => {
            const state = states.get(node.id)!
            const unmet = node.requires.find((id) => !states.get(id)?.satisfied)
            return (
              <EntryRow
                key={node.id}
                title={node.title}
                facts={
                  <small className={styles.readiness} data-status={state.na ? undefined : state.status}>
                    {readinessOf(state)}
                  </small>
                }
                isOpen={openId === node.id}
                onToggle={() => setOpenId(openId === node.id ? null : node.id)}
              >
                {unmet && (
                  <p className={text.note} data-tone="warn">
                    {titles.get(unmet)} comes first: {node.title} builds on it.
                  </p>
                )}
                <PhaseSteps node={node} state={state} project={roadmap} titles={titles} handover={handover} />
              </EntryRow>
            )
          })}
      </ul>
    </ProfileSection>
  )
}
