import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { KeysMatch } from './grammar/records.ts'

const LINK_FALLBACK_TAGS = ['button', 'menuitem', 'tab', 'row']
const TOGGLE_TAGS = ['checkbox', 'switch', 'toggle', 'radiobutton', 'radio']
const INPUT_TAGS = ['textfield', 'textarea', 'searchfield', 'combobox', 'textbox', 'searchbox']
const ACTION_CLICK_TAGS = ['button', 'menubutton', 'popupbutton', 'menuitem']

export type KeysElement = Pick<GuideElement, 'tag' | 'label' | 'value' | 'bbox' | 'inViewport' | 'ax'>

const roleTag = (role = ''): string =>
  role
    .toLowerCase()
    .replace(/[\s_-]/g, '')
    .replace(/^ax/, '')

const comparable = (text = '') => oneLine(text).toLowerCase()
export const containsText = (text: string | undefined, part = ''): boolean =>
  comparable(text).includes(comparable(part))

export function isCompatibleRoleFallback(
  requestedRole: string | undefined,
  candidateTag: string | undefined,
): boolean {
  const [wanted, tag] = [roleTag(requestedRole), roleTag(candidateTag)]
  if (!wanted || wanted === tag) return true
  if (wanted === 'link') return LINK_FALLBACK_TAGS.includes(tag)
  return [TOGGLE_TAGS, INPUT_TAGS, ACTION_CLICK_TAGS].some(
    (family) => family.includes(wanted) && family.includes(tag),
  )
}

/** Prefers an element that is in view, then a control to a text, then an exact label, then the exact role. */
export function pickElement(elements: readonly KeysElement[], match: KeysMatch): KeysElement | undefined {
  const rank = ({ inViewport, label, tag }: KeysElement) =>
    8 * Number(inViewport) +
    4 * Number(!/^(?:static)?text$|^heading$/.test(roleTag(tag))) +
    2 * Number(comparable(label) === comparable(match.label_has)) +
    Number(roleTag(tag) === roleTag(match.role))
  return elements
    .filter(({ ax }) => !ax?.blocked && !ax?.elsewhere)
    .filter(({ tag }) => isCompatibleRoleFallback(match.role, tag))
    .filter(
      ({ label, value }) => containsText(label, match.label_has) && containsText(value, match.value_has),
    )
    .sort((a, b) => rank(b) - rank(a))[0]
}

/** Tests that what lies under the pointer is the element that the selector names. */
export function verifyHitMatchesSelector(
  hit: { ok?: boolean; tag?: string; role?: string; label?: string; title?: string; value?: string } | null,
  match?: KeysMatch,
): { ok: true } | { ok: false; reason: 'occluded' | 'action_mismatch' } {
  if (!match) return { ok: true }
  if (!hit || hit.ok === false) return { ok: false, reason: 'occluded' }
  const tag = (hit.tag || hit.role)?.trim()
  const text = [hit.label, hit.title, hit.value].join(' ').trim()
  const fitsRole = !tag || isCompatibleRoleFallback(match.role, tag)
  const fitsText = !text || (containsText(text, match.label_has) && containsText(text, match.value_has))
  return fitsRole && fitsText ? { ok: true } : { ok: false, reason: 'action_mismatch' }
}
