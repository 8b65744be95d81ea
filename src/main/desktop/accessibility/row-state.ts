/*
 * Turns a guide element into the state shown to the model. Texts and secret fields are refused
 * first; then the value is read as a toggle code or kept as plain text, and the accessibility
 * facts are laid over it.
 */
import { AX_STATE_KEYS_MAX, pctOf } from '../../../shared/desktop/accessibility-view.ts'
import { AX_TEXT_TAGS, type AxRowState, type GuideElement } from '../../../shared/desktop/guide-element.ts'
import { modelValue } from '../../../shared/desktop/model-value.ts'
import { mayKeepContent } from '../../../shared/safety/password-fields.ts'
import { presentFields } from '../../../shared/util/present.ts'

const TOGGLE_TAGS = ['checkbox', 'switch', 'toggle', 'button']

type Row = Pick<GuideElement, 'tag' | 'label' | 'value' | 'ax'>

export const isSecretElement = ({ tag, label, ax }: Row): boolean =>
  !mayKeepContent({ tag, label, subrole: ax?.subrole })

/** What a toggle's value "0", "1" or "2" means; undefined for any other row. */
export function toggleStateOf({
  tag,
  value = '',
}: Row): Pick<AxRowState, 'checked' | 'selected'> | undefined {
  const code = value.trim()
  if (!/^[012]$/.test(code)) return undefined
  // An unselected radio gives an empty object rather than undefined, so the `??` in axRowStateOf
  // doesn't fall back to showing "0" as its value.
  if (tag === 'radio') return code === '1' ? { selected: true } : {}
  return TOGGLE_TAGS.includes(tag) ? { checked: code === '2' ? 'mixed' : code === '1' } : undefined
}

/** A row's state as the model may see it. Texts and password fields have none. */
export function axRowStateOf(row: Row): AxRowState | undefined {
  if (AX_TEXT_TAGS.has(row.tag) || isSecretElement(row)) return undefined
  const { checked, selected, expanded, scroll, keys = '', blocked } = row.ax ?? {}
  // `||` also turns 0 into undefined, so an unscrolled axis is left out.
  const [v, h] = [pctOf(scroll?.v) || undefined, pctOf(scroll?.h) || undefined]
  // Later spreads win: value "1" with `checked: false` ends as false.
  const state: AxRowState = {
    ...(toggleStateOf(row) ?? presentFields({ value: modelValue(row) })),
    ...(checked !== undefined && { checked }),
    ...presentFields({
      selected,
      expanded,
      blocked,
      scroll: !!(v ?? h) && presentFields({ v, h }),
      keys: keys.replace(/[^!-~]|[()"]/g, '').slice(0, AX_STATE_KEYS_MAX),
    }),
  }
  return Object.keys(state).length > 0 ? state : undefined
}
