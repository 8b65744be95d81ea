/*
 * Joins the phase graph with one project's assessment, and derives from that what is finished,
 * what comes next and how far each stage has come. One map of states per phase is the base: both
 * the search for the next phase and the journey build it anew from their arguments, so nothing is
 * kept between calls. The map has an entry for every node it was given, including those the
 * roadmap never assessed.
 */
import type { PhaseId, PhaseNode } from '../../../../../shared/roadmap/phase-graph.ts'
import type { ProjectRoadmap, RoadmapStep } from '../../../../../shared/roadmap/roadmap.ts'
import { oneOf } from '../../../../../shared/util/json.ts'
import { CONFIDENCE_ORDER, type ConfidenceTier, type NodeState, type ProjectJourney } from './records.ts'

/** One for each depth of the graph. */
const STAGES = ['Idea', 'Foundation', 'Build', 'Polish', 'Launch']

type Assessed = Pick<ProjectRoadmap, 'nature' | 'phases'>

/** A tier that the application does not know proves nothing. */
export const stepConfidence = ({ confidence }: RoadmapStep): ConfidenceTier =>
  oneOf(CONFIDENCE_ORDER, confidence) ?? 'open'

/**
 * Walks the tiers from weakest to strongest and takes the first that occurs, so verified and
 * present together give present. Pending steps count too, and no steps at all give open.
 */
function weakestTier(steps: readonly RoadmapStep[]): ConfidenceTier {
  const tiers = steps.map(stepConfidence)
  return CONFIDENCE_ORDER.find((tier) => tiers.includes(tier)) ?? 'open'
}

export function nodeStates(nodes: readonly PhaseNode[], project: Assessed): Map<PhaseId, NodeState> {
  // If a phase id occurs twice in a roadmap, the later entry is the one that counts.
  const phases = new Map(project.phases.map((phase) => [phase.id, phase]))
  return new Map(
    nodes.map(({ id, na_for }) => {
      const phase = phases.get(id) ?? null
      const steps = phase?.steps ?? []
      const done = steps.filter(({ status }) => status === 'done').length
      const na = (na_for as readonly string[]).includes(project.nature)
      // Either the phase is marked done or all its steps are. Without the check for at least one
      // step, a phase with none would pass as complete, because zero equals zero.
      const isComplete = phase?.status === 'done' || (steps.length > 0 && done === steps.length)
      const state: NodeState = {
        id,
        phase,
        status: phase?.status ?? null,
        evidence: phase?.evidence ?? [],
        total: steps.length,
        done,
        tier: weakestTier(steps),
        unknown: phase === null,
        na,
        satisfied: na || isComplete,
      }
      return [id, state]
    }),
  )
}

/**
 * Sorts a copy, so the shared graph stays as it is. Phases of equal depth keep their order in the
 * graph.
 */
const byDepth = (nodes: readonly PhaseNode[]) => nodes.toSorted((one, other) => one.depth - other.depth)

/** All phases, stage by stage. */
export const boardRows = (nodes: readonly PhaseNode[]) =>
  byDepth(nodes).map((node, at, sorted) => ({
    node,
    stage: STAGES[node.depth] ?? null,
    startsStage: node.depth !== sorted[at - 1]?.depth,
  }))

/** The phases that one builds on, and those that build on it. */
export function relatives(nodes: readonly PhaseNode[], id: PhaseId | null) {
  // With null or an id that is not in the graph no node is found, and both sets come out empty.
  const node = nodes.find((each) => each.id === id)
  return {
    requires: new Set(node?.requires),
    unlocks: new Set(
      nodes.filter(({ requires }) => node && requires.includes(node.id)).map((each) => each.id),
    ),
  }
}

/** The first phase with work left. */
export function nextFounderPhase(nodes: readonly PhaseNode[], project: Assessed): PhaseNode | null {
  // The lookups below can count on an entry because the map is built from these same nodes.
  const states = nodeStates(nodes, project)
  const hasWork = ({ id }: PhaseNode) => {
    const { na, status, unknown, done, total } = states.get(id)!
    // An unassessed phase counts as work though it has no steps. A partial phase whose steps are
    // all done, or that has no steps, does not.
    return !na && status !== 'done' && (unknown || done < total)
  }
  return byDepth(nodes).find(hasWork) ?? null
}

export function buildJourney(nodes: readonly PhaseNode[], project: Assessed): ProjectJourney {
  const states = nodeStates(nodes, project)
  // An empty graph gives no stages at all, not five with zero phases.
  const depths = nodes.length > 0 ? STAGES.entries() : []
  const stages = [...depths].map(([depth, title]) => {
    const counted = nodes.flatMap((node) => {
      const state = states.get(node.id)!
      // Returning an empty list drops the phase, so one that does not apply enters neither the
      // total nor the done count. A total of 9 thus means nine phases that apply.
      return node.depth === depth && !state.na ? state : []
    })
    // Goes by the status of the phase: one that is partial with every step done is not yet counted
    // here, though it is satisfied in the map above.
    return {
      depth,
      title,
      total: counted.length,
      done: counted.filter(({ status }) => status === 'done').length,
      unknown: counted.filter(({ unknown }) => unknown).length,
    }
  })
  const sum = (key: 'done' | 'total') => stages.reduce((total, stage) => total + stage[key], 0)
  // A stage in which no phase applies has zero of zero and is never named as next.
  return {
    stages,
    nextPhase: stages.find(({ done, total }) => done < total)?.title ?? null,
    covered: sum('done'),
    total: sum('total'),
  }
}
