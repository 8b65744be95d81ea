import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'

const ADDRESS_BAR =
  /^(?:address(?: bar| field| and search.*)?|(?:enter )?url|smart search field|search .*enter (?:an )?(?:address|web ?site name).*)$/i
/** "Address" is also what a form calls its field. */
const MEANS_BAR = /\b(?:bar|url|search)\b/i

type Row = Pick<GuideElement, 'label'> & Partial<Pick<GuideElement, 'target'>>

/** Whether the label is that of the browser's field for addresses. A page may have a field of the same name. */
export const isAddressLabel = (label = ''): boolean => ADDRESS_BAR.test(label.trim())

/** Whether a page has a field of that name, which belongs to the page's form. */
export const isInPage = (rows: readonly Row[], label = ''): boolean =>
  rows.some((row) => row.label === label && row.target?.document !== undefined)

/** Whether the row is the browser's own field for addresses, and the wanted label means another one. */
export const isOtherThanBar = ({ label, target }: Row, wanted: string): boolean =>
  !target?.document && isAddressLabel(label) && !MEANS_BAR.test(wanted)
