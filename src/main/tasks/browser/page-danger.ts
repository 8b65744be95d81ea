import type { Frame, Locator, Page } from 'playwright-core'
import type { Point } from '../../../platform/screen.ts'
import { pressEffect } from '../../../shared/safety/press/press-effect.ts'
import { parseJson } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { presentFields } from '../../../shared/util/present.ts'
import type { ControlAct, ProbeReply } from '../../browsers/page-scripts/contract.ts'
import { probeControlJs } from '../../browsers/page-scripts/worker-scripts.ts'
import { userBrowserActionDanger } from '../../browsers/workers/danger/action-danger.ts'
import { amountInText } from '../../safety/gate/facts/payment.ts'

const MARK = 'data-jarn-control'
const CONTROLS = 'a, button, input, select, summary, textarea, [role]'
const DIALOG_CHARS = 120
const UNREADABLE = 'The control could not be read, so nothing was done. Inspect the page and try again.'

type PageElement = NonNullable<Awaited<ReturnType<Locator['elementHandle']>>>

/** An act of the worker on the page. Without an element, a point or a dialog it meets the focused element. */
export interface PageAct extends Pick<ControlAct, 'key'> {
  action: 'click' | 'press' | 'fill'
  element?: Locator
  point?: Point
  /** What the page's dialog says to which the worker answers "OK". */
  dialog?: string
}

interface PageDanger {
  /** The control that would pay, delete, send or publish something. */
  control?: string
  /** What the control would pay, when its page says so. */
  amount?: string
  isPassword: boolean
}

/** Evaluates to the innermost element that the expression finds, also within the shadow roots of custom elements. */
const innermostJs = (findIn: (root: string) => string): string => `(() => {
  let found = ${findIn('document')} ?? document.documentElement
  for (;;) {
    const inner = found.shadowRoot && ${findIn('found.shadowRoot')}
    if (!inner || inner === found) return found.closest(${JSON.stringify(CONTROLS)}) ?? found
    found = inner
  }
})()`
const FOCUSED_JS = innermostJs((root) => `${root}.activeElement`)
const atPointJs = ({ x, y }: Point) => innermostJs((root) => `${root}.elementFromPoint(${x}, ${y})`)

/** Finds the element at the point of the page, or the focused one. Payment forms are often in frames. */
async function elementIn(frame: Frame, point?: Point, origin: Point = { x: 0, y: 0 }): Promise<PageElement> {
  const js = point ? atPointJs({ x: point.x - origin.x, y: point.y - origin.y }) : FOCUSED_JS
  const element = (await frame.evaluateHandle(js)).asElement() as PageElement | null
  if (!element) throw new Error(UNREADABLE)
  const inner = await element.contentFrame()
  return inner ? elementIn(inner, point, (await element.boundingBox()) ?? undefined) : element
}

async function probe(page: Page, { element, point }: PageAct): Promise<ProbeReply | null> {
  const handle = (await element?.elementHandle()) ?? (await elementIn(page.mainFrame(), point))
  const frame = (await handle.ownerFrame()) ?? page.mainFrame()
  await handle.evaluate((node, name) => node.setAttribute(name, ''), MARK)
  try {
    return parseJson(await frame.evaluate<string>(probeControlJs({ selector: `[${MARK}]` }))) as ProbeReply
  } finally {
    await handle.evaluate((node, name) => node.removeAttribute(name), MARK).catch(() => {})
  }
}

/** Judges an act before it is done. Rejects when the control can't be read, such as while the page changes. */
export async function pageDangerOf(page: Page, act: PageAct): Promise<PageDanger> {
  if (act.dialog !== undefined) {
    const button = { label: 'OK', role: 'button', tag: 'button', context: act.dialog }
    const isDanger = userBrowserActionDanger({ action: 'click', ...button }) !== undefined
    return { isPassword: false, ...(isDanger && { control: `OK: ${oneLine(act.dialog, DIALOG_CHARS)}` }) }
  }
  const facts = await probe(page, act).catch(() => null)
  if (!facts?.ok) throw new Error(UNREADABLE)
  const control = userBrowserActionDanger({ action: act.action, key: act.key, ...facts })
  const pays = !!control && pressEffect({ label: control }, [{ label: facts.context }]) === 'money'
  return {
    isPassword: facts.isPassword,
    ...presentFields({ control, amount: pays && amountInText(facts.context, control) }),
  }
}
