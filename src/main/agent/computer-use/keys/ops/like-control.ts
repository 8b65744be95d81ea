import { AX_TEXT_TAGS } from '../../../../../shared/desktop/guide-element.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import type { KeysRun } from '../run.ts'
import { isField, type KeysElement } from '../selectors.ts'

/** Whether the control comes after the field with this text, as the button of its form does. True if no field has it. */
export function comesAfterField(control: KeysElement, text: string, rows: readonly KeysElement[]): boolean {
  const line = oneLine(text)
  // The rows hold only the start of a long text.
  const field = rows.findIndex(({ value }) => value && line.startsWith(oneLine(value)))
  return field < rows.indexOf(control)
}

/**
 * Whether the page has a second field or box of this name, as where each of several bills has its own "Amount". The fields of
 * a card form may all lack a name, so one without counts only if a button like the control stands between the two.
 */
export function repeatsForm(control: KeysElement, name = '', rows: readonly KeysElement[]): boolean {
  const isLikeField = ({ tag, label, target, ax }: KeysElement) =>
    (isField({ tag }) || /^(?:stepper|checkbox|switch)$/.test(tag)) &&
    label === name &&
    !!target?.document &&
    !ax?.blocked
  const [first, last] = [rows.findIndex(isLikeField), rows.findLastIndex(isLikeField)]
  const isLikeButton = ({ tag, label }: KeysElement) => tag === control.tag && label === control.label
  return first < last && (name !== '' || rows.slice(first, last).some(isLikeButton))
}

/** Whether a page's dialog lies over the control: then it also covers what stands at the top of the page. */
async function isBehindDialog({ deps }: KeysRun, control: KeysElement, rows: readonly KeysElement[]) {
  const isCovered = (each: KeysElement) => deps.desktop.isCovered(each, { label_has: each.label })
  const [top] = rows
    .filter(
      ({ tag, label, target }) => target?.document && label && tag !== 'webarea' && !AX_TEXT_TAGS.has(tag),
    )
    .sort((one, other) => one.bbox.y - other.bbox.y)
  return !!top && (await isCovered(control)) && isCovered(top)
}

/**
 * Whether the page has another control with the same label, which may be scrolled out of view. `rows` are the elements in
 * view. False in other windows, and where the whole page can't be read.
 */
export async function hasLikeControl(
  run: KeysRun,
  element: KeysElement,
  rows: readonly KeysElement[],
): Promise<boolean> {
  const { label, tag, target } = element
  if (!target?.document) return false
  const isLike = (each: KeysElement) =>
    each.label === label && each.tag === tag && !!each.target?.document && !each.ax?.blocked
  const all = (await run.deps.desktop.elements({ scrolled: true })) ?? []
  if (all.filter(isLike).length < 2) return false
  const inView = rows.find((each) => isLike(each) && each.target?.id !== target.id)
  return !inView || !(await isBehindDialog(run, inView, rows))
}
