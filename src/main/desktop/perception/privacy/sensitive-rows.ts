import type { Rectangle } from '../../../../platform/screen.ts'
import { type Frame, grown, validFrame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { SENSITIVE_VALUE_SHAPE } from '../../../../shared/redaction/redact.ts'
import { maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { isPasswordField, mayKeepContent } from '../../../../shared/safety/password-fields.ts'
import type { Size } from '../images/size.ts'

const REDACT_PAD_PX = 4
const FIELD_TAG = /^(?:ax)?(?:textfield|textarea|textbox|combobox|edit|input)$/i
/** Besides the labels of passwords. */
const SENSITIVE_LABEL =
  /\b(?:pin|cvv|cvc|ssn|iban|otp|secret|token)\b|\b(?:card|account|routing|social security) number|\b(?:security|verification|one-time|recovery) code|\b(?:api|private|recovery) key|\b(?:seed|recovery) phrase/i

export type ScreenRow = Partial<
  Pick<GuideElement, 'tag' | 'label' | 'value' | 'bbox' | 'role' | 'ax' | 'target'>
>

export const isSecureRow = ({ tag, role, ax = {} }: ScreenRow): boolean =>
  isPasswordField({ tag, role }) || isPasswordField(ax)

/** Whether the last digit is the check digit of the others, as on every payment card. Parcels have other numbers. */
function hasCheckDigit(digits: string): boolean {
  const sum = [...digits].reverse().reduce((total, digit, place) => {
    const value = Number(digit) * (place % 2 === 0 ? 1 : 2)
    return total + (value > 9 ? value - 9 : value)
  }, 0)
  return sum % 10 === 0
}

/** The label of such a field may be in any language. */
function isCardNumber(value = ''): boolean {
  const digits = value.replace(/[\s-]/g, '')
  return /^\d+$/.test(digits) && SENSITIVE_VALUE_SHAPE.test(value) && hasCheckDigit(digits)
}

/** A field whose content must never be stored or pictured. */
export const isSensitiveRow = (row: ScreenRow): boolean =>
  isSecureRow(row) ||
  (FIELD_TAG.test(row.tag ?? '') &&
    (!mayKeepContent(row) || SENSITIVE_LABEL.test(row.label ?? '') || isCardNumber(row.value)))

export const hasUnplaceableSensitiveRow = (rows: readonly ScreenRow[]): boolean =>
  rows.some((row) => isSensitiveRow(row) && !validFrame(row.bbox))

/** Whether a key or password can be read outside the fields that are blacked out. */
export function showsSecrets(rows: readonly ScreenRow[]): boolean {
  // Row by row: in one text, the line after a "Password" caption would count as the password.
  return rows.some((row) => {
    const text = [row.label, row.value].filter(Boolean).join(' ')
    return !isSensitiveRow(row) && maskScreenSecrets(text) !== text
  })
}

/**
 * The sensitive rows and the `areas` in pixels of an image that shows `covered`. Null when one can't be
 * placed, in which case the image must not be used.
 */
export function redactionRects(
  rows: readonly ScreenRow[],
  covered: Rectangle | undefined,
  image: Size,
  areas: readonly Frame[] = [],
): Frame[] | null {
  const sensitive = rows.filter(isSensitiveRow)
  if (sensitive.length + areas.length === 0) return []
  if (!covered || hasUnplaceableSensitiveRow(sensitive)) return null
  const [sx, sy] = [image.width / covered.width, image.height / covered.height]
  if (![sx, sy].every((scale) => Number.isFinite(scale) && scale > 0)) return null
  const inPixels = ({ x, y, w, h }: Frame) => ({
    x: (x - covered.x) * sx,
    y: (y - covered.y) * sy,
    w: w * sx,
    h: h * sy,
  })
  return [...sensitive.map(({ bbox }) => grown(inPixels(bbox!), REDACT_PAD_PX)), ...areas.map(inPixels)]
}
