import type { ElementAction, ElementActions, Elements, FoundElement } from '../../program/back.ts'
import {
  type Command,
  MAYBE_ACTED,
  pointOf,
  Refusal,
  readOptions,
  shows,
} from '../../program/commands/command.ts'
import { hitOf } from '../../program/commands/elements.ts'
import { isPressable } from '../../program/meant-element.ts'

const FOCUS_MS = 300

type Action = Exclude<ElementAction['kind'], 'set-value'>

/** What a plain click does to an element; undefined for those that leave the click to the element around them. */
function actionOf(found: FoundElement): Action | 'needs-pointer' | undefined {
  if (isPressable(found)) return 'press'
  const { tag } = found
  if (tag === 'row') return 'select'
  if (tag === 'combobox' || tag === 'textfield') return 'focus'
  // In a longer text, and on a slider, the place of the click matters.
  if (tag === 'textarea' || tag === 'slider' || tag === 'stepper') return 'needs-pointer'
  return undefined
}

/**
 * Clicks without the user's pointer, by what the click would do to the element. Refuses where it can't know that, and
 * Jarn then uses the pointer.
 */
export const createQuietClick =
  (elements: Elements, { act }: ElementActions): Command =>
  async ({ args, signal }) => {
    const { options, rest } = readOptions(args)
    const at = pointOf(rest)
    const kind = rest[2] ?? 'left'
    const around = options.mods ? [] : await elements.around(at)
    const [innermost] = around
    const hit = kind === 'right' ? innermost : around.find(actionOf)
    const action = hit && (kind === 'right' ? 'show-menu' : kind === 'left' && actionOf(hit))
    if (!hit || hit.tag === 'window' || !action || action === 'needs-pointer')
      throw new Refusal('pid-click-unsupported')

    const choose = (now: readonly FoundElement[]) => {
      const same = now.find(({ id }) => id === hit.id)
      if (!same) throw new Refusal('stale-target')
      return same
    }
    try {
      await act(at, { kind: action }, choose)
    } catch (error) {
      const { message } = error as Error
      // The app answers only when the menu is closed.
      const hasOpened = action === 'show-menu' && message === MAYBE_ACTED
      if (action === 'press' || message === 'disabled') throw error
      if (!hasOpened) throw new Refusal('pid-click-unsupported')
    }
    const hasFocus = async () => (await elements.focused())?.id === hit.id
    if (action === 'focus' && !(await shows(hasFocus, FOCUS_MS, signal)))
      throw new Refusal('pid-click-unsupported')
    const { pid, window: windowId } = hit
    return { ok: true, method: `ax-${action}`, pid, windowId, cursorMoved: false, hit: hitOf(hit) }
  }
