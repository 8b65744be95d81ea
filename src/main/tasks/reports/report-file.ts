import { mkdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isWorkerTask } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { writeFileAtomic } from '../../storage/atomic-files.ts'
import { reportTitle } from './report-title.ts'

const PROJECT_SLUG_MAX = 40
const TITLE_SLUG_MAX = 50
/** A shorter finding fits on the task's card. */
const SHORTEST_REPORT = 500
const WANTS_FINDINGS = phrase`\b(?:audit|review|assess|assessment|evaluate|analy[sz]e|analysis|investigate|research|compare|comparison|findings|survey|post-?mortem|report (?:on|about)|find out (?:why|how|what|which))\b`

const slug = (text: string, max: number): string =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '-')
    .slice(0, max)
    .replace(/^-+|-+$/g, '') || 'report'

/** Whether the result is a written finding, which is kept as a file. */
export const filesReport = (task: BackgroundTask): boolean =>
  isWorkerTask(task) &&
  !(task.crew || task.handoff || task.window || task.deliver) &&
  task.workspaceChanges !== true &&
  WANTS_FINDINGS.test(task.goal) &&
  task.summary.trim().length >= SHORTEST_REPORT

export type RootOf = (path: string) => string

/** The project that a task is about. Its folder is empty for a task without a project of the user's. */
export function projectOf({ surface, projectPath, projectName }: BackgroundTask, rootOf: RootOf) {
  const folder = surface ? '' : rootOf(projectPath)
  return { folder, name: folder ? basename(folder) : projectName }
}

interface ReportFilerDeps {
  /** Holds a folder for each project. */
  folder: string
  /** Returns the root of the project that holds the path, or the path itself. */
  rootOf: RootOf
  onReport(task: BackgroundTask, file: string): unknown
  now?(): number
}

/** Returns the function that keeps the report of a finished task. It never fails the task. */
export const createReportFiler =
  ({ folder, rootOf, onReport, now = Date.now }: ReportFilerDeps) =>
  async (task: BackgroundTask): Promise<void> => {
    if (!filesReport(task)) return
    try {
      const project = projectOf(task, rootOf)
      const title = reportTitle(task)
      const date = new Date(now()).toISOString().slice(0, 10)
      const place = join(folder, slug(project.name || 'general', PROJECT_SLUG_MAX))
      await mkdir(place, { recursive: true, mode: 0o700 })
      const file = join(place, `${date}-${slug(title, TITLE_SLUG_MAX)}-${task.id.slice(0, 6)}.md`)
      const about = [project.name, date].filter(Boolean).join(', ')
      await writeFileAtomic(
        file,
        `# ${title}\n\n${about}\n\n${task.summary.trim()}\n\n---\n\nThe task: ${task.goal}\n`,
      )
      task.reportPath = file
      task.reportTitle = title
      if (project.folder) task.reportProject = project.folder
      await onReport(task, file)
    } catch (error) {
      console.warn(`[jarn-background] task ${task.id} report file not written: ${messageOf(error)}`)
    }
  }
