import type { PlanGoal, ProjectPlan } from '../../../shared/ipc/project-plans.ts'
import { namesProject, type ProjectNames, sameMemoryProject } from '../../../shared/memory/project.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'
import { capitalised } from '../../../shared/util/words.ts'
import type { SavedGoal } from './evidence.ts'
import { DAY_MS, isLongLivedBranch, type ProjectSummary } from './projects/project-summary.ts'

const ACTIVITY_GOAL_IDLE_DAYS = 10
const BRANCH_WORDS_MIN = 3
const BRANCH = 'branch:'
const ABOUT_USER_RE =
  /^(?:(?:the user|i)(?:['’]s)? )?(?:(?:main |next )?(?:goal|aim) is|wants?|hopes?|plans?|aims?) to (?=\S)/i

export interface ProjectGoal {
  text: string
  /** The user has not confirmed it. */
  inferred: boolean
}

const isIdle = ({ lastCommitAt }: ProjectSummary, now: number) =>
  now - lastCommitAt > ACTIVITY_GOAL_IDLE_DAYS * DAY_MS

/** Whether the work on the branch that a goal was taken from has ended. */
function activityGoalExpired({ source, evidence }: PlanGoal, project: ProjectSummary, now: number): boolean {
  if (source !== 'activity' || !evidence?.startsWith(BRANCH)) return false
  const branch = evidence.slice(BRANCH.length)
  return branch === project.branch ? isIdle(project, now) : !project.activeBranches.includes(branch)
}

/** "Launch the shop in May" for "The user wants to launch the shop in May" */
export const goalInMemory = (text: string): string => capitalised(text.replace(ABOUT_USER_RE, ''))

/** "ada/fix-login_2" as "fix login 2" */
const humanizeBranch = (branch: string): string =>
  branch
    .replace(/^.*\//, '')
    .replace(/[-_.]+/g, ' ')
    .trim()

/** A hyphen joins words to another name: "shop-api" does not name "shop". */
const namesWhole = (text: string, name: string): boolean =>
  new RegExp(`(?<![\\p{L}\\p{N}_-])${escapeRegExp(name)}(?![\\p{L}\\p{N}_-])`, 'iu').test(text)

/** Whether a goal or task belongs to the project: by what was saved with it, else by its words. */
export const isAbout = (
  { projectId, projectName }: Pick<ProjectSummary, 'projectId' | 'projectName'>,
  saved: ProjectNames & { text: string },
): boolean =>
  namesProject(saved)
    ? sameMemoryProject(saved, { project: projectName, projectId })
    : namesWhole(saved.text, projectName)

/** What the user is going for in a project. */
export function goalFor(
  project: ProjectSummary,
  plan: ProjectPlan | undefined,
  saved: readonly SavedGoal[],
  now: number,
): ProjectGoal | undefined {
  const planned = plan?.goals.find(
    (goal) => goal.status === 'open' && !activityGoalExpired(goal, project, now),
  )
  if (planned) return { text: planned.text, inferred: !planned.confirmed }

  const isDropped = (text: string) => plan?.suppressed.includes(normText(text))
  const own = saved.filter((goal) => isAbout(project, goal) && !isDropped(goal.text))
  const goal = own.find(({ stated }) => stated) ?? own[0]
  if (goal) return { text: goal.text, inferred: !goal.stated }

  const words = humanizeBranch(project.branch)
  const text = `Finish ${words}`
  const isWork =
    words.length >= BRANCH_WORDS_MIN && !isLongLivedBranch(project.branch) && !isIdle(project, now)
  return isWork && !isDropped(text) ? { text, inferred: true } : undefined
}
