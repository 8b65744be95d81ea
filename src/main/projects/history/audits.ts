/*
 * Finds the latest audit among the saved background tasks and words it as an answer with its
 * evidence. Completed tasks of the project's path get a scope from their texts, the one updated
 * last wins, and its scope picks the note on what the record doesn't prove. The date given is that
 * of the task's last update.
 */
import { oneLine } from '../../../shared/util/one-line.ts'
import { type Answer, dateLabel, type HistoryProject } from './result.ts'

const DETAIL_MAX = 900

/** What is read of a background task. */
export interface HistoryTask {
  id: string
  status: string
  projectPath?: string
  title: string
  goal: string
  summary: string
  steps: readonly { command?: string; output?: string }[]
  updatedAt: string
}

/**
 * The last alternative has no closing boundary, so that it matches both "vulnerability" and
 * "vulnerabilities".
 */
const DEPENDENCIES =
  /\b(?:(?:npm|pnpm|yarn) audit|dependency[ -]audit|vulnerability scan)\b|\bdependency vulnerabilit/i
const AUDIT = /\b(?:audits?|vulnerability scan|release verification)\b/i
const OF_CODE = /\b(?:full|comprehensive|source[ -]code|code|security) audit\b/i

const DEPENDENCY_AUDIT = 'dependency audit'
const UNKNOWN_AUDIT = 'audit task (scope not recorded)'

/** What a task has audited. Undefined when it was no audit. */
function auditScope({ summary, goal, title, steps }: HistoryTask): string | undefined {
  // Commands and their output count as well, so a task whose title says nothing of an audit is
  // still found when it ran one.
  const ran = steps.flatMap(({ command = '', output = '' }) => [command, output])
  const text = [summary, goal, title, ...ran].join(' ')
  if (!AUDIT.test(text)) return undefined
  // Dependency words win over code words: a task summed up as a security audit that ran npm audit
  // is labelled a dependency audit.
  if (DEPENDENCIES.test(text)) return DEPENDENCY_AUDIT
  // The stronger label needs the words in the summary; a goal that asked for a full audit leaves
  // the scope unknown.
  return OF_CODE.test(summary) ? 'recorded code/security audit' : UNKNOWN_AUDIT
}

const NOTES: Record<string, string> = {
  [DEPENDENCY_AUDIT]:
    ' This is evidence of a dependency scan, not the date of the last comprehensive code audit.',
  [UNKNOWN_AUDIT]: ' The record does not establish what kind of audit was completed.',
}

/** Answers when the project was last audited, from the finished background tasks. */
export function localAudit(
  tasks: readonly HistoryTask[],
  { name, path }: HistoryProject,
  observedAt: number,
): Answer {
  const [latest] = tasks
    .filter(({ status, projectPath }) => status === 'completed' && !!path && projectPath === path)
    .flatMap((task) => {
      // An unreadable date parses to NaN, which is falsy, so such a task is dropped before it can
      // upset the sort.
      const [scope, eventAt] = [auditScope(task), Date.parse(task.updatedAt)]
      return scope && eventAt ? { task, scope, eventAt } : []
    })
    .sort((a, b) => b.eventAt - a.eventAt)
  // This answer has no evidence field, which is how the caller tells that nothing was found.
  if (!latest)
    return {
      answer: `I found no completed audit record for ${name} in Jarn's saved task history. That does not establish that no audit happened.`,
      limitations: ['Only completed saved Jarn tasks were checked.'],
    }
  const { task, scope, eventAt } = latest
  const label = dateLabel(eventAt)
  return {
    answer: `The latest completed audit record I found for ${name} is a ${scope}, recorded ${label}.${NOTES[scope] ?? ''}`,
    evidence: [
      {
        id: `task:${task.id}`,
        kind: 'audit',
        project: name,
        label: `${scope} · ${label}`,
        detail: oneLine(task.summary, DETAIL_MAX),
        source: 'background-task',
        observedAt,
        eventAt,
      },
    ],
    limitations: ['Saved task completion/update timestamps; only Jarn task history was checked.'],
  }
}
