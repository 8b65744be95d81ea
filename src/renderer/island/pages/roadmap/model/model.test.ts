/*
 * Checks the view model from end to end on a small hand-made roadmap: each case changes a few
 * fields, the helper runs it through the real status builder and the real phase graph, and the
 * test reads facts, next action, journey or card from the result. Step abilities, logos and graph
 * relations are also checked by direct calls. Because the graph is the shared one and not a
 * fixture, a change to its phases can alter expected totals and phase names here.
 */
import { describe, expect, it } from 'vitest'
import { PHASE_GRAPH, type PhaseId } from '../../../../../shared/roadmap/phase-graph.ts'
import type { ProjectRoadmap, RoadmapStep } from '../../../../../shared/roadmap/roadmap.ts'
import { buildProjectStatus } from '../../../../shared/projects/roadmap/project-status.ts'
import { pickNextAction } from './next-action.ts'
import { nextFounderPhase, nodeStates, relatives } from './phase-states.ts'
import { projectCardFrom, projectViewFromRoadmap } from './project-view.ts'
import { stepAbility } from './step-ability.ts'
import { logoForTool } from './tool-logos.ts'

/**
 * The title doubles as id and ask, so a test can recognise a step anywhere by its title, and the
 * ask is never blank unless a case blanks it. A blank ask would hand the step to the user before
 * its wording is looked at.
 */
const step = (title: string, fields: Partial<RoadmapStep> = {}): RoadmapStep => ({
  id: title,
  title,
  detail: '',
  ask: title,
  status: 'pending',
  done_at: null,
  confidence: 'open',
  ...fields,
})
/**
 * The status is given apart from the steps, so a case can let the two disagree, such as a phase
 * that is done with a step still pending.
 */
const phase = (id: PhaseId, status: 'done' | 'partial' | 'missing', ...steps: RoadmapStep[]) => ({
  id,
  title: id,
  status,
  evidence: [],
  steps,
})

const copy = (canonical: boolean) => ({
  tool: { id: 'code:github', name: 'github', logo: { kind: 'none' as const } },
  location: 'acme/shop',
  canonical,
  deployedFrom: false,
})

/**
 * The repo and the stack are merged key by key, while a key in fields replaces the whole value. A
 * case that gives phases therefore drops the default testing phase.
 */
interface Changes {
  repo?: Partial<ProjectRoadmap['repo']>
  stack?: Partial<ProjectRoadmap['stack']>
  fields?: Partial<ProjectRoadmap>
}

/** A project in which nothing is missing, changed by the fields of a case. */
function view({ repo, stack, fields }: Changes, isFresh = true) {
  // Code, hosting, live site, database and analytics are all present here, so the only thing left
  // to offer is the one pending step. A case that wants another offer has to break or remove
  // something.
  const roadmap: ProjectRoadmap = {
    version: 1,
    generated_at: new Date().toISOString(),
    repo: {
      full_name: 'acme/shop',
      default_branch: 'main',
      commit_sha: 'abcd',
      installation_id: 0,
      project_url: null,
      ...repo,
    },
    project_summary: 'A shop.',
    stack: {
      framework: 'Next.js',
      hosting: 'Vercel',
      notable_deps: ['@supabase/supabase-js', 'posthog-js'],
      ...stack,
    },
    stage: 'building',
    nature: 'consumer_product',
    live_url: 'https://www.shop.example/start',
    live_url_ok: true,
    phases: [phase('testing', 'missing', step('Add tests'))],
    ...fields,
  }
  // Nothing is ahead or uncommitted, so the ok flag is the only part of the git state that a case
  // changes.
  const git = { ok: isFresh, ahead: 0, dirtyFiles: 0, unknownBase: false }
  return projectViewFromRoadmap(roadmap, buildProjectStatus(roadmap, git), PHASE_GRAPH)
}

/**
 * Without a live address and with a name in the idea form. A case that adds a folder has to spread
 * the inner repo again, since spreading only the outer object would lose the name.
 */
const idea = { repo: { full_name: 'idea:Dog walks' }, fields: { stage: 'idea', live_url: null } }

describe('the view of a project', () => {
  it('shows where a project lives, and its next step when nothing is missing', () => {
    const { facts, next, stack, name } = view({})
    // The facts come in a fixed order, so this list also guards the order in which a broken or
    // missing one is picked.
    expect(facts.map(({ value, state }) => `${value} ${state}`)).toEqual([
      'acme/shop ok',
      'Vercel ok',
      'shop.example ok',
      '@supabase/supabase-js ok',
      'posthog-js ok',
    ])
    // The step in the request is the step's id, which equals its title only because of the fixture
    // above.
    expect(next).toMatchObject({
      title: 'Add tests',
      cta: 'Do this step with Jarn',
      dispatch: { request: { repo: 'acme/shop', node: 'testing', step: 'Add tests', mode: 'do' } },
    })
    // Three tools: the framework and two dependencies. Hosting is a fact and does not count as
    // part of the stack.
    expect([name, stack.length]).toEqual(['shop', 3])
  })

  // Only the listed fields of one fact are compared, so a case stays valid when a fact gains other
  // fields.
  it.each<[string, Changes, string, object]>([
    [
      'an idea without code',
      idea,
      'code',
      { value: 'Not connected', state: 'missing', provenance: 'planned' },
    ],
    [
      'an idea with a folder',
      { ...idea, repo: { ...idea.repo, project_path: '/code/dogs' } },
      'code',
      { value: 'Dog walks', state: 'ok' },
    ],
    [
      'a folder',
      { repo: { full_name: 'local:shop', project_path: '/code/shop' } },
      'code',
      { value: 'shop' },
    ],
    ['unknown hosting', { stack: { hosting: 'Unknown' } }, 'host', { value: 'Not found', state: 'missing' }],
    [
      'recommended hosting',
      { stack: { hosting: 'Fly (recommended)' } },
      'host',
      { state: 'unknown', detail: 'Planned · not verified' },
    ],
    [
      'a live site that was not reached',
      { fields: { live_url_ok: false } },
      'domain',
      { value: 'shop.example', state: 'attention' },
    ],
  ])('%s', (_name, changes, key, fact) =>
    expect(view(changes).facts.find((each) => each.key === key)).toMatchObject(fact),
  )

  // Each case sets up two candidates, or rules one out, to pin the order of the choice. With a
  // failing site and no hosting, for example, the site wins; a library lacks a site, database and
  // analytics but still gets its step.
  it.each<[string, Changes, string]>([
    ['what is broken first', { fields: { live_url_ok: false }, stack: { hosting: '' } }, 'Fix live site'],
    ['what is missing before a step', { stack: { hosting: '' } }, 'Connect hosting'],
    ['the first step of an idea before what it lacks', idea, 'Add tests'],
    [
      'no live site to a library',
      { fields: { live_url: null, nature: 'library_cli' }, stack: { notable_deps: [] } },
      'Add tests',
    ],
    [
      'nothing when only the user can do the next step',
      { fields: { phases: [phase('launch', 'missing', step('Buy a domain'))] } },
      'You are up to date',
    ],
  ])('offers %s', (_name, changes, title) => expect(view(changes).next.title).toBe(title))

  // The first fact is the code. Its action carries the key of the project, so that the chosen
  // folder can be tied to it.
  it('offers to choose the folder of a planned project', () => {
    expect(view(idea).facts[0]!.link!.action!.dispatch).toEqual({
      kind: 'folder',
      project: view(idea).key,
    })
  })

  // Hosting and both services are missing, but only hosting is planned. Hosting comes first among
  // the missing facts, so it becomes the next action.
  it('offers to connect the service that the user has planned', () => {
    const fields = { stack_plan: { hosting: 'Netlify' } }
    const { next, facts } = view({ fields, stack: { hosting: '', notable_deps: [] } })
    expect(next.dispatch).toEqual({ kind: 'connect', service: 'netlify' })
    // The fourth fact is the database, for which nothing is planned, so its action falls back to
    // asking Jarn.
    expect(facts[3]!.link!.action!.dispatch.kind).toBe('ask')
  })

  // A view built from a roadmap is never inferred and has no copies, so these fields are laid over
  // a finished view and the choice is made again. Missing hosting is left in to show that the
  // question outranks it.
  it.each([
    ['a project that is only presumed', { provenance: 'inferred' as const }, 'Is shop your project?'],
    ['copies without a main one', { copies: [copy(false), copy(false)] }, 'Choose where you edit shop'],
    ['copies beside a main one', { copies: [copy(true), copy(false)] }, 'Move shop to one place'],
  ])('asks the user about %s before anything else', (_name, fields, title) =>
    expect(pickNextAction({ ...view({ stack: { hosting: '' } }), ...fields }).title).toBe(title),
  )

  // Sixty days in milliseconds, together with a git state that is not ok, gives the stale verdict.
  // All facts are in order, so the choice gets as far as that check.
  it('offers a new assessment before a step when the old one is stale', () => {
    const generated_at = new Date(Date.now() - 60 * 86_400_000).toISOString()
    expect(view({ fields: { generated_at } }, false).next.dispatch).toEqual({
      kind: 'assess',
      key: 'acme/shop',
    })
  })

  it('lists each tool of the stack once, and at most eight', () => {
    const names = (framework: string, notable_deps: string[]) =>
      view({ stack: { framework, notable_deps } }).stack.map(({ name }) => name)
    // One framework text yields two tools; the second Expo is dropped as a duplicate and "unknown"
    // yields none.
    expect(names('React Native with Expo', ['Expo', 'unknown'])).toEqual(['React Native', 'Expo'])
    // Ten distinct names go in, so the limit and not the removal of duplicates makes it eight.
    expect(names('unknown', [...'abcdefghij'])).toHaveLength(8)
  })

  it('tells on the card whether the site was reached', () => {
    const live = (fields: Partial<ProjectRoadmap>) => projectCardFrom(view({ fields })).live
    // Reached, known but not reached, and no address at all: three cases that must stay distinct.
    expect([live({}), live({ live_url_ok: false }), live({ live_url: null })]).toEqual([true, null, false])
  })
})

// Many of these titles come in near pairs that differ by a word or two, to keep the patterns from
// catching too much. The last one fits both a rule for the user and a rule for guidance, and the
// user's rule has to win.
it.each([
  ['Register a new domain for the launch', 'none'],
  ['Pick a domain to use', 'do'],
  ['Get the domain name connected', 'do'],
  ['Open a Stripe account', 'none'],
  ['Create an account settings screen', 'do'],
  ['Choose the pricing', 'none'],
  ['Show the price on the checkout page', 'do'],
  ['Add your bank account for payouts', 'none'],
  ['Interview 5 potential users', 'none'],
  ['Add sign-in with email', 'do'],
  ['Point the domain at the host', 'show'],
  ['Copy the API key into the settings', 'show'],
  ['Open a Supabase account and copy the secret key', 'none'],
])('"%s" is a step of the kind "%s"', (title, kind) =>
  expect(stepAbility('plan', step(title)).kind).toBe(kind),
)

// With its usual ask this step would be one for Jarn; a single space is enough to change that.
it('leaves a step without an ask to the user', () =>
  expect(stepAbility('testing', step('Add tests', { ask: ' ' })).kind).toBe('none'))

it('counts phases that apply, and takes those that do not as satisfied', () => {
  // The plan is done although its step is pending, and the second phase is partial although its
  // only step is done. Either way of being complete has to satisfy.
  const phases = [
    phase('plan', 'done', step('Write it')),
    phase('ui', 'partial', step('A', { status: 'done' })),
  ]
  const fields = { nature: 'library_cli', phases }
  const states = nodeStates(PHASE_GRAPH, view({ fields }).roadmap)
  // Auth has no assessment, so it can be satisfied only because it does not apply to a library.
  // Backend has none either, but it does apply.
  expect(['plan', 'ui', 'auth', 'backend'].map((id) => states.get(id as PhaseId)?.satisfied)).toEqual([
    true,
    true,
    true,
    false,
  ])
  // Only the plan is covered, since the journey counts phases whose own status is done and not
  // those whose steps are.
  expect(view({ fields }).journey).toMatchObject({ covered: 1, total: 9, nextPhase: 'Foundation' })
})

it('names the next phase with work left, and how certain a phase is', () => {
  const done = (confidence: string) => step(confidence, { status: 'done', confidence })
  const { roadmap } = view({
    fields: {
      nature: 'api_backend',
      phases: [
        phase('plan', 'done', done('verified')),
        phase('version_control', 'partial', done('present'), done('verified')),
      ],
    },
  })
  // Version control is partial, but both its steps are done, so no work is left in it and the
  // search moves on.
  expect(nextFounderPhase(PHASE_GRAPH, roadmap)?.id).toBe('backend')
  const states = nodeStates(PHASE_GRAPH, roadmap)
  // One present and one verified step make the phase present, the weaker of the two. A phase
  // without an assessment is open.
  expect(['plan', 'version_control', 'ui'].map((id) => states.get(id as PhaseId)?.tier)).toEqual([
    ...['verified', 'present', 'open'],
  ])
  // Only direct neighbours count; what backend itself requires is not listed.
  expect(relatives(PHASE_GRAPH, 'auth')).toEqual({
    requires: new Set(['backend']),
    unlocks: new Set(['security', 'payments']),
  })
})

it.each([
  ['Supabase (recommended)', { kind: 'provider', id: 'supabase' }],
  ['@sentry/browser', { kind: 'provider', id: 'sentry' }],
  ['Next.js', { kind: 'site', host: 'nextjs.org' }],
  ['left-pad', { kind: 'none' }],
])('the logo of %s', (name, logo) => expect(logoForTool(name)).toEqual(logo))
