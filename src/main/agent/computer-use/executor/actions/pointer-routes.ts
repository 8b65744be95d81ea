/*
 * Works out an ordered list of routes for a click and tries them until one succeeds or fails in a
 * way that forbids another try. The order depends on the kind of click, the control under the
 * point, the process that owns it, and what earlier clicks taught the delivery table about the
 * app. Each attempt feeds its outcome back into that table and into a memory of clicks that showed
 * no effect, so the next click may start elsewhere. The caller's judgement runs once, just before
 * the first route.
 */
import type { Point } from '../../../../../platform/screen.ts'
import type { ExecActionResult } from '../../../../../shared/ipc/computer-acts.ts'
import { canonicalBrowserApp } from '../../../../desktop/focus/browsers.ts'
import { place } from '../../../../desktop/helper/ax-operations.ts'
import { axGateNote, axRowFlags } from '../../../../desktop/input/act-gate.ts'
import type { ClickKind } from '../../../../desktop/input/pointer.ts'
import type { AxRunReply } from '../../../../desktop/input/run-reply.ts'
import { reactedLate, UnseenClicks } from '../../../../desktop/pointer/real-cursor.ts'
import { sidesOf } from '../../../../desktop/windows/frame.ts'
import type { PointInspection } from '../../../../safety/gate/acts/inspect-point.ts'
import { mayHaveArrived } from '../../toolset/may-have-arrived.ts'
import type { Checks } from '../checks.ts'
import type { Desktop } from '../deps.ts'
import { hitsSameElement, TARGET_MOVED } from './aim.ts'
import type { Act } from './bracket.ts'
import { createCursorBorrows } from './cursor-borrow.ts'
import { createScrollRoutes } from './scroll/routes.ts'
import { createTerminalClick } from './terminal-click.ts'
import type { WindowsRungs } from './windows-rungs.ts'

/**
 * Matches the whole tag, with or without the "ax" prefix. It decides both whether an accessibility
 * press is offered and whether a posted click should have a visible effect.
 */
const PRESSABLE_RE =
  /^(?:ax)?(?:button|link|checkbox|radio(?:button)?|switch|tab|menuitem|disclosuretriangle)$/i

/**
 * `target` carries both the fresh hit and the observed row, and an empty `modifiers` means that
 * none are held.
 */
export interface Click {
  point: Point
  kind: ClickKind
  modifiers: string
  target: PointInspection
  /** The caller named the row, so its accessibility press comes first. */
  byRow?: boolean
}

/**
 * A press through accessibility, a click posted to the process, or a click with the real cursor.
 */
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
export function createPointerRoutes(desktop: Desktop, checks: Checks, rungs: WindowsRungs) {
  const { platform, input, overlay, accessibility, apps } = desktop
  const { run, staleGate } = checks
  const cursor = createCursorBorrows(desktop, checks)
  const routeTerminalClick = createTerminalClick(desktop)
  const { deliveryTable } = input
  // Points where a posted click was accepted but nothing was seen to change. The next click there
  // goes straight to the cursor, and any click by cursor empties the memory.
  const unseen = new UnseenClicks()
  const isMac = () => platform.os.name === 'darwin'
  const appKey = ({ front }: Act) => front.bundle || front.name

  /** Names what a click can change outside the window's elements: the front app, its window's frame and its page. */
  async function snapshot(): Promise<string | null> {
    const { name, bundle } = await run.readFront()
    if (!name) return null
    // A failed read becomes a fixed placeholder instead of failing the click. For an app named
    // Chat with no bundle and no readable window, the result is "Chat|-|".
    const [window, url] = await Promise.all([
      accessibility.frontWindowRect().catch(() => null),
      canonicalBrowserApp(name) ? apps.frontmostBrowserUrl(name, { fresh: true }).catch(() => '') : '',
    ])
    return [bundle || name, window ? sidesOf(window).join() : '-', url].join('|')
  }

  function routesFor(
    act: Act,
    { point, kind, modifiers, target, byRow }: Click,
    pressFirst: boolean,
  ): Route[] {
    // An accessibility press has no button or modifier to pass on, so only a plain left click
    // qualifies.
    const canPress = kind === 'left' && !modifiers && PRESSABLE_RE.test(target.tag)
    const press: Route[] = canPress ? ['ax'] : []
    if (!isMac()) return [...press, 'cursor']
    // Only the real cursor brings another app forward, or reaches the Dock and the menu bar.
    const owner = run.memory.current()?.owner
    // With no known owner, only a missing process under the point counts as elsewhere.
    const isElsewhere = !target.hit?.pid || (!!owner && target.hit.pid !== owner.pid)
    // Naming the row lifts the rule about other apps, but not the one about repeated clicks
    // without effect.
    if (unseen.repeats(point) || (isElsewhere && !byRow)) return ['cursor']
    const first = deliveryTable.routeFor(appKey(act), canonicalBrowserApp(act.front.name) !== '')
    if (first === 'cursor') return pressFirst ? [...press, 'cursor'] : ['cursor']
    // For a button in an app whose table says "pid", the order is pid, ax, cursor. If the row was
    // named it is ax, pid, cursor. On plain text it is pid, cursor. Every list ends with the
    // cursor and so is never empty.
    return first === 'ax' || byRow || pressFirst ? [...press, 'pid', 'cursor'] : ['pid', ...press, 'cursor']
  }

  async function deliver(act: Act, route: Route, click: Click): Promise<ExecActionResult> {
    const { point, kind, modifiers, target, byRow } = click
    if (route === 'cursor') {
      unseen.clear()
      const result = resultOf(route, await input.clickAtWithMods(point, kind, modifiers))
      deliveryTable.note(appKey(act), { route, ok: result.ok })
      return result
    }
    if (route === 'ax') {
      // The row's flags go along only if the caller named the row; a click by coordinates makes no
      // claim about what should be there.
      const row = byRow ? target.cached : undefined
      const reply = await input.runAx(['pressat', ...place(point), ...(row ? axRowFlags(row) : [])])
      const note = axGateNote(reply, row)
      if (note) console.log(`[jarn-desktop] ${note}`)
      if (reply.mismatch && !reply.ok) return TARGET_MOVED
      // A final failure, such as a disabled control, says nothing about whether this route suits
      // the app, so it isn't recorded.
      if (reply.ok || !isFinal(reply)) deliveryTable.note(appKey(act), { route, ok: reply.ok })
      return resultOf(route, reply)
    }
    // A click into a field or on a text may change nothing that can be seen.
    const expectsChange = PRESSABLE_RE.test(target.tag)
    const [before, reply] = await Promise.all([
      expectsChange ? snapshot() : null,
      input.pidClickAt(point, kind, modifiers),
    ])
    // A late reaction is looked for only if the click was accepted and the reply itself reported
    // no change.
    const seen = reply.changed || (reply.ok && (await reactedLate(before, { snapshot, sleep: input.sleep })))
    if (reply.ok && !seen) unseen.note(point)
    // An accepted click on text that changed nothing is left out of the table, since silence
    // proves nothing there. Failures and seen effects are always recorded.
    if (!reply.ok || seen || expectsChange) deliveryTable.note(appKey(act), { route, ok: reply.ok, seen })
    return resultOf(route, reply)
  }

  return {
    cursor,
    scroll: createScrollRoutes(desktop, cursor),

    /** `judge` runs once, after every wait and right before the first route. */
    async click(act: Act, action: string, click: Click, judge: () => Promise<ExecActionResult | null>) {
      const { point, kind, modifiers, target } = click
      const inTerminal =
        kind === 'left' && !modifiers ? await routeTerminalClick(act, point, target.hit) : null
      // Null means an ordinary click and "press" puts the accessibility press early; anything else
      // is already the result.
      if (inTerminal && inTerminal !== 'press') return inTerminal
      const routes = routesFor(act, click, inTerminal === 'press')
      let result: ExecActionResult = { ok: false, error: 'click-failed' }
      for (const route of routes) {
        let refusal: ExecActionResult | null = null
        // For the cursor route this runs inside the borrow, so the checks see the screen as it is
        // after the wait.
        const attempt = async () => {
          // The user may have scrolled or covered the target while the click waited for the cursor.
          if (route === 'cursor' && !(await hitsSameElement(checks, point, target.hit)))
            refusal = TARGET_MOVED
          // A target that has moved keeps its refusal and the judge isn't asked. Later routes skip
          // the judge, because asking again about the same control could count as a repeated
          // commit.
          refusal ??= route === routes[0] ? await judge() : null
          if (refusal) return refusal
          overlay.pointer.point(point, click.byRow ? target.cached?.bbox : undefined)
          return act.send({ action, clickPoint: point }, () => deliver(act, route, click))
        }
        result = await (route === 'cursor'
          ? cursor.withRealCursor(act, { point, reason: 'click' }, attempt)
          : attempt())
        // A refusal ends the whole click; no other route may get around it.
        if (refusal) return refusal
        if (result.ok && route !== 'cursor') cursor.release()
        if (result.ok || isFinal(result)) break
      }
      // Any click that didn't succeed on a text box clears the remembered point, so an old field
      // isn't taken for the current one.
      rungs.winRememberPressPoint(result.ok && target.textBox ? point : undefined)
      // Also noted after a failed click, but not after a refusal, which returns earlier.
      if (kind === 'right' || /menu|popup/i.test(target.tag))
        staleGate.noteMenuOrHover(point, target.hit?.pid)
      return result
    },
  }
}

/** Whether a failed click must not be tried by another route. */
const isFinal = (result: ExecActionResult) =>
  mayHaveArrived(result) ||
  !!result.captureRequired ||
  ['disabled', 'input-unavailable'].includes(result.error ?? '')
