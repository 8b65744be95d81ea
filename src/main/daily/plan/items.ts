import type { PlanAction, ProjectPlan } from '../../../shared/ipc/project-plans.ts'
import { mailboxTaskRef } from '../../../shared/mailbox/messages.ts'
import type { ProjectRoadmap } from '../../../shared/roadmap/roadmap.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { capitalised, countOf } from '../../../shared/util/words.ts'
import { dueText } from '../../connectors/local/answers/reminder-answer.ts'
import { timeText } from '../../connectors/local/answers/time-words.ts'
import type { Reminder } from '../../connectors/local/calendar/read-reminders.ts'
import { agoPhrase } from '../../projects/git/latest-commit-lines.ts'
import type { PrSummary } from '../../projects/github/pull-request.ts'
import { quoted } from '../../safety/orders/quoted.ts'
import type { PlanDayEvent, PlanDayEvidence, PlanDayTask, SavedToDo } from './evidence.ts'
import { DAY_MS, isLongLivedBranch, type ProjectSummary } from './projects/project-summary.ts'

const MINUTE_MS = 60_000
const SOON_MINUTES = 20
/** Too short for longer work. */
const NEAR_MINUTES = 60
/** Outranks all other work. */
export const SOON_SCORE = 120
const STALE_DAYS = 7
const STALE_OPEN_DAYS = 30
/** A task that has failed or paused is news for this long. */
const STALE_TASK_DAYS = 2
const STALE_ACTION_DAYS = 14
const ACTIONS_MAX = 5
const TITLE_MAX = 50
const WHY_MAX = 160
/** So many are usually the files of a build, which nobody counts. */
const CHANGES_MAX = 1000

/** One thing that the user could do today. */
export interface PlanItem {
  key: string
  /** Empty for an item of no listed project. */
  projectId: string
  projectName: string
  /** A whole sentence with its end mark. */
  text: string
  /** A sentence, or empty. */
  why: string
  /** The ask that does it; may be empty. */
  ask: string
  /** Jarn can do it by itself. */
  byJarn: boolean
  score: number
  /** Something else waits for it. */
  blocking: boolean
  quickWin: boolean
  /** Left behind some time ago. */
  stale: boolean
}

type Given = Pick<PlanItem, 'key' | 'text' | 'score'> & Partial<PlanItem>

const item = (given: Given): PlanItem => ({
  projectId: '',
  projectName: '',
  why: '',
  ask: '',
  byJarn: false,
  blocking: false,
  quickWin: false,
  stale: false,
  ...given,
})

/** A text that somebody wrote, as a whole sentence. Empty for an empty text. */
function sentence(given: string): string {
  const text = ellipsize(oneLine(given), WHY_MAX)
  // "iPhone" stays.
  const line = /^\p{Ll}(?!\p{Lu})/u.test(text) ? capitalised(text) : text
  return line === '' || /[.!?…]["')”]?$/.test(line) ? line : `${line}.`
}

const TASK_ITEMS = {
  waiting_for_input: { score: 78, text: (title: string) => `Answer the question of the task ${title}.` },
  failed: { score: 74, text: (title: string) => `See why the task ${title} failed.` },
  paused: { score: 64, text: (title: string) => `Resume or stop the task ${title}.` },
}

export function taskItem(
  { id, title, status, question = '', updatedAt }: PlanDayTask,
  now: number,
): PlanItem {
  const name = `"${ellipsize(oneLine(title), TITLE_MAX)}"`
  const { score, text } = TASK_ITEMS[status]
  const isWaiting = status === 'waiting_for_input'
  return item({
    key: `task:${id}`,
    text: text(name),
    score,
    ask: `How is the task ${name} going?`,
    why: isWaiting ? sentence(question) : '',
    blocking: isWaiting,
    quickWin: isWaiting,
    stale: !isWaiting && now - Date.parse(updatedAt) > STALE_TASK_DAYS * DAY_MS,
  })
}

const QUESTION_TEXTS = {
  engine: 'Answer the question that I asked you.',
  delegated: 'Answer the coding agent that waits for you.',
  connector: 'Decide on the change that waits for your yes.',
  background: 'Answer the question of a background task.',
}

export const questionItem = ({ id, text, taskId }: PlanDayEvidence['questions'][number]): PlanItem =>
  item({
    key: `question:${id}`,
    text: QUESTION_TEXTS[mailboxTaskRef(taskId).owner ?? 'engine'],
    why: sentence(text),
    score: 78,
    blocking: true,
    quickWin: true,
  })

export const meetingKey = (start: number): string => `meeting:${start}`

/** An appointment that is about to start comes first, and one within the hour comes before longer work. */
export function meetingItem({ title: given, start, attendees, video }: PlanDayEvent, now: number): PlanItem {
  const title = ellipsize(oneLine(given), TITLE_MAX)
  const isMeeting = attendees.length > 0 || video !== null
  const minutes = Math.round((start - now) / MINUTE_MS)
  const isSoon = minutes <= SOON_MINUTES
  const isNear = minutes < NEAR_MINUTES
  return item({
    key: meetingKey(start),
    text: `${isMeeting ? 'Get ready' : 'Be on time'} for ${title} at ${timeText(start)}.`,
    why: isNear ? `It starts in ${countOf(Math.max(1, minutes), 'minute')}.` : '',
    score: isSoon ? SOON_SCORE : isNear ? 57 : 40,
    quickWin: isSoon,
    ask: isMeeting ? `Prepare me for the meeting ${quoted(oneLine(given))}` : '',
  })
}

/** What a pull request needs from the user, the most pressing first; undefined while it waits for others. */
function pullRequestNeed({
  checks,
  reviewDecision,
  mergeable,
}: PrSummary): [text: string, score: number] | undefined {
  if (checks.some(({ bucket }) => bucket === 'fail')) return ['Fix the failing check of', 72]
  if (reviewDecision === 'CHANGES_REQUESTED') return ['Answer the review of', 70]
  if (mergeable === 'CONFLICTING') return ['Resolve the conflicts of', 68]
  const isPending = checks.some(({ bucket }) => bucket === 'pending')
  return reviewDecision === 'APPROVED' && !isPending ? ['Merge', 66] : undefined
}

function pullRequestItem(pr: PrSummary): Given[] {
  const need = pr.isDraft ? undefined : pullRequestNeed(pr)
  if (!need) return []
  const [text, score] = need
  const name = `pull request ${pr.number}`
  return [{ key: `pr:${pr.number}`, text: `${text} ${name}.`, why: sentence(pr.title), score }]
}

function actionItem(action: PlanAction, now: number): Given {
  const { key, text, why = '', ask = '', question = '', owner, source, updatedAt } = action
  // An advisor's row tells what was noticed, and its "why" is what the user had asked before.
  const toDo = source === 'cto' ? ask || question : ''
  return {
    key,
    ask,
    byJarn: owner === 'jarn',
    ...(toDo
      ? { text: sentence(toDo), why: sentence(text) }
      : { text: sentence(text), why: source === 'cto' ? '' : sentence(why) }),
    score: source === 'watcher' || source === 'merge-review' ? 70 : 56,
    stale: now - updatedAt > STALE_ACTION_DAYS * DAY_MS,
  }
}

/** The work that the user has begun on the current branch. */
function workItem(project: ProjectSummary, now: number): Given[] {
  const { branch, changedFiles, lastCommitAt } = project
  const work = branch && !isLongLivedBranch(branch) && `Finish the ${branch.replace(/^.*\//, '')} branch.`
  const changes =
    changedFiles > CHANGES_MAX ? `over ${CHANGES_MAX} changed files` : countOf(changedFiles, 'changed file')
  if (changedFiles > 0)
    return [
      {
        key: 'changes',
        score: 50,
        text: work || `Finish and commit ${changes}.`,
        ...(work && { why: `It has ${changes} to commit.` }),
      },
    ]
  if (!work) return []
  return [
    {
      key: 'branch',
      score: 42,
      text: work,
      why: `The last commit was ${agoPhrase(lastCommitAt, now)}.`,
    },
  ]
}

function roadmapItem(roadmap: ProjectRoadmap | undefined): Given[] {
  const step = roadmap?.phases.flatMap((phase) => phase.steps).find(({ status }) => status === 'pending')
  if (!step) return []
  const { id, title, ask } = step
  return [
    {
      key: `step:${id}`,
      text: sentence(title),
      why: 'It is next on the roadmap.',
      ask,
      score: 45,
      byJarn: ask !== '',
    },
  ]
}

/** What there is to do in a project, apart from its background tasks. */
export function projectItems(
  project: ProjectSummary,
  plan: ProjectPlan | undefined,
  { prs, roadmaps, now }: Pick<PlanDayEvidence, 'prs' | 'roadmaps' | 'now'>,
): PlanItem[] {
  const { projectId, projectName, root, repoSlug, ahead, branch, lastCommitAt, inWorkContext } = project
  // A terminal can stay open in a project that the user has left.
  const staleDays = inWorkContext ? STALE_OPEN_DAYS : STALE_DAYS
  const isLeft = lastCommitAt > 0 && now - lastCommitAt > staleDays * DAY_MS
  const roadmap = roadmaps.find(
    ({ repo }) => repo.project_path === root || (repoSlug !== '' && repo.full_name === repoSlug),
  )
  const unpushed: Given[] =
    ahead > 0
      ? [
          {
            key: 'unpushed',
            score: 60,
            quickWin: true,
            byJarn: true,
            text: `Push ${countOf(ahead, 'commit')} on ${branch}.`,
            ask: `Push my commits in ${projectName}`,
            why: `${ahead === 1 ? 'It is' : 'They are'} only on this computer.`,
          },
        ]
      : []
  const actions = (plan?.actions ?? [])
    .filter(({ status }) => status === 'open')
    .sort((a, b) => b.updatedAt - a.updatedAt)
    .slice(0, ACTIONS_MAX)
  return [
    ...(prs?.get(projectId) ?? []).flatMap(pullRequestItem),
    ...actions.map((action) => actionItem(action, now)),
    ...[...unpushed, ...workItem(project, now), ...roadmapItem(roadmap)].map((given) => ({
      ...given,
      stale: isLeft,
    })),
  ].map((given) => item({ ...given, projectId, projectName }))
}

export const toDoItem = ({ id, text, stated }: SavedToDo): PlanItem =>
  item({ key: `to-do:${id}`, text: sentence(text), score: stated ? 58 : 48 })

export const reminderItem = (reminder: Reminder, now: number): PlanItem =>
  item({
    key: `reminder:${reminder.due}:${reminder.title}`,
    text: sentence(reminder.title),
    why: sentence(dueText(reminder, now)),
    score: 62,
  })
