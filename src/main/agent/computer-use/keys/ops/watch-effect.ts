/** What shows that an input worked when the plan expects nothing of it. */
import { comparableText } from '../../../../../shared/desktop/label-match.ts'
import { toggleStateOf } from '../../../../desktop/accessibility/row-state.ts'
import { type ExpectResult, type FocusedField, POLL_MS } from '../read-back.ts'
import type { KeysRun } from '../run.ts'
import { containsText, type KeysElement } from '../selectors.ts'

const VIEW_CHANGE_WAIT_MS = 3000
const EFFECT_WAIT_MS = 1500
/** Chats break long messages and link their addresses, so only the opening is looked for. */
const OPENING_MAX = 60

async function poll(
  { deps, options }: KeysRun,
  ms: number,
  seen: () => Promise<string | undefined>,
): Promise<ExpectResult | undefined> {
  for (const deadline = deps.now() + ms; ; await deps.sleep(POLL_MS, options.signal)) {
    const observed = await seen()
    if (observed) return { pass: true, observed }
    if (deps.now() >= deadline || options.signal.aborted) return undefined
  }
}

export async function readView({ deps: { desktop } }: KeysRun) {
  const [title, rows] = await Promise.all([desktop.title(), desktop.elements()])
  return { title, rows: rows && JSON.stringify(rows.map(({ tag, label, value }) => [tag, label, value])) }
}

/** The planner cannot know what a link or a row will show, so any change of the view shows that it worked. */
export const viewChange = (run: KeysRun, old: Awaited<ReturnType<typeof readView>>) =>
  poll(run, VIEW_CHANGE_WAIT_MS, async () => {
    const { title, rows } = await readView(run)
    if (title && old.title && title !== old.title) return `the window now shows "${title}"`
    return rows && old.rows && rows !== old.rows ? 'the window shows something else' : undefined
  })

/** A message that was sent has left its field and stands in the conversation, where it may be another field's value. */
export async function messageShown(run: KeysRun, field: FocusedField): Promise<ExpectResult | undefined> {
  const { desktop } = run.deps
  const opening = (field.value ?? '').trim().split('\n', 1)[0]!.slice(0, OPENING_MAX)
  if (!comparableText(opening)) return undefined
  const holds = (text?: string) => containsText(text, opening)
  return poll(run, EFFECT_WAIT_MS, async () => {
    const [focused, rows] = await Promise.all([desktop.focused(), desktop.elements()])
    const isField = ({ label }: KeysElement) => label === (field.label ?? '')
    const stays = holds(focused?.value) || rows?.some((row) => isField(row) && holds(row.value))
    const isShown = rows?.some((row) => holds(row.label) || (!isField(row) && holds(row.value)))
    return isShown && !stays ? 'the message stands in the conversation' : undefined
  })
}

/** The switch that was pressed is now on or off. Undefined at once for an element that is no switch. */
export async function toggleChange(run: KeysRun, old: KeysElement): Promise<ExpectResult | undefined> {
  if (!toggleStateOf(old)) return undefined
  return poll(run, EFFECT_WAIT_MS, async () => {
    const rows = (await run.deps.desktop.elements()) ?? []
    const [row, ...others] = rows.filter(({ tag, label }) => tag === old.tag && label === old.label)
    if (!row || others.length > 0 || !toggleStateOf(row) || row.value === old.value) return undefined
    return `"${old.label}" is now ${row.value === '1' ? 'on' : 'off'}`
  })
}
