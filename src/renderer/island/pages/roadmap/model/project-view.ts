/*
 * Turns a roadmap, the project's status on this computer and the phase graph into the full view of
 * a page, and cuts that view down to a card. Facts are built first, and missing ones get their
 * connect action at once; the next action is then chosen from the nearly finished view. The card
 * reads only the view, so page and card agree on name, site and next step.
 */
import type { PhaseNode } from '../../../../../shared/roadmap/phase-graph.ts'
import type { ProjectRoadmap } from '../../../../../shared/roadmap/roadmap.ts'
import { ellipsize } from '../../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../../shared/util/present.ts'
import { siteHost } from '../../../../../shared/util/site-host.ts'
import type { ProjectStatus } from '../../../../shared/projects/roadmap/project-status.ts'
import { codeFact, domainFact, hostFact, isUnlinkedIdea, roleFact } from './facts.ts'
import { connectAction, pickNextAction } from './next-action.ts'
import { buildJourney } from './phase-states.ts'
import type { LogoRef, ProjectCard, ProjectFact, ProjectView, ToolRef } from './records.ts'
import { isRecommendation } from './tool-logos.ts'
import { stackToolNames, toolRefFrom } from './tools.ts'

const SUMMARY_MAX = 160
const STACK_MAX = 8
const CARD_STACK_MAX = 5
/**
 * Other stages are shown as "In development".
 */
const STAGE_LABEL: Record<string, string> = { idea: 'Idea', live: 'Live' }

function projectMark({ repo, live_url }: ProjectRoadmap): LogoRef {
  const { full_name: key, project_path } = repo
  // The address counts only with an http or https scheme, and the name only when it is not a local
  // or idea key, which names no repository. If no source is left, the project has no picture.
  const sources = presentFields({
    projectPath: project_path,
    liveUrl: /^https?:/i.test(live_url ?? '') && live_url,
    repoFullName: !/^(?:local|idea):/.test(key) && key,
  })
  return Object.keys(sources).length > 0 ? { kind: 'project', ...sources } : { kind: 'none' }
}

function stackOf({ stack, repo }: ProjectRoadmap, isIdea: boolean): ToolRef[] {
  const tools = new Map<string, ToolRef>()
  // The framework goes first, so it leads the list and survives the cut. One text can name several
  // tools.
  for (const name of [stack.framework, ...stack.notable_deps].flatMap(stackToolNames)) {
    // In an idea everything is planned; elsewhere only names marked as a recommendation are.
    const provenance = isIdea || isRecommendation(name) ? 'planned' : 'detected'
    const tool = toolRefFrom(name, 'framework', provenance, repo.project_path)
    // The first entry with an id stays, and the limit applies after that, so duplicates take no
    // place among the eight.
    if (!tools.has(tool.id)) tools.set(tool.id, tool)
  }
  return [...tools.values()].slice(0, STACK_MAX)
}

/** Builds what the page shows of a project from its roadmap, its state on this computer and the phase graph. */
export function projectViewFromRoadmap(
  roadmap: ProjectRoadmap,
  status: ProjectStatus,
  nodes: readonly PhaseNode[],
): ProjectView {
  const isIdea = isUnlinkedIdea(roadmap)
  const { notable_deps: dependencies } = roadmap.stack
  // An empty key or name in the status falls back to the repository's name as well.
  const key = status.key || roadmap.repo.full_name
  const name = status.name || roadmap.repo.full_name
  // Only a missing fact gets the link. It needs the key and name settled above, because the action
  // carries them.
  const connectable = (fact: ProjectFact): ProjectFact =>
    fact.state === 'missing'
      ? {
          ...fact,
          link: { label: 'Connect', action: connectAction(fact, { key, name }, roadmap.stack_plan) },
        }
      : fact
  // The order matters beyond display: the first fact that is broken, or else missing, is the one
  // offered next.
  const facts = [
    codeFact(roadmap),
    hostFact(roadmap),
    domainFact(roadmap),
    roleFact('database', 'Database', dependencies, isIdea),
    roleFact('analytics', 'Analytics', dependencies, isIdea),
  ].map(connectable)
  // Never inferred and without copies, so the questions about ownership and the main copy do not
  // arise for a view built here.
  const view = {
    key,
    name,
    domainHost: roadmap.live_url_ok ? siteHost(roadmap.live_url ?? '') : '',
    stage: roadmap.stage,
    stageLabel: STAGE_LABEL[roadmap.stage] ?? 'In development',
    summary: ellipsize(roadmap.project_summary, SUMMARY_MAX),
    provenance: isIdea ? ('planned' as const) : ('detected' as const),
    mark: projectMark(roadmap),
    facts,
    stack: stackOf(roadmap, isIdea),
    copies: [],
    attention: facts.flatMap(({ key, label, detail, state }) =>
      state === 'attention' ? { text: detail || `${label} needs attention.`, factKey: key } : [],
    ),
    journey: buildJourney(nodes, roadmap),
    freshness: {
      verdict: status.freshness,
      assessedAt: status.generatedAt,
      ahead: status.ahead,
      dirtyFiles: status.dirtyFiles,
      ageDays: status.ageDays,
    },
    roadmap,
  }
  // Has to come last, because the choice reads the facts with their links, the freshness and the
  // roadmap.
  return { ...view, next: pickNextAction(view) }
}

export function projectCardFrom(view: ProjectView): ProjectCard {
  const { key, name, mark, domainHost, stageLabel, provenance, stack, next, attention, roadmap } = view
  // A known site host is proof that the site was reached. Without it, an address in the roadmap
  // gives null and no address gives false.
  return {
    key,
    name,
    mark,
    domainHost,
    stageLabel,
    provenance,
    stack: stack.slice(0, CARD_STACK_MAX),
    live: domainHost ? true : roadmap.live_url ? null : false,
    nextTitle: next.title,
    attention: attention.length,
    folder: roadmap.repo.project_path ?? '',
  }
}
