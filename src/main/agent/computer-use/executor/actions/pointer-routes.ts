import type { Point } from '../../../../../platform/screen.ts'
import type { ExecActionResult } from '../../../../../shared/ipc/computer-acts.ts'
import { canonicalBrowserApp } from '../../../../desktop/focus/browsers.ts'
import { place } from '../../../../desktop/helper/ax-operations.ts'
import { axGateNote, axRowFlags } from '../../../../desktop/input/act-gate.ts'
import type { ClickKind, ScrollDirection } from '../../../../desktop/input/pointer.ts'
import type { AxRunReply } from '../../../../desktop/input/run-reply.ts'
import {
  restoreRealCursor,
  UnseenClicks,
  USER_ACTIVE_ERROR,
  waitForUserQuiet,
} from '../../../../desktop/pointer/real-cursor.ts'
import type { PointInspection } from '../../../../safety/gate/acts/inspect-point.ts'
import type { Checks } from '../checks.ts'
import type { Desktop } from '../deps.ts'
import { TARGET_MOVED } from './aim.ts'
import type { Act } from './bracket.ts'
import { mayHaveArrived, type WindowsRungs } from './windows-rungs.ts'

const PRESSABLE_RE =
  /^(?:ax)?(?:button|link|checkbox|radio(?:button)?|switch|tab|menuitem|disclosuretriangle)$/i

export interface Click {
  point: Point
  kind: ClickKind
  modifiers: string
  target: PointInspection
  /** The caller named the row, so its accessibility press comes first. */
  byRow?: boolean
}

type Route = 'ax' | 'pid' | 'cursor'

const resultOf = (route: Route, { ok, error, method, evidence }: AxRunReply): ExecActionResult => ({
  ok,
  error,
  route,
  method,
  evidence,
})

export type PointerRoutes = ReturnType<typeof createPointerRoutes>

/** Delivers clicks and scrolls by the route that disturbs the user least. The real cursor comes last. */
export function createPointerRoutes(desktop: Desktop, { run, staleGate }: Checks, rungs: WindowsRungs) {
  const { platform, input, overlay } = desktop
  const { deliveryTable } = input
  const unseen = new UnseenClicks()
  const isMac = () => platform.os.name === 'darwin'
  const appKey = ({ front }: Act) => front.bundle || front.name

  /** Null when the cursor may be taken. The user may have changed the front while this waited. */
  async function cursorRefusal(act: Act): Promise<ExecActionResult | null> {
    if (!run.userActive()) return null
    const isQuiet = await waitForUserQuiet({
      userActive: run.userActive,
      sleep: input.sleep,
      signal: act.signal,
    })
    return isQuiet ? act.recheck() : { ok: false, error: USER_ACTIVE_ERROR, route: 'cursor' }
  }

  async function withRealCursor(work: () => Promise<AxRunReply>): Promise<ExecActionResult> {
    const origin = platform.screen.pointer()
    const reply = await work()
    if (reply.ok)
      await restoreRealCursor(origin, { userActive: run.userActive, moveCursor: input.moveMouseTo })
    return resultOf('cursor', reply)
  }

  function routesFor(act: Act, { point, kind, modifiers, target, byRow }: Click): Route[] {
    const canPress = kind === 'left' && !modifiers && PRESSABLE_RE.test(target.tag)
    const press: Route[] = canPress ? ['ax'] : []
    if (!isMac()) return [...press, 'cursor']
    // Only the real cursor brings another app forward, or reaches the Dock and the menu bar.
    const owner = run.memory.current()?.owner
    const isElsewhere = !target.hit?.pid || (!!owner && target.hit.pid !== owner.pid)
    if (unseen.repeats(point) || (isElsewhere && !byRow)) return ['cursor']
    const first = deliveryTable.routeFor(appKey(act), canonicalBrowserApp(act.front.name) !== '')
    if (first === 'cursor') return ['cursor']
    return first === 'ax' || byRow ? [...press, 'pid', 'cursor'] : ['pid', ...press, 'cursor']
  }

  async function deliver(act: Act, route: Route, click: Click): Promise<ExecActionResult> {
    const { point, kind, modifiers, target, byRow } = click
    if (route === 'cursor') {
      unseen.clear()
      const result = await withRealCursor(() => input.clickAtWithMods(point, kind, modifiers))
      deliveryTable.note(appKey(act), { route, ok: result.ok })
      return result
    }
    if (route === 'ax') {
      const row = byRow ? target.cached : undefined
      const reply = await input.runAx(['pressat', ...place(point), ...(row ? axRowFlags(row) : [])])
      const note = axGateNote(reply, row)
      if (note) console.log(`[jarn-desktop] ${note}`)
      if (reply.mismatch && !reply.ok) return TARGET_MOVED
      if (reply.ok || !isFinal(reply)) deliveryTable.note(appKey(act), { route, ok: reply.ok })
      return resultOf(route, reply)
    }
    const reply = await input.pidClickAt(point, kind, modifiers)
    if (reply.ok && !reply.changed) unseen.note(point)
    // A click into a field or on a text may change nothing that can be seen.
    if (!reply.ok || reply.changed || PRESSABLE_RE.test(target.tag))
      deliveryTable.note(appKey(act), { route, ok: reply.ok, seen: reply.changed })
    return resultOf(route, reply)
  }

  return {
    cursorRefusal,
    withRealCursor,

    /** `judge` runs once, after every wait and right before the first route. */
    async click(act: Act, action: string, click: Click, judge: () => Promise<ExecActionResult | null>) {
      const { point, kind, target } = click
      const routes = routesFor(act, click)
      let result: ExecActionResult = { ok: false, error: 'click-failed' }
      for (const route of routes) {
        const refusal =
          (route === 'cursor' ? await cursorRefusal(act) : null) ??
          (route === routes[0] ? await judge() : null)
        if (refusal) return refusal
        overlay.pointAgentCursor(point)
        result = await act.send({ action, clickPoint: point }, () => deliver(act, route, click))
        if (result.ok || isFinal(result)) break
      }
      rungs.winRememberPressPoint(result.ok && target.textBox ? point : undefined)
      if (kind === 'right' || /menu|popup/i.test(target.tag))
        staleGate.noteMenuOrHover(point, target.hit?.pid)
      return result
    },

    async scroll(act: Act, point: Point, direction: ScrollDirection, amount: number, modifiers: string) {
      overlay.pointAgentCursor(point)
      const send = (work: () => Promise<ExecActionResult & AxRunReply>) =>
        act.send({ action: 'scroll' }, work)
      if (isMac()) {
        const reply: AxRunReply = await send(() => input.pidScrollAt(point, direction, amount, modifiers))
        const isUnmoved = reply.verifiable && !reply.changed && !reply.atEdge
        if (reply.ok ? !isUnmoved : mayHaveArrived(reply)) {
          deliveryTable.noteScroll(appKey(act), 'pid')
          return { ...resultOf('pid', reply), ...(reply.atEdge && { evidence: 'the view is at its end' }) }
        }
      }
      const wheel = () => withRealCursor(() => input.scrollAtWithMods(point, direction, amount, modifiers))
      return (await cursorRefusal(act)) ?? send(wheel)
    },
  }
}

/** Whether a failed click must not be tried by another route. */
const isFinal = (result: ExecActionResult) =>
  mayHaveArrived(result) ||
  !!result.captureRequired ||
  ['disabled', 'input-unavailable'].includes(result.error ?? '')
