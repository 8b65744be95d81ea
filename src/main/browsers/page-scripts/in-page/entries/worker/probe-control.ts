import type { ControlFacts, ControlQuery, ProbeReply } from '../../../contract.ts'
import {
  attributeOf,
  controlOf,
  editableText,
  inputTypeOf,
  isSecure,
  isTextField,
  labelOf,
  roleOf,
} from '../../dom/facts.ts'
import { descendants } from '../../dom/tree.ts'
import { findControl } from '../../find-control.ts'

/** A form begins with what it is about, and ends with the total beside its button. */
const CONTEXT_START = 400
const CONTEXT_END = 800
/** Less text than this seldom says what a button does. */
const CONTEXT_ENOUGH = 200
const DIALOG = 'dialog, [role=dialog], [role=alertdialog], [aria-modal=true]'
const SEARCH = 'search, [role=search]'
const SEARCH_FIELD =
  'input[type=search], [role=searchbox], input[name=q], input[name=s], [name*=search i], [name*=query i], [placeholder*=search i]'
/** A form with these does something with what its search field finds. */
const CHOICES = 'input[type=checkbox], [role=checkbox], [role=option], [contenteditable]'
const CARD_FIELD = /card.?num|cc.?num|cvv|cvc|csc/i
const CARD_FRAME = 'iframe[title*=card i], iframe[title*=payment i]'
/** Links that a framework turns into requests that change something. */
const ACTING_LINK = '[data-method], [data-turbo-method], [data-confirm], [hx-post], [hx-delete]'
const HINTS = ['id', 'class', 'name', 'data-action', 'data-icon', 'data-testid']
const HINT_MAX = 400

// biome-ignore lint/performance/useDomNodeTextContent: hidden text says nothing of the control.
const textOf = (element: Element) => (element as HTMLElement).innerText?.trim() ?? ''

/** The text of the dialog or form that holds the control, or of the smallest part of the page that says enough. */
function wordsAround(element: Element): string {
  const holder = element.closest(DIALOG) ?? element.closest('form')
  let part = holder ?? element.parentElement
  while (part?.parentElement && textOf(part).length < CONTEXT_ENOUGH && !part.matches(DIALOG))
    part = part.parentElement
  const text = part ? textOf(part) : ''
  if (text.length <= CONTEXT_START + CONTEXT_END) return text
  return `${text.slice(0, CONTEXT_START)}\n${text.slice(-CONTEXT_END)}`
}

const typeOf = (element: Element) =>
  element instanceof HTMLButtonElement ? element.type : inputTypeOf(element)

function takesCard(form: HTMLFormElement): boolean {
  const isCardField = (field: Element) =>
    /\bcc-(?:number|csc|exp)/.test(attributeOf(field, 'autocomplete') ?? '') ||
    (isTextField(field) && CARD_FIELD.test(`${field.name} ${field.id}`))
  return [...form.elements].some(isCardField) || form.querySelector(CARD_FRAME) !== null
}

/** Whether the form only searches. A dialog that shares something has a search field too. */
function isSearchForm(form: HTMLFormElement): boolean {
  const [only, ...others] = [...form.elements].filter(isTextField)
  return others.length === 0 && only?.matches(SEARCH_FIELD) === true && !form.querySelector(CHOICES)
}

function formOf(element: Element): ControlFacts['form'] {
  const form = (element as HTMLInputElement).form ?? element.closest('form')
  if (!(form instanceof HTMLFormElement)) return undefined
  const fields = [...form.elements]
  const submit = fields.find((each) => typeOf(each) === 'submit') ?? form.querySelector('input[type=image]')
  return {
    submit: submit ? labelOf(submit) : undefined,
    takesCard: takesCard(form),
    isSearch:
      element.closest(SEARCH) !== null ||
      form.closest(SEARCH) !== null ||
      isSearchForm(form) ||
      // Without a submit button, nothing but the search takes its Enter.
      (!submit && element.matches(SEARCH_FIELD)),
  }
}

/** The text that a person could have written into the element. Some editors are the body of a frame. */
function writtenIn(element: Element): string {
  if (isTextField(element)) return element.matches(SEARCH_FIELD) ? '' : element.value
  const editor = element instanceof HTMLIFrameElement ? element.contentDocument?.body : element
  // The body of a frame belongs to another window, whose classes are not this one's.
  return (editor as HTMLElement | null)?.isContentEditable ? editableText(editor as HTMLElement) : ''
}

function isFilled(): boolean {
  for (const [element] of descendants(document)) if (writtenIn(element).trim()) return true
  return false
}

/** The address of a link that opens another page and does nothing in this one. */
function leadsTo(element: Element): string | undefined {
  // A button inside a link does what the button says.
  if (!(element instanceof HTMLAnchorElement) || !/^https?:/.test(element.href)) return undefined
  if (attributeOf(element, 'role') === 'button' || element.matches(ACTING_LINK)) return undefined
  return element.href.split('#')[0] === location.href.split('#')[0] ? undefined : element.href
}

/** The names in the page's code, which say what an icon means. */
function hintOf(element: Element): string {
  const picture = element.querySelector('svg, i, img')
  const names = [element, picture].flatMap((part) => HINTS.map((name) => part?.getAttribute(name)))
  names.push(picture?.querySelector('use')?.getAttribute('href'))
  return names.filter(Boolean).join(' ').slice(0, HINT_MAX)
}

/** Describes a control for the judgement of what it would do. */
export default function probeControl(query: ControlQuery): ProbeReply {
  const found = findControl(query)
  if (!(found instanceof Element)) return found
  const element = controlOf(found)
  const label = labelOf(element)
  return {
    ok: true,
    label,
    role: roleOf(element),
    tag: element.localName,
    type: typeOf(element),
    hint: hintOf(element),
    context: wordsAround(element),
    leadsTo: leadsTo(element),
    form: formOf(element),
    isFilled: isFilled(),
    isPassword: isSecure(element, label),
  }
}
