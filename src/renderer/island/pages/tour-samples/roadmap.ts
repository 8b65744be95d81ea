/*
 * Builds the result of a successful roadmap request for one invented project, from a planned idea
 * to a launch still to come. The inner `phase` helper fills in each step from a title, a detail
 * and an optional age, and the finished phases go into a store that holds this project alone.
 * Times are counted back from `now`.
 */
import type { PhaseId } from '../../../../shared/roadmap/phase-graph.ts'
import type { RoadmapPhase, RoadmapResult } from '../../../../shared/roadmap/roadmap.ts'
import { DAY, HOUR, MINUTE } from './places.ts'

/**
 * Stands in three places: as the active repo, as the key in `projects` and as the repo's full
 * name. The first two must match for the active project to be found.
 */
const SAMPLE_KEY = 'local:Streaks'

interface SampleStep {
  title: string
  detail: string
  /** How long ago it was done. */
  doneAge?: number
}

/** The sample project's roadmap. */
export function tourDemoRoadmap(now: number): RoadmapResult {
  const ago = (age: number) => new Date(now - age).toISOString()
  // Whether a step has a `doneAge` decides its status, date and confidence together. 'Write down
  // the core loop' has six days, so it becomes 'plan-1', done and present, dated six days before
  // `now`; 'Add Sign in with Apple' has none and becomes 'auth-1', pending and open with a null
  // date. An age of 0 would count as not done.
  const phase = (
    id: PhaseId,
    title: string,
    status: RoadmapPhase['status'],
    evidence: string[],
    ...steps: SampleStep[]
  ): RoadmapPhase => ({
    id,
    title,
    status,
    evidence,
    steps: steps.map(({ doneAge, ...step }, at) => ({
      ...step,
      id: `${id}-${at + 1}`,
      ask: step.title,
      status: doneAge ? 'done' : 'pending',
      done_at: doneAge ? ago(doneAge) : null,
      playbook: null,
      learning_path: null,
      confidence: doneAge ? 'present' : 'open',
    })),
  })

  // A phase's status is written by hand and not worked out from its steps, so the two have to be
  // kept in agreement. Here the steps of each 'done' phase have an age, and those of the 'partial'
  // and 'missing' ones have none.
  const phases = [
    phase('plan', 'Plan the idea', 'done', ['README describes habits, streaks and reminders'], {
      title: 'Write down the core loop',
      detail: 'Add a habit, check in daily, watch the streak grow.',
      doneAge: 6 * DAY,
    }),
    phase(
      'ui',
      'UI screens',
      'done',
      ['HabitList and HabitDetail views'],
      {
        title: 'Build the habit list',
        detail: 'One row per habit with today’s check.',
        doneAge: 5 * DAY,
      },
      { title: 'Add the streak flame', detail: 'Show the current streak on each row.', doneAge: 3 * DAY },
    ),
    phase('backend', 'Backend & data', 'done', ['habits and check_ins tables in Supabase'], {
      title: 'Create the habits table',
      detail: 'Store habits and daily check-ins in Supabase.',
      doneAge: 2 * DAY,
    }),
    phase('security', 'Security', 'done', ['Row level security on habits'], {
      title: 'Lock down the habits table',
      detail: 'Each person only reads their own rows.',
      doneAge: 52 * MINUTE,
    }),
    phase('auth', 'Sign in', 'partial', ['Supabase auth client configured'], {
      title: 'Add Sign in with Apple',
      detail: 'One tap sign in, tied to the Supabase user.',
    }),
    phase('notifications', 'Notifications', 'missing', [], {
      title: 'Remind me before a streak breaks',
      detail: 'A local notification at 8pm if today is not checked.',
    }),
    phase('launch', 'Launch', 'missing', [], {
      title: 'Ship a beta to TestFlight',
      detail: 'Archive the app and invite the first testers.',
    }),
  ]
  return {
    ok: true,
    store: {
      version: 1,
      active_repo: SAMPLE_KEY,
      projects: {
        [SAMPLE_KEY]: {
          version: 1,
          generated_at: ago(2 * HOUR),
          repo: {
            full_name: SAMPLE_KEY,
            default_branch: 'main',
            commit_sha: '',
            installation_id: 0,
            project_url: null,
          },
          project_summary: 'An iPhone habit tracker that keeps your streaks going, with a Supabase backend.',
          stack: {
            framework: 'SwiftUI',
            hosting: 'Supabase',
            notable_deps: ['supabase-swift', 'WidgetKit'],
          },
          stage: 'building',
          nature: 'consumer_product',
          live_url: null,
          live_url_ok: false,
          phases,
        },
      },
    },
  }
}
