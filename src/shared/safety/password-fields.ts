/** What an application, a browser or a web page says about a field. Each source knows only some of it. */
export interface FieldFacts {
  tag?: string
  role?: string
  subrole?: string
  /** The type of a web page's input. */
  inputType?: string
  /** The `autocomplete` attribute of a web page's input. */
  autofill?: string
  label?: string
}

const PASSWORD_KIND = /secure|password/i
const PASSWORD_LABEL = /pass(?:word|wd|code|phrase)/i
const CODE_LABEL = /pass|pin|secret|token|otp/i

/** Whether a tag, a role, a subrole or an input's type belongs to a password field. */
export const isPasswordKind = (kind = ''): boolean => PASSWORD_KIND.test(kind)

/** A one-time code can also be a ticket's or a voucher's, so its label decides. */
const asksForPassword = (autofill: string, label = ''): boolean =>
  /password/i.test(autofill) || (/\bone-time-code\b/i.test(autofill) && CODE_LABEL.test(label))

/**
 * Whether the field takes a password: Jarn types nothing there and never reads it. macOS marks such a field by its
 * subrole, browsers by its role, and web pages by its type or by what they let the browser fill in.
 */
export const isPasswordField = ({ tag, role, subrole, inputType, autofill, label }: FieldFacts): boolean =>
  isPasswordKind(tag) ||
  isPasswordKind(role) ||
  isPasswordKind(subrole) ||
  isPasswordKind(inputType) ||
  (!!autofill && asksForPassword(autofill, label))

/** Whether the field's content may be stored, pictured or sent. Some apps mark a password field only by its label. */
export const mayKeepContent = (field: FieldFacts): boolean =>
  !isPasswordField(field) && !PASSWORD_LABEL.test(field.label ?? '')
