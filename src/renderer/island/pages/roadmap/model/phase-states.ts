import type { PhaseId, PhaseNode } from '../../../../../shared/roadmap/phase-graph.ts'
import type { ProjectRoadmap } from '../../../../../shared/roadmap/roadmap.ts'
import type { NodeState, ProjectJourney } from './records.ts'

/** One for each depth of the graph. */
const STAGES = ['Idea', 'Foundation', 'Build', 'Polish', 'Launch']

type Assessed = Pick<ProjectRoadmap, 'nature' | 'phases'>

export function nodeStates(nodes: readonly PhaseNode[], project: Assessed): Map<PhaseId, NodeState> {
  const phases = new Map(project.phases.map((phase) => [phase.id, phase]))
  return new Map(
    nodes.map(({ id, na_for }) => {
      const phase = phases.get(id) ?? null
      const steps = phase?.steps ?? []
      const done = steps.filter(({ status }) => status === 'done').length
      const na = (na_for as readonly string[]).includes(project.nature)
      const isComplete = phase?.status === 'done' || (steps.length > 0 && done === steps.length)
      const state: NodeState = {
        id,
        phase,
        status: phase?.status ?? null,
        evidence: phase?.evidence ?? [],
        total: steps.length,
        done,
        unknown: phase === null,
        na,
        satisfied: na || isComplete,
      }
      return [id, state]
    }),
  )
}

export function buildJourney(nodes: readonly PhaseNode[], project: Assessed): ProjectJourney {
  const states = nodeStates(nodes, project)
  const depths = nodes.length > 0 ? STAGES.entries() : []
  const stages = [...depths].map(([depth, title]) => {
    const counted = nodes.flatMap((node) => {
      const state = states.get(node.id)!
      return node.depth === depth && !state.na ? state : []
    })
    return {
      depth,
      title,
      total: counted.length,
      done: counted.filter(({ status }) => status === 'done').length,
      unknown: counted.filter(({ unknown }) => unknown).length,
    }
  })
  const sum = (key: 'done' | 'total') => stages.reduce((total, stage) => total + stage[key], 0)
  return {
    stages,
    nextPhase: stages.find(({ done, total }) => done < total)?.title ?? null,
    covered: sum('done'),
    total: sum('total'),
  }
}
