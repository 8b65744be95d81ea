/*
 * Turns finished background tasks that have a report into durable memory items. The list read at
 * the start and each pushed list go the same way: a task becomes a draft, and the draft is saved
 * unless its save is pending or a valid item already has its claim key. That key comes from the
 * task id, which is what lets the same task appear in many lists.
 */
import { firstSentence } from '../../../../../shared/loop/wording/first-sentence.ts'
import type { MemoryDraft } from '../../../../../shared/memory/item.ts'
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import type { LearningMemory } from '../../../task/conversation/memory-interfaces.ts'

const PLACEHOLDER_TITLE_RE = /^background (?:jarn|task|agent)$/i

interface ReportTask {
  id: string
  status: string
  title: string
  goal?: string
  summary?: string
  projectName?: string
  projectPath?: string
  reportPath?: string
  reportTitle?: string
  reportProject?: string
  workspaceContract?: { source?: string }
}

/**
 * An explicit report title wins. A placeholder title gives way to the goal, cut at " Plan:" or its
 * first sentence end, so "Audit the checkout Plan: read it" becomes "Audit the checkout".
 */
function headingOf({ reportTitle, title, goal }: ReportTask): string {
  if (reportTitle) return reportTitle
  return goal && PLACEHOLDER_TITLE_RE.test(title.trim())
    ? (goal.split(/ Plan:|[.!?](?:\s|$)/)[0] ?? '')
    : title
}

export function reportMemoryDraft(task: ReportTask, now: number): MemoryDraft | null {
  const { status, reportPath, summary = '' } = task
  if (status !== 'completed' || !reportPath) return null
  const folder = task.reportProject || task.workspaceContract?.source || task.projectPath
  // Empty parts are skipped, so "/code/shop/" gives "shop" and not the empty text after the last
  // slash. Both kinds of slash separate folders.
  const project = folder?.split(/[\\/]/).findLast(Boolean) || task.projectName || 'project'
  // This is the day in UTC, which can differ from the user's local date around midnight.
  const day = new Date(now).toISOString().slice(0, 10)
  return {
    kind: 'artifact',
    source: 'task',
    text: `${headingOf(task).trim().slice(0, 100)} report (${day}): ${firstSentence(summary)} Full report: ${reportPath}`,
    entities: {
      project: project.slice(0, 80),
      ...(folder && { projectId: `path:${folder}` }),
      file: reportPath,
    },
    claimKey: `report:${task.id}`,
    sourceLabel: 'A background audit Jarn ran',
    staleAt: null,
    // A full store would otherwise evict the new report first.
    salience: 1,
  }
}

interface ReportMemoryDeps {
  memory: Pick<LearningMemory, 'readMemory' | 'rememberDurably'>
  getBackgroundTasks(): Promise<ReportTask[]>
  onBackgroundTasksUpdate(callback: (tasks: readonly ReportTask[]) => void): () => void
}

/** Remembers each finished background report once. A report that was not saved is tried again with the next list. */
export function feedReportMemory({
  memory,
  getBackgroundTasks,
  onBackgroundTasksUpdate,
}: ReportMemoryDeps): () => void {
  const saving = new Set<string>()

  async function save(task: ReportTask): Promise<void> {
    const draft = reportMemoryDraft(task, Date.now())
    // There is no await between this check and `saving.add`, so two lists that arrive close
    // together can't both start a save.
    if (!draft || saving.has(task.id)) return
    // An item whose `validTo` is set no longer counts, so its report may be saved again.
    if (memory.readMemory().some(({ claimKey, validTo }) => claimKey === draft.claimKey && !validTo)) return
    saving.add(task.id)
    // The id is released on failure too. If it stayed in the set, a later list could not try
    // again.
    const saved = await memory.rememberDurably(draft).finally(() => saving.delete(task.id))
    if (!saved) console.log(`[jarn-report] memory for task ${task.id.slice(0, 8)} was not saved`)
  }

  function saveAll(tasks: readonly ReportTask[]): void {
    for (const task of tasks) withoutWaiting(() => save(task))
  }

  // Covers tasks that are already in the list at mounting, for which no update may follow.
  withoutWaiting(() => getBackgroundTasks().then(saveAll))
  return onBackgroundTasksUpdate(saveAll)
}
