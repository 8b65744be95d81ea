import type { ElementAction, FoundElement } from './back.ts'
import { Refusal } from './commands/command.ts'

/** Chooses among the elements at a point, the innermost first, or throws a refusal. */
export type ChooseElement = (around: readonly FoundElement[]) => FoundElement

export const isPressable = ({ tag }: FoundElement): boolean => PRESSABLE.has(tag)

const PRESSABLE = new Set([
  ...['button', 'checkbox', 'disclosuretriangle', 'link', 'menubutton', 'menuitem'],
  ...['popupbutton', 'radio', 'switch', 'tab'],
])
const SELECTABLE = new Set(['row', 'tab', 'radio'])

const SUITS: Record<ElementAction['kind'], (found: FoundElement) => boolean> = {
  press: isPressable,
  focus: ({ editable, tag }) => editable || tag === 'combobox',
  select: ({ tag }) => SELECTABLE.has(tag),
  'set-value': ({ editable }) => editable,
  'scroll-to-visible': () => true,
  'show-menu': () => true,
}

/**
 * Returns a function that chooses the element which an action is meant for: the one that the caller names, or the
 * control around it. The innermost element at a point is often only a control's caption.
 */
export const meantFor =
  (kind: ElementAction['kind'], { tag, label = '' }: { tag?: string; label?: string } = {}): ChooseElement =>
  (around) => {
    const [innermost] = around
    if (!innermost) throw new Refusal('nothing-there')
    // Callers know only the beginning of a long name.
    const named = around.findIndex((each) => (!tag || each.tag === tag) && each.label.startsWith(label))
    if (named < 0) {
      const { role, label: found } = innermost
      const mismatch = tag && tag !== innermost.tag ? 'role' : 'label'
      throw new Refusal('target-mismatch', { mismatch, underlying: { role, label: found } })
    }
    return around.slice(named).find(SUITS[kind]) ?? around[named]!
  }
