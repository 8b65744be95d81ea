import { on } from '../../kit/kernel/events.ts'
import { perDocument } from '../../kit/kernel/per-document.ts'

const NAMES = [
  'backdropFilter',
  'backgroundAttachment',
  'backgroundClip',
  'backgroundColor',
  'backgroundImage',
  'backgroundPosition',
  'backgroundRepeat',
  'backgroundSize',
  'borderTopColor',
  'borderTopLeftRadius',
  'borderTopStyle',
  'borderTopWidth',
  'clipPath',
  'color',
  'contentVisibility',
  'direction',
  'display',
  'filter',
  'fontFamily',
  'fontSize',
  'fontStyle',
  'fontWeight',
  'isolation',
  'letterSpacing',
  'objectFit',
  'objectPosition',
  'opacity',
  'overflow',
  'position',
  'textTransform',
  'transform',
  'visibility',
  'zIndex',
] as const

type Name = (typeof NAMES)[number]

/** The computed styles of an element. */
export type Look = Readonly<Record<Name, string>>

/** Reads each style once. Reading them from the browser takes longer than the rest of the painting. */
class KnownLook {
  readonly known: Partial<Record<Name, string>> = {}
  readonly style: CSSStyleDeclaration
  constructor(element: Element) {
    this.style = getComputedStyle(element)
  }
}
for (const name of NAMES)
  Object.defineProperty(KnownLook.prototype, name, {
    get(this: KnownLook) {
      this.known[name] ??= this.style[name]
      return this.known[name]
    },
  })

/** After these, an element may match other style rules, although none of its attributes has changed. */
const RESTYLING = [
  'pointerover',
  'pointerdown',
  'pointerup',
  'pointercancel',
  'keydown',
  'keyup',
  'focusin',
  'focusout',
  'input',
  'change',
  'toggle',
  'load',
  'fullscreenchange',
]

const isStyleOnly = ({ type, attributeName, target }: MutationRecord) =>
  type === 'attributes' && attributeName === 'style' && target instanceof Element

const looks = perDocument((doc) => {
  let known = new WeakMap<Element, KnownLook>()
  /** What was animated when its styles were read. */
  let animated: Element[] = []
  /** Elements whose own style has changed since. */
  const restyled = new Set<Element>()
  const forgetAll = () => {
    known = new WeakMap()
    restyled.clear()
  }
  function forget(element: Element) {
    known.delete(element)
    for (const each of element.querySelectorAll('*')) known.delete(each)
  }
  function take(records: MutationRecord[]) {
    if (!records.every(isStyleOnly)) forgetAll()
    else for (const { target } of records) restyled.add(target as Element)
  }
  const observer = new MutationObserver(take)
  observer.observe(doc, { subtree: true, childList: true, attributes: true })
  const view = doc.defaultView!
  for (const type of RESTYLING) on(doc as EventTarget, type, forgetAll, { capture: true, passive: true })
  on(view as EventTarget, 'resize', forgetAll)
  on(view.matchMedia('(prefers-color-scheme: dark)') as EventTarget, 'change', forgetAll)

  return {
    of(element: Element): Look {
      let look = known.get(element)
      if (!look) {
        look = new KnownLook(element)
        known.set(element, look)
      }
      return look as unknown as Look
    },
    refresh() {
      take(observer.takeRecords())
      for (const element of [...restyled, ...animated]) forget(element)
      restyled.clear()
      animated = doc.getAnimations().flatMap(({ effect }) => (effect as KeyframeEffect | null)?.target ?? [])
      for (const element of animated) forget(element)
    },
  }
})

/** Returns a function that gives the looks of elements as they are now. Those that can't have changed are not read again. */
export function readLooks(doc: Document): (element: Element) => Look {
  const page = looks(doc)
  page.refresh()
  return page.of
}
