import { isUseCaseId, type UseCaseId } from '../../../../shared/backend/use-cases.ts'
import { STARTER_TASKS, type StarterChip } from '../../../../shared/setup/starter-tasks.ts'

export interface PayoffChip {
  /** "context" for a chip that is built from what is open on the user's machine. */
  kind: 'context' | 'starter'
  chip: StarterChip
}

/** Always offered last. */
const LAST = 'tidy_downloads'
const FALLBACK = ['research_brief', 'build_site', 'best_price']
const MAX_CHIPS = 4
const NEED_THE_SCREEN = ['explain_screen', 'sheet_fix']

const ICP_STARTER_TASK_ORDER: Record<UseCaseId, readonly string[]> = {
  school: ['study_plan', 'research_brief', 'explain_screen', LAST],
  work: ['sheet_fix', 'competitor_table', 'find_leads', 'research_brief', LAST],
  building: ['build_site', 'competitor_table', 'find_leads', 'research_brief'],
  everyday: ['best_price', 'explain_screen', 'research_brief', LAST],
}

const starter = (id: string): PayoffChip[] =>
  STARTER_TASKS.filter((chip) => chip.id === id).map((chip) => ({ kind: 'starter', chip }))
const context = (chip: StarterChip): PayoffChip => ({ kind: 'context', chip })

/**
 * The tasks to offer at the end of setup: first those that fit what is open, then those that fit the use case. Without the
 * permissions to read the screen, only those that work without it.
 */
export function buildPayoffChips(
  openNow: readonly StarterChip[],
  useCase: unknown,
  readsScreen: boolean,
): PayoffChip[] {
  const contextChips = readsScreen ? openNow : []
  if (!isUseCaseId(useCase)) {
    const fallback = contextChips.length < 2 ? FALLBACK : []
    return [...contextChips.slice(0, 3).map(context), ...[...fallback, LAST].flatMap(starter)]
  }
  const isNew = ({ id }: StarterChip, at: number) =>
    id !== '' && contextChips.findIndex((chip) => chip.id === id) === at
  const open = contextChips.filter(isNew).slice(0, 2).map(context)
  const taken = new Set(open.map(({ chip }) => chip.id))
  const order = ICP_STARTER_TASK_ORDER[useCase].filter((id) => readsScreen || !NEED_THE_SCREEN.includes(id))
  const last = order.includes(LAST) && !taken.has(LAST) ? starter(LAST) : []
  const fitting = order.filter((id) => id !== LAST && !taken.has(id)).flatMap(starter)
  return [...open, ...fitting.slice(0, MAX_CHIPS - last.length - open.length), ...last]
}
