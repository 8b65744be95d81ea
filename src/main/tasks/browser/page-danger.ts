import type { Frame, Locator, Page } from 'playwright-core'
import type { Point } from '../../../platform/screen.ts'
import { parseJson } from '../../../shared/util/json.ts'
import type { ControlAct, ProbeReply } from '../../browsers/page-scripts/contract.ts'
import { probeControlJs } from '../../browsers/page-scripts/worker-scripts.ts'
import { userBrowserActionDanger } from '../../browsers/workers/danger/action-danger.ts'

const MARK = 'data-jarn-control'
const CONTROLS = 'a, button, input, select, summary, textarea, [role]'

type PageElement = Awaited<ReturnType<Locator['elementHandle']>>

/** An act of the worker on the page. Without an element or a point it meets the focused element. */
export interface PageAct extends Pick<ControlAct, 'key'> {
  action: 'click' | 'press' | 'fill'
  element?: Locator
  point?: Point
}

interface PageDanger {
  /** The control that would pay, delete, send or publish something. */
  control?: string
  isPassword: boolean
}

async function handleOf(page: Page, { element, point }: PageAct): Promise<PageElement | null> {
  if (element) return element.elementHandle()
  if (!point) return null
  const [x, y, controls] = [point.x, point.y, CONTROLS].map((value) => JSON.stringify(value))
  const hit = await page.evaluateHandle(
    `((found) => found?.closest(${controls}) ?? found)(document.elementFromPoint(${x}, ${y}))`,
  )
  return hit.asElement()
}

async function probe(page: Page, act: PageAct): Promise<ProbeReply | null> {
  const handle = await handleOf(page, act)
  if (!handle) return parseJson(await page.evaluate<string>(probeControlJs({}))) as ProbeReply
  const frame: Frame = (await handle.ownerFrame()) ?? page.mainFrame()
  await handle.evaluate((node, name) => node.setAttribute(name, ''), MARK)
  try {
    return parseJson(await frame.evaluate<string>(probeControlJs({ selector: `[${MARK}]` }))) as ProbeReply
  } finally {
    await handle.evaluate((node, name) => node.removeAttribute(name), MARK).catch(() => {})
  }
}

/** Judges an act before it is done. A control that can't be read counts as harmless: the act will fail on it too. */
export async function pageDangerOf(page: Page, act: PageAct): Promise<PageDanger> {
  const facts = await probe(page, act).catch(() => null)
  if (!facts?.ok) return { isPassword: false }
  const control = userBrowserActionDanger({ action: act.action, key: act.key, ...facts })
  return { isPassword: facts.isPassword, ...(control && { control }) }
}
