import type { GuideElement } from '../../../shared/desktop/guide-element.ts'
import { scrubVerdictString } from '../../../shared/redaction/redact.ts'
import { asObject } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'

const ROLE_MAX = 40
/** Only this much of a label is searched for secrets. */
const LABEL_READ_MAX = 400
const CLICK_RECEIPT_LABEL_MAX = 120

/** The element that a click hit, in a form that may be recorded. */
export interface ClickReceipt {
  /** In lower case: "axbutton". */
  role: string
  label: string
}

/** Undefined for what has no role. */
export function clickReceiptFrom(raw: unknown): ClickReceipt | undefined {
  const { role, label } = asObject(raw) ?? {}
  if (typeof role !== 'string') return undefined
  const word = role
    .toLowerCase()
    .replace(/[^a-z\d_-]/g, '')
    .slice(0, ROLE_MAX)
  const line = typeof label === 'string' ? oneLine(label, LABEL_READ_MAX) : ''
  return word ? { role: word, label: scrubVerdictString(line).slice(0, CLICK_RECEIPT_LABEL_MAX) } : undefined
}

/** The receipt of an element that was seen before it was acted on. */
export function clickReceiptFromRow(element: GuideElement | undefined): ClickReceipt | undefined {
  return (
    element &&
    clickReceiptFrom({ role: element.ax?.role ?? element.role ?? element.tag, label: element.label })
  )
}
