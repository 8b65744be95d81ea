/*
 * Carries out a press, focus or type on a row that the request names, instead of on a point of the
 * screenshot. Inside `bracket`, `perform` takes the row from the remembered observation and
 * `locate` finds where it is now, so later steps aim at the present place. A text box is then
 * focused and, for `type`, typed into; another control can only be pressed, by the pointer route
 * or through the page. A step that cannot go on returns a refusal, which is told from a
 * `PointInspection` by its `ok` key.
 */
import type { Point } from '../../../../../platform/screen.ts'
import { centreOf } from '../../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import type { AxActionInput, ExecActionResult } from '../../../../../shared/ipc/computer-acts.ts'
import { isPasswordField } from '../../../../../shared/safety/password-fields.ts'
import { textOr } from '../../../../../shared/util/json.ts'
import { reanchorTarget } from '../../../../desktop/accessibility/reanchor.ts'
import { submitReachesField } from '../../../../desktop/accessibility/typing-verdict.ts'
import { compareTarget } from '../../../../desktop/perception/elements/compare-target.ts'
import { inspectPoint, type PointInspection } from '../../../../safety/gate/acts/inspect-point.ts'
import { recipientOf } from '../../../../safety/gate/facts/destination.ts'
import { CONTINUES, endKeyOf, focusTakesText, holdsLine, mayReplace } from '../../keys/replaces-line.ts'
import type { Checks } from '../checks.ts'
import type { Desktop } from '../deps.ts'
import { isOwnHit, layoutShifted, NO_CAPTURE, OWN_WINDOW, TARGET_MOVED } from './aim.ts'
import type { Act } from './bracket.ts'
import type { Actions } from './exec-action.ts'
import { createPageControls, isPageRow } from './page-controls.ts'

/**
 * Time between the focusing click and the reading that confirms it. Read at once, the focus could
 * still be where it was before the click.
 */
const FOCUS_SETTLE_MS = 120

const refusal = (error: string): ExecActionResult => ({ ok: false, error })
const NO_SUCH_ROW = refusal('not-found: the last observation has no such row. Observe the screen again.')
const PIXEL_ROW = refusal('pixel-row: this row is text from the picture. Click it by its position instead.')
const BEHIND_DIALOG = refusal(
  'blocked: a dialog covers this control, so nothing was done. Answer the dialog first.',
)
const NOT_A_FIELD = refusal('not-a-field: this row takes no text, so nothing was typed. Name a text field.')
const NOT_FOCUSED = refusal(
  'focus-lost: the field did not take the focus, so nothing was typed. Click it, then type again.',
)

/**
 * Returned when the field holds a text, the new text does not continue it and `mayReplace` does
 * not let it be replaced.
 */
const HOLDS_TEXT = refusal(
  'unread-text: this field already holds a text; nothing was typed. Press cmd+a to replace it, or cmd+down to add at its end, and then use type.',
)

/** Acts on a row of the last observation, after finding it again on the screen. */
export function createAxAction(desktop: Desktop, checks: Checks, { bracket, aiming, routes, keys }: Actions) {
  const { accessibility, perception, input } = desktop
  const { run } = checks
  const pageControls = createPageControls(desktop, aiming)

  // The stored reading serves only if it is complete, belongs to the row's app and was made after
  // the last input, since an input may have changed the screen. Otherwise the app in front is read
  // anew, and a failed read gives null.
  async function liveRows(act: Act, row: GuideElement) {
    const store = perception.live.read()
    if (store && !store.partial && store.pid === row.target?.pid && store.at > run.lastActionAt) return store
    return accessibility.elementsAtDetailed({ quiet: true, frontApp: act.front.name }).catch(() => null)
  }

  /** The row where it is now, when nothing lies over it. */
  async function locate(act: Act, observed: GuideElement): Promise<PointInspection | ExecActionResult> {
    let row = observed
    const rowId = observed.target?.id
    // Page rows and rows without an id are not looked up again here; they keep their observed box
    // and rely on the check at the point below.
    if (rowId && !isPageRow(row)) {
      const live = await liveRows(act, observed)
      const found = reanchorTarget({
        rowId,
        index: observed.index,
        observed: run.memory.lastElements(),
        live,
      })
      if (found.kind === 'gone') return layoutShifted(`the control is gone or has changed (${found.why}).`)
      // The live fields come last in the spread, so the new box replaces the observed one while
      // fields that the live row lacks stay.
      if (found.kind === 'found') row = { ...observed, ...found.row }
    }
    if (row.ax?.blocked) return BEHIND_DIALOG
    const hit = await checks.freshHit(centreOf(row.bbox))
    if (isOwnHit(hit)) return OWN_WINDOW
    const verdict = hit && compareTarget(row, hit, run.memory.current())
    // Counts as another app only when both process ids are known. A point that cannot be read
    // gives no verdict, and so does not refuse by itself.
    const isOtherApp = !!hit?.pid && !!row.target?.pid && hit.pid !== row.target.pid
    if (isOtherApp || (verdict && verdict !== 'same')) return TARGET_MOVED
    // A press goes to what lies at the point, which may be a control inside the row. That one is judged.
    const inspection = inspectPoint(row, hit, run.memory.lastElements())
    // A text box is let through even if the inspection calls it shifted, because `focusField`
    // later confirms by the focus that the right field was reached.
    return inspection.textBox || !inspection.shifted ? inspection : TARGET_MOVED
  }

  // Answers in three ways: undefined means that the focus could not be read, false that something
  // else has it. The focused label needs only to begin with the row's, so "Search" accepts "Search
  // mail", and a missing label on either side is no objection.
  async function hasFocus(row: GuideElement): Promise<boolean | undefined> {
    const { tag, label } = row
    const focus = await accessibility.readFocusedElement().catch(() => null)
    if (!focus) return undefined
    // A page's script and the browser have different names for the kinds of fields.
    const isField = isPageRow(row) ? focusTakesText(focus) : submitReachesField(tag, undefined, focus)
    return (isField || isPasswordField(focus)) && (!label || !focus.label || focus.label.startsWith(label))
  }

  async function focusField(act: Act, point: Point, target: PointInspection): Promise<ExecActionResult> {
    const row = target.cached!
    desktop.overlay.pointer.pointAx('focus', point, row.bbox)
    const focused = await act.send({ action: 'focus' }, async () => {
      const { result } = await accessibility.runAxSemanticDaemon(point, 'focus')
      return { ok: result.ok === true }
    })
    // Here an unreadable focus counts as failure, because a click can still follow. The focus is
    // noted for the keyboard checks only once it was read back.
    if (focused.ok && (await hasFocus(row))) {
      checks.keyboard.noteFieldFocus(act.front)
      return { ok: true, route: 'ax' }
    }
    const click = { point, kind: 'left', modifiers: '', target } as const
    // The judge returns null, so this click is not put to `pressHold`: it is meant to place the
    // caret in a field, not to press a control.
    const clicked = await routes.click(act, 'left_click', click, async () => null)
    if (!clicked.ok) return clicked
    await input.sleep(FOCUS_SETTLE_MS)
    // No further way remains after the click, so only a focus known to be elsewhere refuses; an
    // unreadable one lets the click's result stand.
    return (await hasFocus(row)) === false ? NOT_FOCUSED : clicked
  }

  async function perform(act: Act, request: AxActionInput): Promise<ExecActionResult> {
    const rows = run.memory.lastElements()
    // Staleness refuses only while the rows are those of the current observation.
    if (run.memory.isStale() && rows === run.memory.current()?.elements) return NO_CAPTURE
    const named = accessibility.resolveAxActionHandleTarget(request, rows)
    const row = named.ok ? rows[named.index] : undefined
    // A handle may resolve to a row other than the one meant, so a given `rowId` must match as
    // well.
    if (!row || (request.rowId && row.target?.id !== request.rowId)) return NO_SUCH_ROW
    if (row.source === 'pixel') return PIXEL_ROW

    const target = await locate(act, row)
    if ('ok' in target) return target
    const point = centreOf(target.cached!.bbox)
    if (target.textBox) {
      const stale = isPageRow(row) && (await pageControls.staleRefusal(row))
      const focused = stale || (await focusField(act, point, target))
      // A `press` on a text box ends here too, with the focus as its result.
      if (!focused.ok || request.action !== 'type') return focused
      const text = textOr(request.text, '')
      const field = await accessibility.readFocusedElement().catch(() => null)
      const holdsText = holdsLine(row, field)
      const isAddition = CONTINUES.test(text)
      const recipient = recipientOf(desktop.loopGate().current()?.destination)
      // An empty field gets the text with no key before it. In a filled one, a continuation first
      // moves the caret to the end, and an allowed replacement first selects everything with
      // cmd+a.
      if (holdsText && !isAddition && !mayReplace(field!, text, recipient)) return HOLDS_TEXT
      // The focus alone can leave the caret before the text.
      const first = holdsText ? (isAddition ? endKeyOf(field!) : 'cmd+a') : undefined
      // Focusing and reading took time, and keys go to whatever is in front, so the dialogs and
      // the focus are checked again just before typing.
      return (await act.recheck()) ?? keys.type(act, text, first)
    }
    if (request.action !== 'press') return NOT_A_FIELD
    const held = await checks.terminalRefusal('click', '', { label: target.label, front: act.front })
    const click = { point, kind: 'left', modifiers: '', target, byRow: true } as const
    if (held) return held
    // For a page row `domClick` decides which judge the pointer route gets. Other rows go straight
    // to the pointer, judged by `pressHold`.
    return isPageRow(row)
      ? pageControls.domClick(act, row, click, (judge) => routes.click(act, 'left_click', click, judge))
      : routes.click(act, 'left_click', click, () => aiming.pressHold(target, point))
  }

  return async function axAction(request: AxActionInput): Promise<ExecActionResult> {
    // Refused before `bracket`, so an unknown action neither runs its checks nor clears what it
    // recorded of earlier inputs.
    if (!['press', 'focus', 'type'].includes(request.action)) return refusal('unknown-action')
    return bracket({ ...request, text: textOr(request.text, '') }, { via: 'ax' }, (act) =>
      perform(act, request),
    )
  }
}
