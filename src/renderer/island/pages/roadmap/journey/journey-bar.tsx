/*
 * Shows the phases of a project as rows that open, filtered by the chosen stage or all at once.
 * States, rows and the next phase are derived from the phase graph and the roadmap on each render;
 * only the chosen stage, the open row and the pointed row are kept as state. Links inside an open
 * row lead back through `show`, which can change stage and row together. One handover serves all
 * steps, so its notice and its memory of a refused step outlive the closing of a row.
 */
import { Fragment, useState } from 'react'
import type { PhaseId } from '../../../../../shared/roadmap/phase-graph.ts'
import type { ProjectRoadmap } from '../../../../../shared/roadmap/roadmap.ts'
import { countOf } from '../../../../../shared/util/words.ts'
import { CheckIcon } from '../../../../shared/icons/line-icons.tsx'
import { GlassTabs } from '../../../../ui/glass/controls/glass-tabs.tsx'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import { EntryRow } from '../../entries/entry-row.tsx'
import { ProfileSection } from '../../rows/section.tsx'
import { boardRows, nextFounderPhase, nodeStates, relatives } from '../model/phase-states.ts'
import type { NodeState, ProjectJourney, StageCount } from '../model/records.ts'
import styles from './journey.module.css'
import { PhaseLinks } from './phase-links.tsx'
import { PhaseSteps } from './phase-steps.tsx'
import { useHandover } from './use-handover.ts'

const STATUS_WORDS = { done: 'Done', partial: 'Started', missing: 'Not started' }

/**
 * The order of the checks matters: not needed outranks any status, and a missing status outranks
 * the counts. A started phase with 2 of 5 steps done shows its count, but with no steps listed it
 * falls back to "Started".
 */
function readinessOf({ na, status, done, total, tier }: NodeState): string {
  if (na) return 'Not needed'
  if (!status) return 'Not assessed'
  if (status === 'done' && tier === 'verified') return 'Done and seen working'
  return status !== 'done' && total > 0 ? `${done} of ${countOf(total, 'step')}` : STATUS_WORDS[status]
}

function stageName({ title, done, total, unknown }: StageCount): string {
  // Must come first: with no phases, `unknown` and `total` could both be 0, and the stage would be
  // called not assessed. With a total of 4, of which 1 is done and 2 unknown, the name ends in "1
  // of 4 phases covered".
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
  const nodes = window.jarn.PHASE_GRAPH
  // Gives the stage shown at first. `useState` reads its initial value once, so a later change of
  // the next phase moves the "Next" mark but not the user's chosen stage.
  const next = nextFounderPhase(nodes, roadmap)
  /** The stage that is shown; null for all. */
  const [depth, setDepth] = useState<number | null>(next?.depth ?? 0)
  // One id rather than a set, so opening a row closes the one that was open.
  const [openId, setOpenId] = useState<PhaseId | null>(null)
  const [pointedId, setPointedId] = useState<PhaseId | null>(null)
  const handover = useHandover(roadmap.repo.full_name)
  // The phase under the pointer goes before the open one. The phases it requires are marked in the
  // list, and the marks return to the open phase when the pointer leaves.
  const { requires } = relatives(nodes, pointedId ?? openId)
  const states = nodeStates(nodes, roadmap)
  const titles = new Map(nodes.map(({ id, title }) => [id, title]))

  // Changing stage closes the open row unless a phase is named, as a link does. With null for the
  // stage, the tabs get the value "null", which fits none of the stages, so no tab is selected.
  function show(stage: number | null, phase: PhaseId | null = null): void {
    setDepth(stage)
    setOpenId(phase)
  }

  return (
    <ProfileSection title="Journey">
      <div className={styles.journey}>
        <div className={styles.sum}>
          {total > 0 && (
            <p className={text.note}>
              {covered} of {total} phases covered{nextPhase && ` · next: ${nextPhase}`}
            </p>
          )}
          <Button
            small
            tone="plain"
            aria-label="Show all phases"
            aria-pressed={depth === null}
            onClick={() => show(depth === null ? (next?.depth ?? 0) : null)}
          >
            All phases
          </Button>
        </div>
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
          onValueChange={(value) => show(Number(value))}
        />
      </div>
      <ul>
        {boardRows(nodes)
          .filter(({ node }) => depth === null || node.depth === depth)
          .map(({ node, stage, startsStage }) => {
            // Relies on `nodeStates` having an entry for each node of the graph.
            const state = states.get(node.id)!
            // Takes the first requirement that is not satisfied, so the warning names one phase
            // even when several are open.
            const unmet = node.requires.find((id) => !states.get(id)?.satisfied)
            // Compares objects, not ids, so the mark depends on both helpers handing back the
            // elements of the same `nodes` array.
            const isNext = node === next
            return (
              <Fragment key={node.id}>
                {depth === null && startsStage && <li className={styles.stage}>{stage}</li>}
                <EntryRow
                  title={node.title}
                  facts={
                    <small
                      className={styles.readiness}
                      data-status={state.na ? undefined : state.status}
                      data-next={isNext}
                    >
                      {isNext && 'Next · '}
                      {readinessOf(state)}
                    </small>
                  }
                  isMarked={requires.has(node.id)}
                  isOpen={openId === node.id}
                  onToggle={() => setOpenId(openId === node.id ? null : node.id)}
                  onPoint={(isPointed) => setPointedId(isPointed ? node.id : null)}
                >
                  {unmet && (
                    <p className={text.note} data-tone="warn">
                      {titles.get(unmet)} comes first: {node.title} builds on it.
                    </p>
                  )}
                  <PhaseSteps
                    node={node}
                    state={state}
                    project={roadmap}
                    titles={titles}
                    handover={handover}
                  />
                  <PhaseLinks
                    nodes={nodes.filter(({ id }) => !states.get(id)!.na)}
                    id={node.id}
                    onOpen={(phase) => show(depth === null ? null : phase.depth, phase.id)}
                  />
                </EntryRow>
              </Fragment>
            )
          })}
      </ul>
    </ProfileSection>
  )
}
