import { axRowStateText } from '../../../shared/desktop/accessibility-view.ts'
import { centreInside } from '../../../shared/desktop/frame.ts'
import { AX_TEXT_TAGS, type GuideElement } from '../../../shared/desktop/guide-element.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { axRowStateOf } from './row-state.ts'

type Row = Pick<GuideElement, 'label' | 'tag' | 'value' | 'bbox' | 'ax'>

const FORM_FIELD = /field|box$|edit|input|popup|radio|slider|spin|stepper|switch|toggle/

/** An editor's document is the value of its text area. */
function pageLineOf({ tag, label, value = '' }: Row): string {
  if (AX_TEXT_TAGS.has(tag)) return label.trim()
  return tag === 'textarea' ? value.trim() : ''
}

export const pageLinesOf = (elements: readonly Row[]): string[] => elements.map(pageLineOf).filter(Boolean)

/** Without the links and cells between its texts, a list of products or a table makes no sense. */
const readingLineOf = (element: Row): string =>
  element.tag === 'link' || (element.tag === 'cell' && !element.value)
    ? element.label.trim()
    : pageLineOf(element)

/** The label of a form field or a table's cell with what is entered or chosen; empty for any other element. */
function fieldLineOf(element: Row): string {
  const isFilled = FORM_FIELD.test(element.tag) || (element.tag === 'cell' && !!element.value)
  const { value, checked, selected } = (isFilled && axRowStateOf(element)) || {}
  const state = axRowStateText({
    ...presentFields({ value, selected }),
    ...(checked !== undefined && { checked }),
  })
  return state && `${element.label.trim()}${state}`.trim()
}

export const fieldLinesOf = (elements: readonly Row[]): string[] => elements.map(fieldLineOf).filter(Boolean)

/** Whether the elements inside say the whole label, as a list row's cells do. They follow their container. */
function repeatsItsContent(element: Row, at: number, elements: readonly Row[]): boolean {
  const { label, value, bbox } = element
  let rest = value?.trim() || fieldLineOf(element) ? '' : label.trim()
  if (!rest) return false
  for (let next = at + 1; next < elements.length && centreInside(elements[next]!.bbox, bbox); next++) {
    rest = rest.replace(elements[next]!.label.trim(), () => '').trim()
    if (!rest) return true
  }
  return false
}

/** The window's page text, followed by its controls: each label once, with the value of a form field. */
export function windowTextOf(elements: readonly Row[], limit: number): string {
  const distinct = elements.filter((element, at) => !repeatsItsContent(element, at, elements))
  const page = distinct.map(readingLineOf).filter(Boolean)
  const inPage = new Set(page)
  const controls = distinct
    .filter(({ tag }) => tag !== 'menubar')
    .map((element) => fieldLineOf(element) || element.label.trim())
    .filter((line) => line && !inPage.has(line))
  return cutCharsSafe([...page, ...controls].join('\n'), limit)
}
