import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { comparableText, isCalled, labelMatch } from '../../../../shared/desktop/label-match.ts'
import { isOtherThanBar } from '../../../safety/gate/facts/address-bar.ts'
import { controlName } from './control-name.ts'
import type { KeysMatch } from './grammar/records.ts'

const LINK_FALLBACK_TAGS = ['button', 'menuitem', 'tab', 'row']
const TOGGLE_TAGS = ['checkbox', 'switch', 'toggle', 'radiobutton', 'radio']
const INPUT_TAGS = ['textfield', 'textarea', 'searchfield', 'combobox', 'textbox', 'searchbox']
const ACTION_CLICK_TAGS = ['button', 'menubutton', 'popupbutton', 'menuitem']

export type KeysElement = Pick<
  GuideElement,
  'tag' | 'label' | 'value' | 'bbox' | 'inViewport' | 'ax' | 'target'
>

const roleTag = (role = ''): string =>
  role
    .toLowerCase()
    .replace(/[\s_-]/g, '')
    .replace(/^ax/, '')

export const containsText = (text = '', part = ''): boolean =>
  comparableText(text).includes(comparableText(part))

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

/** Whether the element is a field for text. */
export const isField = ({ tag }: Pick<KeysElement, 'tag'>): boolean => INPUT_TAGS.includes(roleTag(tag))

const PRESSED_TAGS = ['link', ...ACTION_CLICK_TAGS]
const CONTROL_TAGS = [...new Set([...PRESSED_TAGS, ...LINK_FALLBACK_TAGS, ...TOGGLE_TAGS, ...INPUT_TAGS])]

/** The tags that fit the role asked for or, without one, those of controls like the one found. */
function similarTags(role: string | undefined, found: string): readonly string[] {
  if (!role && PRESSED_TAGS.includes(roleTag(found))) return PRESSED_TAGS
  return CONTROL_TAGS.filter((tag) => isCompatibleRoleFallback(role ?? found, tag))
}

/** "textbox" and "textfield" name the same role, but a button is no link. */
const isSameRole = (one: string | undefined, other: string): boolean => {
  const tags = [one, other].map(roleTag)
  return (
    tags[0] === tags[1] || [TOGGLE_TAGS, INPUT_TAGS].some((names) => tags.every((tag) => names.includes(tag)))
  )
}

/**
 * The tags among which another control may be the one that the selector names, such as the link "Basket" where "Add a mug
 * to the basket" was found. Empty when the found element is surely meant: models shorten labels at their end.
 */
export function tagsOfOthers(
  { label, tag }: KeysElement,
  { label_has = '', role }: KeysMatch,
): readonly string[] {
  const name = controlName(label, label_has)
  const rating = labelMatch(name, label_has)
  const isDoubtful =
    rating === 1 || (rating === 2 && !!role && !isSameRole(role, tag) && !isCalled(name, label_has))
  const tags = similarTags(role, tag)
  if (isDoubtful) return tags
  // An icon font's sign may mean "remove", as on the button beside the link of an item.
  const hasIcon = /\p{Co}/u.test(label.slice(0, label.lastIndexOf(name)))
  return hasIcon ? tags.filter((other) => !isSameRole(tag, other)) : []
}

/** They are often called after the one control in them, which need not lie in their middle. */
const AROUND_CONTROLS = /^(?:cell|gridcell|row|group|listitem|generic)$/

/** Whether the text only names a field, which may still be below the visible part of the page. */
const isCaption = ({ tag, label }: KeysElement, found: readonly KeysElement[]): boolean =>
  /^(?:static)?text$/.test(roleTag(tag)) &&
  found.some(
    (other) =>
      INPUT_TAGS.includes(roleTag(other.tag)) && comparableText(other.label) === comparableText(label),
  )

/**
 * Prefers a page's field to the browser's field for addresses, then an element that is in view, then a control to a text,
 * then the best label, then the exact role, then a control to what lies around it, to the page itself and to the open tab,
 * which may be called like a button of the page.
 */
export function pickElement(elements: readonly KeysElement[], match: KeysMatch): KeysElement | undefined {
  const { label_has = '' } = match
  const rank = ({ inViewport, label, tag, target, ax }: KeysElement) =>
    -32 * Number(isOtherThanBar({ label, target }, label_has)) +
    16 * Number(inViewport) +
    8 * Number(!/^(?:static)?text$|^heading$/.test(roleTag(tag))) +
    2 * labelMatch(label, label_has) +
    Number(roleTag(tag) === roleTag(match.role)) +
    0.5 *
      Number(
        !AROUND_CONTROLS.test(roleTag(tag)) && tag !== 'webarea' && !(roleTag(tag) === 'tab' && ax?.selected),
      )
  return elements
    .filter(({ ax }) => !ax?.blocked && !ax?.elsewhere)
    .filter(({ tag }) => isCompatibleRoleFallback(match.role, tag))
    .filter(
      ({ label, value }) =>
        (!label_has || labelMatch(label, label_has) > 0) && containsText(value, match.value_has),
    )
    .filter((element, _, found) => !isCaption(element, found))
    .sort((a, b) => rank(b) - rank(a))[0]
}

interface Hit {
  ok?: boolean
  tag?: string
  role?: string
  label?: string
  title?: string
  value?: string
  /** In square points. */
  area?: number
  /** The elements around it, the innermost first. */
  around?: readonly { tag: string; label: string }[]
}

/**
 * Tests that what lies under the pointer is the element that the selector names, or the caption in it. `area` is that of
 * the element, in square points.
 */
export function verifyHitMatchesSelector(
  hit: Hit | null,
  match?: KeysMatch,
  area = Number.POSITIVE_INFINITY,
): { ok: true } | { ok: false; reason: 'occluded' | 'action_mismatch' } {
  if (!match) return { ok: true }
  if (!hit || hit.ok === false) return { ok: false, reason: 'occluded' }
  const tag = (hit.tag || hit.role)?.trim()
  const text = [hit.label, hit.title, hit.value].join(' ').trim()
  // A larger element without a text is not in the one that was meant, but behind or over it, such as a toolbar.
  if (!text && (hit.area ?? 0) > 2 * area) return { ok: false, reason: 'occluded' }
  // macOS returns the innermost element, such as the text in a row.
  const isContent = /^(?:(?:static)?text|image)$/.test(roleTag(tag))
  const fitsRole = !tag || isContent || isCompatibleRoleFallback(match.role, tag)
  const fitsLabel = !match.label_has || labelMatch(text, match.label_has) > 0
  const fitsText = !text || (fitsLabel && containsText(text, match.value_has))
  if (fitsRole && fitsText) return { ok: true }
  // A link may be called otherwise than its visible text.
  const [control] = isContent
    ? (hit.around ?? []).filter((each) => !AROUND_CONTROLS.test(roleTag(each.tag)))
    : []
  return control ? verifyHitMatchesSelector(control, match) : { ok: false, reason: 'action_mismatch' }
}
