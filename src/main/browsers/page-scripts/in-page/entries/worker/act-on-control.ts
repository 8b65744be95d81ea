import type { ActReply, ControlAct } from '../../../contract.ts'
import { controlOf, isDisabled, labelOf, shownValue } from '../../dom/facts.ts'
import { fillField } from '../../dom/fill-field.ts'
import { chooseOption, press } from '../../dom/input.ts'
import { pressKey } from '../../dom/press-key.ts'
import { findControl } from '../../find-control.ts'

const refusal = (error: string): ActReply => ({ ok: false, error })

function click(element: Element): ActReply {
  if (element.matches('select')) return refusal('choose-by-typing')
  // A page may open no new tab without a real click.
  element.closest('a[href], area[href]')?.setAttribute('target', '_self')
  return { ok: true, readback: press(element) }
}

function fill(element: Element, text: string): ActReply {
  if (!(element instanceof HTMLSelectElement)) return fillField(element, text)
  return chooseOption(element, text)
    ? { ok: true, readback: { value: shownValue(element) } }
    : refusal('no-option')
}

/** A link to an address for mail or a telephone number starts the application for it. */
function opensOtherApp(element: Element): boolean {
  const link = element.closest('a[href]')
  return link instanceof HTMLAnchorElement && !/^(?:https?|javascript|blob|data|about)?:$/.test(link.protocol)
}

const scrolls = (element: Element) =>
  element.scrollHeight > element.clientHeight && /auto|scroll/.test(getComputedStyle(element).overflowY)

/** Many apps scroll a part of the page, and not the page. */
function scrollerOf(element: Element): Element {
  const page = document.scrollingElement ?? document.documentElement
  const middle = document.elementFromPoint(innerWidth / 2, innerHeight / 2)
  for (const from of [element.parentElement, middle])
    for (let at = from; at && at !== page && at !== document.body; at = at.parentElement)
      if (scrolls(at)) return at
  return page
}

/** Acts on a control that may be out of view, as nobody looks at this window. */
export default function actOnControl(request: ControlAct): ActReply {
  const { action, label, text = '', key = '', pixels } = request
  const element = findControl(request)
  if (!(element instanceof Element)) return element
  if (action === 'scroll') {
    if (pixels === undefined) element.scrollIntoView({ block: 'center', behavior: 'instant' })
    else scrollerOf(element).scrollBy({ top: pixels, behavior: 'instant' })
    return { ok: true, readback: {} }
  }
  const control = controlOf(element)
  if (label !== undefined && labelOf(control) !== label) return refusal('stale-target')
  if (isDisabled(control)) return refusal('disabled')
  if (element.matches('input[type=file]')) return refusal('file-input')
  if (action === 'fill') return fill(element, text)
  if (opensOtherApp(element)) return refusal('other-app')
  return action === 'click' ? click(element) : pressKey(element, key)
}
