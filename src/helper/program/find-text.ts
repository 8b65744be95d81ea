import { CONTROL_LABEL_MAX } from '../../shared/desktop/guide-element.ts'
import { isCalled } from '../../shared/desktop/label-match.ts'
import { cutCharsSafe } from '../../shared/util/cut-text.ts'
import { oneLine } from '../../shared/util/one-line.ts'
import { numbersOf, Refusal, readOptions } from './commands/command.ts'

interface Named {
  label: string
  tag?: string | undefined
  /** The address of the page that holds it. */
  document?: string | undefined
}

/** What to scroll to: any element with the text or, with `kinds`, only one of these tags that is called so. */
export interface WantedText {
  /** In lower case. */
  text: string
  kinds?: readonly string[] | undefined
  /** The label of a field of the same form. */
  beside?: string | undefined
}

const WEB_PAGE = /^(?:https?|file):/

/** Reads the arguments of `scrollto`. */
export function wantedTextOf([pid, text = '', ...flags]: readonly string[]): WantedText & { pid: number } {
  const wanted = text.trim().toLowerCase()
  if (!wanted) throw new Refusal('usage')
  const { kinds, beside } = readOptions(flags).options
  return { pid: numbersOf([pid])[0]!, text: wanted, kinds: kinds?.split(','), beside }
}

/** Returns whether no button and no link lies between an element and the field with the label, by their places. */
function besideField(elements: readonly Named[], label: string, kinds: readonly string[] = []) {
  const isField = (each: Named) =>
    kinds.includes(each.tag ?? '') && cutCharsSafe(oneLine(each.label), CONTROL_LABEL_MAX) === label
  const fields = elements.flatMap((each, place) => (isField(each) ? [place] : []))
  const endsForm = ({ tag }: Named) => tag === 'button' || tag === 'link'
  const isNear = (one: number, other: number) =>
    !elements.slice(Math.min(one, other), Math.max(one, other)).some(endsForm)
  return (place: number) => fields.length > 0 && fields.every((field) => isNear(place, field))
}

/**
 * Finds the element to scroll to, in a list that has the order of the window. Elements of a web page come first: the browser's address field can have the name of a
 * form's field.
 */
export function findText<Element extends Named>(
  elements: readonly Element[],
  { text, kinds, beside }: WantedText,
): { found: Element; exact: boolean } | undefined {
  const fits = ({ label, tag = '' }: Element) =>
    kinds ? kinds.includes(tag) && isCalled(label, text) : label.toLowerCase().includes(text)
  const isNear = beside === undefined ? () => true : besideField(elements, beside, kinds)
  const fitting = elements.filter((each, place) => fits(each) && isNear(place))
  const inPage = fitting.filter(({ document = '' }) => WEB_PAGE.test(document))
  for (const rows of [inPage, fitting]) {
    const exact = rows.find(({ label }) => label.trim().toLowerCase() === text)
    const found = exact ?? rows[0]
    if (found) return { found, exact: exact !== undefined }
  }
  return undefined
}
