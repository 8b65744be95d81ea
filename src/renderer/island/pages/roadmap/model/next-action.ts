/*
 * Decides the single offer that a project page makes, as a title, a reason, a button text and a
 * dispatch that says what the button starts. The choice is a chain of early returns, so the order
 * of the checks is the order of priority. Connect actions are made earlier, while the facts are
 * built, and travel on the facts' links; the choice later returns one of them unchanged. A roadmap
 * step is offered only after the wording of the step has shown that Jarn can do it or guide it.
 */
import type { PhaseId } from '../../../../../shared/roadmap/phase-graph.ts'
import type { ProjectRoadmap, RoadmapStep, StackPlan } from '../../../../../shared/roadmap/roadmap.ts'
import { ellipsize } from '../../../../../shared/util/cut-text.ts'
import { connectServiceFor } from './connect-service.ts'
import type { FactKey, NextAction, ProjectFact, ProjectView } from './records.ts'
import { stepAbility } from './step-ability.ts'

const TITLE_MAX = 48
const WHY_MAX = 90

const PHASE_WHY: Partial<Record<PhaseId, string>> = {
  plan: 'A clear plan keeps everything after it small.',
  version_control: 'With a history, no change can lose your work.',
  ui: 'Screens make the idea something that people can try.',
  backend: 'The project needs a place that keeps its data.',
  auth: 'People need a way to come back to what is theirs.',
  hosting: 'Nobody else can use it before it runs somewhere.',
  security: 'What is unsafe is cheapest to mend before the launch.',
  testing: 'Tests show what a change breaks before your users do.',
  analytics: 'Without numbers you guess what people do.',
  launch: 'The rest is there: now people have to hear of it.',
}

/** What projects of some kinds do without. */
const NOT_NEEDED: Record<string, readonly FactKey[]> = {
  api_backend: ['domain'],
  internal_tool: ['domain'],
  library_cli: ['host', 'domain', 'database', 'analytics'],
  marketing_site: ['database'],
  mobile_app: ['host', 'domain'],
}

/**
 * Only the shown title and reason are shortened. The dispatch keeps its full texts, so a step
 * title over 48 characters still reaches the request whole.
 */
function action(
  kind: NextAction['kind'],
  title: string,
  why: string,
  cta: string,
  dispatch: NextAction['dispatch'],
): NextAction {
  return { kind, title: ellipsize(title, TITLE_MAX), why: ellipsize(why, WHY_MAX), cta, dispatch }
}

export function connectAction(
  { key, label, detail }: ProjectFact,
  { key: project, name }: Pick<ProjectView, 'key' | 'name'>,
  plan?: StackPlan,
): NextAction {
  // The label stands inside a sentence here: "Hosting" becomes "Connect hosting".
  const thing = label.toLowerCase()
  // The code of a planned project lies in a folder that only the user can name.
  if (key === 'code')
    return action('connect', `Connect ${thing}`, detail, 'Choose its folder', { kind: 'folder', project })
  // A plan can settle the service: planned hosting "Netlify" gives "netlify". Without a service,
  // the button starts a request to Jarn instead.
  const service = connectServiceFor(key, plan)
  if (service)
    return action(
      'connect',
      `Connect ${thing}`,
      detail || `Connect ${thing} so Jarn can see it.`,
      `Connect ${thing}`,
      { kind: 'connect', service },
    )
  return action(
    'connect',
    `Connect ${thing}`,
    detail || `Jarn can help you connect ${thing}.`,
    `Connect ${thing}`,
    { kind: 'ask', text: `Help me connect ${thing} for ${name}.` },
  )
}

/**
 * Goes by the roadmap's own order and by the status of the steps alone. A pending step is found
 * even in a phase that is marked done, and phases without steps are passed over.
 */
function firstPendingStep({ phases }: ProjectRoadmap): { phase: PhaseId; step: RoadmapStep } | undefined {
  for (const { id, steps } of phases) {
    const step = steps.find(({ status }) => status !== 'done')
    if (step) return { phase: id, step }
  }
  return undefined
}

/** What the user has to settle before Jarn can work on a project: whether it is theirs, and where they edit it. */
function openQuestion({ key, name, provenance, copies }: Judged): NextAction | undefined {
  // Ownership comes before the copies, since it makes no sense to tidy up a project that may not
  // be the user's.
  if (provenance === 'inferred')
    return action(
      'confirm',
      `Is ${name} your project?`,
      'Confirm this is yours so Jarn can track it and act on it.',
      'Yes, this is my project',
      { kind: 'confirm', key },
    )
  // One copy, or none, leaves nothing to choose.
  if (copies.length < 2) return undefined
  // With a main copy the others can be brought in line; without one the user has to pick it first.
  return copies.some(({ canonical }) => canonical)
    ? action(
        'migrate',
        `Move ${name} to one place`,
        'You picked a main copy. Jarn can bring the rest in line with it.',
        'Start the move with Jarn',
        { kind: 'ask', text: `Help me consolidate ${name} into its main copy.` },
      )
    : action(
        'choose',
        `Choose where you edit ${name}`,
        'This project exists in more than one place. Pick the copy you work in.',
        'Choose the main copy',
        { kind: 'choose', key },
      )
}

/**
 * Leaves out the next action, which is what gets computed from this. That lets the view be passed
 * in before it is complete.
 */
type Judged = Pick<
  ProjectView,
  'key' | 'name' | 'facts' | 'freshness' | 'stage' | 'roadmap' | 'provenance' | 'copies'
>

/** Chooses what the page offers next: what is broken first, then what is missing, then the roadmap's next step. */
export function pickNextAction(view: Judged): NextAction {
  const { key, name, facts, freshness, stage, roadmap } = view
  // The first in the order of the facts wins when several need attention.
  const broken = facts.find(({ state }) => state === 'attention')
  if (broken) {
    // The detail may be empty. The title then gets a general reason, and the trim removes the
    // space that would be left at the end of the request.
    const [label, { detail }] = [broken.label.toLowerCase(), broken]
    return action(
      'fix',
      `Fix ${label}`,
      detail || `${broken.label} needs attention before this is reliable.`,
      'Fix it with Jarn',
      { kind: 'ask', text: `Fix ${label} for ${name}. ${detail}`.trim() },
    )
  }

  const question = openQuestion(view)
  if (question) return question

  const next = firstPendingStep(roadmap)
  const ability = next && stepAbility(next.phase, next.step)
  // False both when no step is pending and when the first pending one is the user's own.
  const canTakeStep = ability !== undefined && ability.kind !== 'none'
  // A link that only opens an address has no action and is passed over. A nature that is not in
  // the table needs everything, while a library with no live site is not told to connect one.
  const unconnected = facts.find(
    ({ key: fact, link }) => link?.action && !NOT_NEEDED[roadmap.nature]?.includes(fact),
  )
  // An idea has little to connect yet, so a step that can be taken goes first. If its step is the
  // user's own, connecting is offered after all.
  if (unconnected && !(stage === 'idea' && canTakeStep)) return unconnected.link!.action!

  // Only a stale assessment stops the flow; one that has merely drifted still leads to the step.
  if (freshness.verdict === 'stale')
    return action(
      'assess',
      'Take a fresh look at this project',
      'This assessment is out of date. Refresh it to see what needs attention now.',
      'Refresh assessment',
      { kind: 'assess', key },
    )
  // Reached with no pending step, or with one that only the user can do. Later steps are not
  // searched, so "Buy a domain" as the first pending step ends here.
  if (!next || !ability || ability.kind === 'none')
    return action(
      'done',
      'You are up to date',
      'Everything Jarn can see is handled. Refresh anytime to check again.',
      'Refresh assessment',
      { kind: 'assess', key },
    )
  const { phase, step } = next
  // The ability is "do" or "show" by now, and it sets both the button text and the mode of the
  // request. A phase without a reason of its own shows the detail of the step.
  return action(
    'step',
    step.title,
    PHASE_WHY[phase] ?? step.detail,
    ability.kind === 'show' ? 'Walk me through it' : 'Do this step with Jarn',
    {
      kind: 'roadmap',
      step,
      request: {
        repo: roadmap.repo.full_name,
        node: phase,
        step: step.id,
        mode: ability.kind,
        scope: 'step',
        ask: step.ask,
        title: step.title,
      },
    },
  )
}
