import { writeChannel } from '../kernel/attribute-channel.ts'

const CONTROLS =
  'input:not([type="hidden"]), select, textarea, [role="radiogroup"], [role="slider"], [role="switch"], [role="checkbox"], [data-slot="date-input"], [data-slot="slider"][role="group"]'
const FIELD = '[data-slot="field"]'

type Labelable = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement | HTMLButtonElement

const isLabelable = (el: Element): el is Labelable => el.matches('input, select, textarea, button')

const isOwn = (root: Element) => (el: Element) => el.closest(FIELD) === root

/** The control that a field is for: the first in it, and a button only when there is no other. */
export const findControl = (root: HTMLElement): HTMLElement | undefined =>
  [...root.querySelectorAll<HTMLElement>(CONTROLS), ...root.querySelectorAll<HTMLElement>('button')].find(
    isOwn(root),
  )

/** The native controls of a field that take part in validation. */
export const validatedControls = (root: HTMLElement): Labelable[] =>
  [...root.querySelectorAll('input, select, textarea, button')].filter(isOwn(root)).filter(isLabelable)

/** A button without a role is named by its own text, which stays part of its name. */
const isNamedByContent = (el: HTMLElement) => el instanceof HTMLButtonElement && !el.role

export const takesNativeLabel = (el: HTMLElement) => isLabelable(el) && !isNamedByContent(el)

/** Does what a click on a native label does, for controls that a native label can't reach. */
export function activateControl(control: HTMLElement) {
  if (control.matches('button, [role="switch"], [role="checkbox"], [type="checkbox"], [type="radio"]'))
    control.click()
  else if (control.matches('[role="radiogroup"], [role="group"]'))
    control.querySelector<HTMLElement>('[tabindex="0"], input')?.focus()
  else control.focus()
}

export interface ControlDescription {
  id: string
  name?: string | undefined
  isDisabled: boolean
  isInvalid: boolean
  labels: string[]
  /** Ids of descriptions and errors. */
  descriptions: string[]
  /** What every part of the field shows to style sheets. */
  dataAttributes: Record<string, string | undefined>
}

/** The descriptions that a field added to a control, beside the author's own. */
const added = new WeakMap<Element, string[]>()

/** Names and describes a control, and leaves what its author wrote. */
export function describeControl(control: HTMLElement, described: ControlDescription) {
  const { id, name, isDisabled, isInvalid, labels, descriptions, dataAttributes } = described
  writeChannel(control, { id }, 'field-id')
  const names = isNamedByContent(control) && labels.length > 0 ? [...labels, control.id] : labels
  writeChannel(
    control,
    {
      ...dataAttributes,
      name: isLabelable(control) ? name : undefined,
      disabled: isDisabled && isLabelable(control) ? '' : undefined,
      'aria-labelledby': control.ariaLabel ? undefined : names.join(' ') || undefined,
      'aria-invalid': isInvalid ? 'true' : undefined,
    },
    'field',
  )
  const ours = added.get(control) ?? []
  const present = control.getAttribute('aria-describedby')?.split(' ') ?? []
  const all = [...present.filter((each) => !ours.includes(each)), ...descriptions]
  added.set(control, descriptions)
  if (all.join(' ') === present.join(' ')) return
  if (all.length > 0) control.setAttribute('aria-describedby', all.join(' '))
  else control.removeAttribute('aria-describedby')
}
