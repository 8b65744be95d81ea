/*
 * Turns a task into an update of its project's plan that holds a single `upsertAction` row. One
 * path asks the user to open a report, the other records finished work as done and gives way when
 * the task has a report or qualifies for one. Both take the project from `projectOf`, shorten the
 * text with `gistOf` and are assembled by `updateOf`.
 */
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { filesReport, projectOf, type RootOf } from './report-file.ts'
import { reportTitle } from './report-title.ts'

/** A change to one project's plan. */
export interface TaskPlanUpdate {
  projectId: string
  projectName: string
  projectPath?: string
  ops: ({ op: 'upsertAction'; key: string } & Record<string, string>)[]
}

const GIST_MAX = 200
const ASK_TITLE_MAX = 60

/** The first sentence, without Markdown. */
function gistOf(text: string): string {
  // Code blocks must go first: the last replacement strips backticks, after which a fence could no
  // longer be found. Links keep only their label.
  const plain = oneLine(
    text
      .replace(/```[\s\S]*?```/g, ' ')
      .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
      .replace(/[#*_`>|]/g, ''),
  )
  // An end mark counts only before whitespace or the end, so "Use v1.2 now. Then stop." gives "Use
  // v1.2 now.".
  return (/^.+?[.!?](?=\s|$)/.exec(plain)?.[0] ?? plain).slice(0, GIST_MAX)
}

function updateOf(
  { folder, name }: ReturnType<typeof projectOf>,
  row: { key: string } & Record<string, string>,
): TaskPlanUpdate {
  // Without a folder the lower-cased name is the id, so "Shop" and "shop" share one plan.
  return {
    projectId: folder ? `path:${folder}` : `name:${name.toLowerCase()}`,
    projectName: name,
    ...(folder && { projectPath: folder }),
    ops: [{ op: 'upsertAction', ...row }],
  }
}

/** The row that asks the user to read a report. Null for a report about no project. */
export function reportPlanUpdate(task: BackgroundTask, file: string, rootOf: RootOf): TaskPlanUpdate | null {
  const project = projectOf(task, rootOf)
  if (!project.folder) return null
  const title = reportTitle(task)
  return updateOf(project, {
    key: `report:${task.id}`,
    text: `Review the report: ${title}`,
    ask: `open the report: ${title.slice(0, ASK_TITLE_MAX)}`,
    why: gistOf(task.summary),
    owner: 'user',
    source: 'watcher',
    reportPath: file,
    ctoKind: 'report',
    badge: 'Audit report',
  })
}

/** The row of a completed task. Null when a report's row covers it. */
export function taskResultPlanUpdate(task: BackgroundTask, rootOf: RootOf): TaskPlanUpdate | null {
  const project = projectOf(task, rootOf)
  const isEmpty = !task.summary.trim() && !task.title.trim()
  if (task.status !== 'completed' || task.reportPath || filesReport(task) || isEmpty || !project.name)
    return null
  // A titled task may have an empty summary, so the goal steps in; `why` is omitted when both
  // gists are empty.
  const why = gistOf(task.summary) || gistOf(task.goal)
  return updateOf(project, {
    key: `result:${task.id}`,
    text: reportTitle(task),
    ...(why && { why }),
    owner: 'jarn',
    source: 'task',
    ctoKind: 'result',
    badge: 'Jarn work',
    status: 'done',
    doneEvidence: 'Completed by Jarn',
  })
}
