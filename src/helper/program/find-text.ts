import { isCalled } from '../../shared/desktop/label-match.ts'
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
}

const WEB_PAGE = /^(?:https?|file):/

/** Reads the arguments of `scrollto`. */
export function wantedTextOf([pid, text = '', ...flags]: readonly string[]): WantedText & { pid: number } {
  const wanted = text.trim().toLowerCase()
  if (!wanted) throw new Refusal('usage')
  return {
    pid: numbersOf([pid])[0]!,
    text: wanted,
    kinds: readOptions(flags).options.kinds?.split(','),
  }
}

/**
 * Finds the element to scroll to. Elements of a web page come first: the browser's address field can have the name of a
 * form's field.
 */
export function findText<Element extends Named>(
  elements: readonly Element[],
  { text, kinds }: WantedText,
): { found: Element; exact: boolean } | undefined {
  const fits = ({ label, tag = '' }: Element) =>
    kinds ? kinds.includes(tag) && isCalled(label, text) : label.toLowerCase().includes(text)
  const fitting = elements.filter(fits)
  const inPage = fitting.filter(({ document = '' }) => WEB_PAGE.test(document))
  for (const rows of [inPage, fitting]) {
    const exact = rows.find(({ label }) => label.trim().toLowerCase() === text)
    const found = exact ?? rows[0]
    if (found) return { found, exact: exact !== undefined }
  }
  return undefined
}
