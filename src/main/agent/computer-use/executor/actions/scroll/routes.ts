/*
 * Scrolls the view at a point by trying routes in turn and hands back the first result that
 * settles the matter. A text to reveal is tried first, then the key route and the posted route in
 * an order that depends on the app, and last a wheel scroll with the real cursor. Input goes out
 * through the act's send. The method that worked is noted per app in the delivery table, which is
 * asked again on the next scroll which of the two middle routes goes first.
 */
import type { Point } from '../../../../../../platform/screen.ts'
import { centreOf } from '../../../../../../shared/desktop/frame.ts'
import type { ExecActionResult } from '../../../../../../shared/ipc/computer-acts.ts'
import { canonicalBrowserApp } from '../../../../../desktop/focus/browsers.ts'
import type { AxRunReply } from '../../../../../desktop/input/run-reply.ts'
import { contains } from '../../../../../surfaces/rectangles.ts'
import { mayHaveArrived } from '../../../toolset/may-have-arrived.ts'
import type { Desktop } from '../../deps.ts'
import type { Act } from '../bracket.ts'
import type { CursorBorrows } from '../cursor-borrow.ts'
import { type ScrollRequest, scrollWithKeys } from './keys.ts'

/**
 * Null hands the scroll to the next route. Any other result ends the search, even a failed one.
 */
type Route = (act: Act, request: ScrollRequest) => Promise<ExecActionResult | null>

const SCROLL = { action: 'scroll' }
const log = (line: string) => console.log(`[jarn-pointer] scroll ${line}`)

/** Delivers a scroll by the first route that is seen to work. The real cursor comes last. */
export function createScrollRoutes(desktop: Desktop, cursor: CursorBorrows) {
  const { platform, input, accessibility, overlay } = desktop
  const { deliveryTable } = input

  const toText: Route = async (act, { point, toText: text, modifiers }) => {
    // The pid stays falsy without a text, with modifiers or with no process under the point, and
    // the next line then gives up this route before anything is sent.
    const pid = text && !modifiers && (await input.hitAt(point))?.pid
    if (!text || !pid) return null
    const reply: AxRunReply = await act.send(SCROLL, () => input.scrollToTextIn(pid, text))
    const quoted = JSON.stringify(text.slice(0, 60))
    log(
      reply.ok
        ? `to ${quoted}; no pointer moved`
        : `did not reveal ${quoted} (${reply.error}); scrolling by direction`,
    )
    if (!reply.ok) return null
    const evidence = `the element with that text was ${reply.changed ? 'scrolled into view' : 'already in view'}`
    return { ok: true, route: 'ax', method: reply.method ?? 'ax-scroll-to-visible', evidence }
  }

  const keys: Route = async (act, request) =>
    request.modifiers || !canonicalBrowserApp(act.front.name)
      ? null
      : scrollWithKeys(request, act.front.name, {
          focused: accessibility.readFocusedElement,
          probe: (point) => input.hitAt(point).then((hit) => hit && JSON.stringify(hit)),
          // The act is rechecked before each single key, and a result from that check takes the
          // place of the press.
          press: async (key) => (await act.recheck()) ?? act.send(SCROLL, () => input.pressKeyComboOpen(key)),
          sleep: input.sleep,
        })

  const posted: Route = async (act, { point, direction, amount, modifiers }) => {
    if (platform.os.name !== 'darwin') return null
    const reply: AxRunReply = await act.send(SCROLL, () =>
      input.pidScrollAt(point, direction, amount, modifiers),
    )
    const { ok, error, method = 'pid-post', evidence, atEdge } = reply
    // A scroll that may have arrived unseen is not repeated, or the view would move twice as far.
    const isUnmoved = reply.verifiable && !reply.changed && !atEdge
    // A reported success counts unless it could be verified and showed neither a change nor an
    // edge: unchanged at the edge is still a success, and an unverifiable reply is taken at its
    // word. A failure passes to the next route only if nothing can have arrived and the error is
    // not input-unavailable, which is returned as it is.
    if (ok ? isUnmoved : !mayHaveArrived(reply) && error !== 'input-unavailable') {
      log(`without the cursor was ${ok ? 'unseen' : 'unavailable'} (${error ?? evidence ?? 'no change'})`)
      return null
    }
    const route = method.startsWith('ax') ? 'ax' : 'pid'
    return { ok, error, route, method, evidence: atEdge ? 'the view is at its end' : evidence }
  }

  return {
    /** For a scroll that names no point: the pane that was acted on last, else the middle of the front window. */
    async scrollTarget(): Promise<Point | null> {
      const window = await accessibility.frontWindowRect()
      if (!window) return null
      const recent = overlay.pointer.lastPoint()
      const bounds = { x: window.x, y: window.y, width: window.w, height: window.h }
      // The last point counts only while it lies inside the window that is in front now.
      return recent && contains(bounds, recent) ? recent : centreOf(window)
    },

    async routeForegroundScroll(act: Act, request: ScrollRequest): Promise<ExecActionResult> {
      const { point, direction, amount, modifiers } = request
      const app = act.front.bundle || act.front.name
      overlay.pointer.point(point)
      const byDirection = deliveryTable.scrollRouteFor(app) === 'keys' ? [keys, posted] : [posted, keys]
      for (const route of [toText, ...byDirection]) {
        const result = await route(act, request)
        if (!result) continue
        // A failed result is returned without these steps, so only methods that worked are noted
        // for the app.
        if (result.ok) {
          cursor.release()
          deliveryTable.noteScroll(app, result.method ?? '')
        }
        return result
      }
      // Reached only when all three routes gave null. The result from here is final, whether it
      // worked or not.
      const wheel = () => act.send(SCROLL, () => input.scrollAtWithMods(point, direction, amount, modifiers))
      const result = await cursor.withRealCursor(act, { point, reason: 'scroll' }, wheel)
      if (result.ok) deliveryTable.noteScroll(app, 'cursor')
      return result
    },
  }
}
