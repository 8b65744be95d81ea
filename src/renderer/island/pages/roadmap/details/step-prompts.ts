/*
 * Turns roadmap data into plain-text prompts, either about one step or about all the open work of
 * a phase. Both builders put together an array of lines from the shared header, the place in the
 * roadmap and the working rules, and join it with line breaks. The helpers filter out empty
 * optional lines, so the blank lines between the blocks are added outside them and survive.
 */
import type { PhaseId, PhaseNode } from '../../../../../shared/roadmap/phase-graph.ts'
import type { ProjectRoadmap, RoadmapStep } from '../../../../../shared/roadmap/roadmap.ts'
import { listWords } from '../../../../../shared/util/words.ts'
import { shortRepoName } from '../../../../shared/projects/roadmap/project-status.ts'
import type { NodeState } from '../model/records.ts'
import { stepAbility } from '../model/step-ability.ts'

const DEPS_MAX = 6
const RULES = [
  'Look at the code before you change it, and keep to its style and tools.',
  'Do only what is asked here. Tell me what else you notice.',
  'Ask me before you delete something, spend money or publish.',
  'Run the checks of the project at the end, and say what you could not verify.',
]

export type PhaseTitles = ReadonlyMap<PhaseId, string>

/**
 * Compares without regard to case and outer spaces: Unknown gives an empty string, and so does
 * None where the caller adds none. Other values come back trimmed.
 */
const unlessUnknown = (value: string, ...empty: string[]) =>
  ['unknown', ...empty].includes(value.trim().toLowerCase()) ? '' : value.trim()

export function stackLine({ stack }: Pick<ProjectRoadmap, 'stack'>): string {
  const hosting = unlessUnknown(stack.hosting, 'none')
  // Blank names are dropped before the cut, so they do not use up any of the 6 places.
  const deps = stack.notable_deps.filter((name) => name.trim()).slice(0, DEPS_MAX)
  return [
    unlessUnknown(stack.framework),
    hosting && `hosted on ${hosting}`,
    deps.length > 0 && `using ${deps.join(', ')}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

/**
 * A missing stack or summary leaves out its line, so the header has two to four lines. A missing
 * folder only drops the brackets after the project name.
 */
function header(node: PhaseNode, project: ProjectRoadmap): string[] {
  const { full_name: key, project_path: folder } = project.repo
  const stack = stackLine(project)
  return [
    `Project: ${shortRepoName(key)}${folder ? ` (${folder})` : ''}`,
    stack && `Stack: ${stack}`,
    project.project_summary && `What it is: ${project.project_summary}`,
    `Roadmap phase: ${node.title}`,
  ].filter(Boolean)
}

/**
 * A required phase without a title in the map appears under its id. With no requirements the
 * result is an empty string, which bullets drops.
 */
function dependencyLine({ title, requires }: PhaseNode, titles: PhaseTitles): string {
  const names = requires.map((id) => titles.get(id) ?? id)
  return names.length > 0 ? `${title} builds on ${listWords(names)}.` : ''
}

const titlesOf = (steps: readonly RoadmapStep[]) => `${steps.map(({ title }) => title).join('; ')}.`
const bullets = (lines: readonly (string | false)[]) => lines.filter(Boolean).map((line) => `- ${line}`)

/** A text about one step that the user can give to a coding assistant. */
export function buildStepPrompt(
  node: PhaseNode,
  { phase }: NodeState,
  step: RoadmapStep,
  project: ProjectRoadmap,
  titles: PhaseTitles,
): string {
  const steps = phase?.steps ?? []
  const done = steps.filter(({ status }) => status === 'done')
  // The current step is left out by its id, since the prompt states it in a line of its own.
  const open = steps.filter(({ id, status }) => status !== 'done' && id !== step.id)
  const { kind, why } = stepAbility(node.id, step)
  const place = bullets([
    dependencyLine(node, titles),
    done.length > 0 && `Already done in this phase: ${titlesOf(done)}`,
    open.length > 0 && `Still open in this phase: ${titlesOf(open)}`,
    kind !== 'do' && `Note: ${why}`,
  ])
  return [
    "I'm working on one step of my build roadmap. Here is everything about it.",
    '',
    ...header(node, project),
    `This step: ${step.title}`,
    '',
    'What I need:',
    step.ask.trim() || step.title,
    ...(step.detail ? ['', `More detail: ${step.detail}`] : []),
    ...['', 'Where this sits:', ...place],
    ...['', 'How to work:', ...bullets(RULES)],
  ].join('\n')
}

function openWork(node: PhaseNode, steps: readonly RoadmapStep[]): string[] {
  // The numbers count the open steps, not their places in the phase: if the first of 3 steps is
  // done, the other two become 1 and 2.
  const open = steps.filter(({ status }) => status !== 'done')
  if (open.length > 0)
    return [
      'What is still open here, in order:',
      ...open.map((step, at) => {
        const mine = stepAbility(node.id, step).kind === 'none' ? ' [mine to do, not yours]' : ''
        return `${at + 1}. ${step.title}${mine}: ${step.ask.trim() || step.title}`
      }),
    ]
  // Nothing open can mean two things: the phase has no steps at all, or all of them are done. They
  // need different texts, or an unread phase would pass for a finished one.
  return steps.length === 0
    ? [
        'Jarn has not read this phase yet, so there are no steps to quote. Start by telling me what this phase should contain for a project like mine.',
      ]
    : ['Every step in this phase is already done. Check my work and tell me what I missed.']
}

/** The same for all that is open in a phase. */
export function buildNodePrompt(
  node: PhaseNode,
  { phase }: NodeState,
  project: ProjectRoadmap,
  titles: PhaseTitles,
): string {
  const steps = phase?.steps ?? []
  const done = steps.filter(({ status }) => status === 'done')
  return [
    `I'm working through the "${node.title}" phase of my build roadmap. Here is the context.`,
    '',
    ...header(node, project),
    '',
    ...openWork(node, steps),
    ...[
      '',
      'Where this sits:',
      ...bullets([dependencyLine(node, titles), done.length > 0 && `Already done here: ${titlesOf(done)}`]),
    ],
    ...[
      '',
      'How to work:',
      ...bullets(['Start with the first open step and finish it before moving on.', ...RULES]),
    ],
  ].join('\n')
}
