import type { ControlFacts, ControlQuery, ProbeReply } from '../../../contract.ts'
import { attributeOf, inputTypeOf, isSecure, labelOf, roleOf } from '../../dom/facts.ts'
import { findControl } from '../../find-control.ts'

const CONTEXT_MAX = 1200
/** Less text than this seldom says what a button does. */
const CONTEXT_ENOUGH = 200
const DIALOG = 'dialog, [role=dialog], [role=alertdialog], [aria-modal=true]'
const SEARCH = 'search, [role=search]'
const SEARCH_FIELD = 'input[type=search], [role=searchbox]'

// biome-ignore lint/performance/useDomNodeTextContent: hidden text says nothing of the control.
const textOf = (element: Element) => (element as HTMLElement).innerText?.trim() ?? ''

/** The text of the dialog or form that holds the control, or of the smallest part of the page that says enough. */
function wordsAround(element: Element): string {
  const holder = element.closest(DIALOG) ?? element.closest('form')
  let part = holder ?? element.parentElement
  while (part?.parentElement && textOf(part).length < CONTEXT_ENOUGH && !part.matches(DIALOG))
    part = part.parentElement
  return part ? textOf(part).slice(0, CONTEXT_MAX) : ''
}

const typeOf = (element: Element) =>
  element instanceof HTMLButtonElement ? element.type : inputTypeOf(element)

function formOf(element: Element): ControlFacts['form'] {
  const form = (element as HTMLInputElement).form ?? element.closest('form')
  if (!(form instanceof HTMLFormElement)) return undefined
  const fields = [...form.elements]
  const submit = fields.find((each) => typeOf(each) === 'submit') ?? form.querySelector('input[type=image]')
  return {
    submit: submit ? labelOf(submit) : undefined,
    takesCard: fields.some((field) =>
      /\bcc-(?:number|csc|exp)/.test(attributeOf(field, 'autocomplete') ?? ''),
    ),
    isSearch: form.closest(SEARCH) !== null || form.querySelector(`${SEARCH}, ${SEARCH_FIELD}`) !== null,
  }
}

/** The address of a link that opens another page and does nothing in this one. */
function leadsTo(element: Element): string | undefined {
  const link = element.closest('a')
  if (!link || !/^https?:/.test(link.href) || attributeOf(link, 'role') === 'button') return undefined
  return link.href.split('#')[0] === location.href.split('#')[0] ? undefined : link.href
}

/** Describes a control for the judgement of what it would do. */
export default function probeControl(query: ControlQuery): ProbeReply {
  const element = findControl(query)
  if (!(element instanceof Element)) return element
  const label = labelOf(element)
  return {
    ok: true,
    label,
    role: roleOf(element),
    tag: element.localName,
    type: typeOf(element),
    context: wordsAround(element),
    leadsTo: leadsTo(element),
    form: formOf(element),
    isPassword: isSecure(element, label),
  }
}
