/*
 * Times one whole plan, from gathering the evidence to the card, over real git repositories in a
 * temporary home folder. The sources other than the projects answer at once with nothing, so the
 * figure stands for scanning the folders, reading git and wording the result. The set-up lies
 * outside the clock.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Figure } from '../../../../scripts/figure.ts'
import { NO_FOCUS } from '../../../shared/daily/plan/plan-day-ask.ts'
import { createRepository, runGitOf } from '../../desktop/toolchain/git/git.testing.ts'
import { createGitReads } from '../../projects/git/git-reads.ts'
import { buildPlanBrief } from './brief.ts'
import { gatherPlanDayEvidence } from './evidence.ts'
import { gatherPlanDayProjects } from './projects/gather-projects.ts'
import { summarizeRepo } from './projects/project-summary.ts'
import { planDayCard, planDaySpoken } from './texts.ts'

const FOLDERS = 60
const REPOSITORIES = 8
const FILES = 200

/** A plan over 60 folders, of which eight are repositories. */
export default async function measurePlan(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'jarn-plan-'))
  try {
    // Spread over ten directories: file 37 becomes part-7/37.ts with the content 37.
    const files = Object.fromEntries(
      Array.from({ length: FILES }, (_, n) => [`part-${n % 10}/${n}.ts`, `${n}`]),
    )
    const known = Array.from({ length: FOLDERS }, (_, n) => {
      if (n < REPOSITORIES) return createRepository(home, `repository-${n}`, files).root
      mkdirSync(join(home, `folder-${n}`))
      return join(home, `folder-${n}`)
    })
    const reads = createGitReads(runGitOf(home), home)
    // Grants each folder, so no guard holds up the scan.
    const guarded = { folderOf: () => '', isGranted: async () => true }

    const began = performance.now()
    const evidence = await gatherPlanDayEvidence({
      projects: () =>
        gatherPlanDayProjects({
          homeFolder: home,
          guarded,
          isBlockedPath: () => false,
          workContextPaths: async () => [],
          knownPaths: () => known,
          read: (repository, now) => summarizeRepo(reads, repository, now),
        }),
      calendar: async () => ({ events: [], state: 'read' }),
      reminders: async () => [],
      aims: async () => ({ goals: [], toDos: [] }),
      tasks: () => [],
      openQuestions: () => [],
      plans: () => [],
      roadmaps: () => [],
      // Not called here, as pull requests are left out unless asked for.
      pullRequests: async () => null,
    })
    const brief = buildPlanBrief(evidence, NO_FOCUS)
    const { sections } = planDayCard(brief, planDaySpoken(brief, evidence.now))
    const value = performance.now() - began
    // A scan that ran out of time yields no projects and would pass for a fast plan, so the figure
    // counts only with all eight repositories on the card.
    if (sections.length !== REPOSITORIES) throw new Error(`The plan has ${sections.length} projects.`)
    return [
      {
        name: `a plan over ${FOLDERS} folders and ${REPOSITORIES} repositories`,
        value,
        unit: 'ms',
        limit: 1500,
      },
    ]
  } finally {
    // Runs after a failure too, so no repositories stay behind in the temporary folder.
    rmSync(home, { recursive: true })
  }
}
