import { resolveTaskCategory } from '../../../../shared/analytics/task-category.ts'
import type { LoopOutcome } from '../../../../shared/loop/outcome.ts'
import type { PageChoices } from '../../../shared/user-settings/page-choices.ts'

export type ToolChoices = Pick<PageChoices, 'peekUserToolPrefs' | 'recordVibeIntent'>

/** The kinds of work that several apps do equally well. */
const OWN_TOOL_WORK = new Map([
  ['design', 'designs and mock-ups'],
  ['documents', 'documents'],
  ['spreadsheets', 'spreadsheets'],
  ['notes_tasks', 'notes and tasks'],
  ['writing', 'writing'],
  ['media', 'music and videos'],
])
/** An ask may pass through these on its way to the tool. */
const NO_TOOLS = ['browse', 'files', 'settings', 'code']

const categoryOf = (ask: string) => resolveTaskCategory({ ask }).task_category
const categoryOfTool = (name: string) => resolveTaskCategory({ app: { name } }).task_category

/** The one app or site that did the work; undefined when several may have. */
function toolOf(category: string, { apps = [], links = [] }: LoopOutcome): string | undefined {
  const names = [...apps, ...links.map(({ label }) => label)]
  const fitting = names.filter((name) => categoryOfTool(name) === category)
  const [tool, other] =
    fitting.length > 0 ? fitting : apps.filter((name) => !NO_TOOLS.includes(categoryOfTool(name)))
  return other ? undefined : tool
}

/** Tells the planner with which tool the user did such work the last time. */
export function preferredToolLines(ask: string, choices: ToolChoices): string[] {
  const category = categoryOf(ask)
  const work = OWN_TOOL_WORK.get(category)
  const tool = choices.peekUserToolPrefs().get(category)
  return work && tool
    ? [`For ${work} the user last used ${tool}. Use it, unless this ask names another tool.`]
    : []
}

export function noteToolUsed(ask: string, outcome: LoopOutcome | undefined, choices: ToolChoices): void {
  const category = categoryOf(ask)
  if (outcome?.status !== 'done' || !OWN_TOOL_WORK.has(category)) return
  const toolKey = toolOf(category, outcome)
  // The category says enough: the user's words are not needed there.
  if (toolKey) void choices.recordVibeIntent({ intent: category, category, toolKey, ok: true })
}
