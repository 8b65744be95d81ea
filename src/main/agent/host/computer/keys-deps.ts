/*
 * Gives the keys runner its view of the desktop and its means of input, for one ask. The desktop
 * part reads the front app, windows, focus and elements, and turns most failed reads into null so
 * that a step can tell "unknown" from "no". The input part sends keys, text and clicks, then
 * reports each to the gate and to the executor. Both parts share the element checks, which hit
 * test a point before acting on it. Dialogs, drafts and the gate are passed in, so their state
 * outlives the ask.
 */
import type { Platform } from '../../../../platform/platform.ts'
import type { Point } from '../../../../platform/screen.ts'
import { comboIsBlocked } from '../../../../shared/desktop/blocked-combos.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import type { Accessibility } from '../../../desktop/accessibility/install.ts'
import { elementCenter } from '../../../desktop/accessibility/observed-element.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import { sameApp } from '../../../desktop/focus/same-app.ts'
import type { Input } from '../../../desktop/input/install.ts'
import { type AxRunReply, refused } from '../../../desktop/input/run-reply.ts'
import { isVisible } from '../../../desktop/windows/app-windows.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import type { LoopGate } from '../../../safety/gate/loop-gate.ts'
import type { ComputerAct } from '../../computer-use/executor/computer-act.ts'
import { commandQuestion } from '../../computer-use/hands/consent.ts'
import type { ActOutcome } from '../../computer-use/hands/deps.ts'
import type { KeysDeps, KeysDesktop, KeysInput, KeysReply } from '../../computer-use/keys/deps.ts'
import type { KeysMatch } from '../../computer-use/keys/grammar/records.ts'
import { type FocusedField, fieldId, isOtherField } from '../../computer-use/keys/read-back.ts'
import { type KeysElement, verifyHitMatchesSelector } from '../../computer-use/keys/selectors.ts'
import { execFailureText } from '../../computer-use/toolset/failure-texts.ts'
import { mayHaveArrived } from '../../computer-use/toolset/may-have-arrived.ts'
import { userTopWindow } from '../../loop/checks/probe/user-top-window.ts'
import type { OpenDeps } from '../../tools/open/deps.ts'
import type { LiveDialogs } from './dialogs.ts'

/** An earlier step of the same ask may have started the download. */
const DOWNLOAD_LOOK_BACK_MS = 60_000
/** With these errors the hit test itself failed, which says nothing about what is at the point. */
const HIT_TEST_FAILURES = ['ax-missing', 'unavailable', 'hittest-failed']
/** A press there could answer Jarn's own question to the user. */
const OWN_WINDOW = refused('one of Jarn’s own windows lies over the element')

export interface KeysWiringDeps {
  platform: Platform
  apps: Apps
  windows: Windows
  input: Input
  accessibility: Accessibility
  loopGate: LoopGate
  dialogs: LiveDialogs
  refusedDrafts: KeysDeps['refusedDrafts']
  /**
   * Picked by name, so the tests can supply just the functions that a case uses.
   */
  computerAct: Pick<
    ComputerAct,
    'execAction' | 'inputRefusal' | 'commandConsent' | 'noteInput' | 'judgeAct' | 'terminalTabDone'
  >
}

/**
 * Built once for the desktop and once for the input. It keeps no state, so the two copies cannot
 * disagree.
 */
function createElementOps({ platform: { os }, input, accessibility }: KeysWiringDeps) {
  // The hit test comes first, because a press cannot be taken back once it has landed in one of
  // the app's own windows.
  async function pressAt(point: Point): Promise<AxRunReply> {
    const { pid } = await accessibility.runHitTestDaemon(point)
    return pid === process.pid ? OWN_WINDOW : input.runAx(['pressat', `${point.x}`, `${point.y}`])
  }

  /** Why a click at the point would reach something else than the element. */
  async function missAt(
    point: Point,
    { bbox }: KeysElement,
    match: KeysMatch,
  ): Promise<KeysReply | undefined> {
    const hit = await accessibility.runHitTestDaemon(point)
    // Checked ahead of the platform and of hit test errors, so this refusal holds on every system.
    if (hit.pid === process.pid) return OWN_WINDOW
    // Undefined means that no miss is known, not that the hit was confirmed. Other platforms and
    // failed hit tests therefore let the click go ahead.
    if (os.name !== 'darwin' || HIT_TEST_FAILURES.includes(hit.error ?? '')) return undefined
    // The element's area goes along for the comparison: a box of 9 by 9 gives 81.
    const verdict = verifyHitMatchesSelector(hit, match, bbox.w * bbox.h)
    return verdict.ok ? undefined : { ok: false, error: verdict.reason }
  }

  // A known miss is returned in place of the click, so nothing is sent to the wrong element.
  const checkedClick = async (point: Point, element: KeysElement, match: KeysMatch): Promise<KeysReply> =>
    (await missAt(point, element, match)) ?? input.clickAt(point)

  return {
    async isCovered(element: KeysElement, match: KeysMatch): Promise<boolean> {
      const point = os.name === 'darwin' && elementCenter(element)
      const miss = point ? await missAt(point, element, match) : undefined
      // Compares by identity, so missAt must return the shared OWN_WINDOW object and not a copy.
      // An own window is not reported as cover here; the press itself refuses it.
      return !!miss && miss !== OWN_WINDOW
    },

    async pressElement(element: KeysElement, match: KeysMatch): Promise<KeysReply> {
      // Without a centre there is no point to test or press, so the step fails before any input is
      // sent.
      const point = elementCenter(element)
      if (!point) return { ok: false, error: 'no_frame' }
      return os.name === 'darwin' ? checkedClick(point, element, match) : pressAt(point)
    },

    // Tries an accessibility press first and falls back to a checked click when the press fails or
    // leaves focus elsewhere. It needs the field focused before the press, to tell a press that
    // did nothing from one that opened something.
    async focusElement(
      element: KeysElement,
      match: KeysMatch,
      before: FocusedField | null,
    ): Promise<KeysReply> {
      const point = elementCenter(element)
      if (!point) return { ok: false, error: 'no_frame' }
      const pressed = await pressAt(point)
      // A mismatch is returned as it is, since a click at the same point would meet the same wrong
      // target. Other failures get the checked click.
      if (!pressed.ok) return pressed.mismatch ? pressed : checkedClick(point, element, match)
      const focused = await accessibility.readFocusedElement()
      // The press may have opened a list with a field of its own, which a second one would close.
      const hasStayed = focused && before && fieldId(focused) === fieldId(before)
      // If Passenger had focus before and still has it after pressing Crossing, the press did not
      // work and a click follows. If an editable "Find a pier" has focus instead, it belongs to
      // what the press opened and counts as success. Unreadable focus is taken as success, because
      // a second click could undo the first.
      const hasFocus = !focused || (focused.editable && !(hasStayed && isOtherField(focused, element)))
      return hasFocus ? pressed : checkedClick(point, element, match)
    },
  }
}

function createDesktop(deps: KeysWiringDeps, opener: OpenDeps): KeysDesktop {
  const { platform, apps, windows, input, accessibility, computerAct } = deps
  const readFront = () => apps.getFrontmostAppInfo({ quiet: true })

  // When the app itself is in front, the user's own front app is looked up instead. The result is
  // null if that gives no name or still gives this app.
  async function front() {
    const app = await readFront()
    const { name = '', bundle = '' } =
      (apps.isJarnApp(app.name, app.bundle) ? await apps.resolveUserFrontmostApp() : app) ?? {}
    return name && !apps.isJarnApp(name, bundle) ? { name, bundle } : null
  }

  async function topWindow() {
    // The two reads do not depend on each other, so they run together. With no front app the
    // filter compares with undefined and no named window passes, which ends in null.
    const [app, list] = await Promise.all([front(), windows.listWindows({ fresh: true, quiet: true })])
    return userTopWindow(list.windows.filter((window) => window.app === app?.name)) ?? null
  }

  return {
    front,
    // If another app than this one is in front, it is compared and left there, so a switch made by
    // the user is not undone. If this app is in front, the pinned app is activated and the front
    // read again, because a successful activation does not prove which app ended up there.
    async pinInFront(pinned) {
      const app = await readFront()
      if (!apps.isJarnApp(app.name, app.bundle)) return sameApp(app, pinned)
      return (await opener.activateApp(pinned.name)).ok && sameApp(await readFront(), pinned)
    },
    frontWindowId: topWindow,
    async isWindowShown({ id }) {
      const { ok, windows: rows } = await windows.listWindows({ fresh: true, quiet: true })
      // A failed listing gives null, which is different from false: the window may still be shown.
      return ok ? rows.some((row) => row.id === id && isVisible(row)) : null
    },
    refront: ({ pid, id }) => opener.raiseWindow(pid, id),
    title: async () => (await topWindow())?.title ?? null,
    // A failed read counts as no known focus, so the runner does not have to catch it.
    focused: () => accessibility.readFocusedElement().catch(() => null),
    elements: ({ scrolled = false } = {}) =>
      accessibility.elementsAtDetailed({ focusedWindow: true, quiet: true, scrolled }).then(
        ({ elements }) => elements,
        () => null,
      ),
    isCovered: createElementOps(deps).isCovered,
    async scrollTo(text, among) {
      const window = await topWindow()
      // Scrolling is limited to the process that owns the top window. Without such a window the
      // answer is false and nothing is scrolled.
      return !!window && (await input.scrollToTextIn(window.pid, text, among)).ok
    },
    clipboard: () => platform.clipboard.readText().catch(() => null),
    terminalTabDone: ({ name }) => computerAct.terminalTabDone(name),
  }
}

function createInput(deps: KeysWiringDeps): KeysInput {
  const { platform, input, loopGate, computerAct } = deps
  const { pressElement, focusElement } = createElementOps(deps)

  // The input is already under way when its promise is passed in. The gate is told first whether
  // it arrived, or may have arrived despite an error, and then the action is noted. Failed replies
  // are noted as well, but a promise that rejects skips both.
  async function noted(action: string, text: string, sent: Promise<KeysReply>): Promise<KeysReply> {
    const reply = await sent
    loopGate.inputEnded(reply.ok || mayHaveArrived(reply))
    await computerAct.noteInput(action, text)
    return reply
  }

  return {
    async refusal(action, text, confirm) {
      let refusal: ActOutcome | null = await computerAct.inputRefusal(action, text)
      const question = refusal && commandQuestion(refusal)
      // Needs both a consent hash and a question, so a refusal that consent cannot lift never
      // reaches the user.
      if (refusal?.consentHash && question && (await confirm(question))) {
        computerAct.commandConsent(refusal.consentHash)
        // Asked again after consent is stored, because another reason may still refuse the same
        // input. That second answer is the one returned.
        refusal = await computerAct.inputRefusal(action, text)
      }
      const { note, error } = refusal ?? {}
      // Null means that nothing stands in the way. The reason is the note if there is one, then
      // the error, then a text made from the whole outcome. A refusal whose outcome is ok is
      // marked as done, so it need not count as a failure.
      return refusal && { why: note ?? error ?? execFailureText(refusal), isDone: refusal.ok }
    },
    // Where the ask quits the app, this quits it without the blocked chord.
    key: (chord) =>
      comboIsBlocked(chord, platform.os.name)
        ? computerAct.execAction({ action: 'key', text: chord })
        : noted('key', chord, input.pressKeyComboOpen(chord)),
    type: (text) => noted('type', text, input.typeText(text)),
    // Noted as "type", so pasted and typed text look the same to the executor.
    paste: (text) => noted('type', text, input.pasteText(text)),
    // A click carries no text. It is noted as a left click even when the element was pressed
    // through accessibility.
    pressElement: (element, match) => noted('left_click', '', pressElement(element, match)),
    focusElement: (...field) => noted('left_click', '', focusElement(...field)),
  }
}

/** Connects the keys runner to this computer, for one ask. */
export function createKeysDeps(
  deps: KeysWiringDeps,
  ask: { opener: OpenDeps; startedAt: number; lossOf: KeysDeps['lossOf'] },
): KeysDeps {
  const { loopGate, dialogs, computerAct, refusedDrafts } = deps
  return {
    desktop: createDesktop(deps, ask.opener),
    input: createInput(deps),
    // The executor adds what the screen shows before it asks the gate.
    gate: {
      judge: computerAct.judgeAct,
      passed: loopGate.passed,
      dropToken: loopGate.dropToken,
    },
    dialogs: {
      answerDialog: dialogs.answerDialog,
      // Looks back one minute but not past the start of the ask. With a wait from 100,000 and an
      // ask begun at 70,000, the minute reaches 40,000 and the start wins, giving 70,000. An ask
      // begun at 10,000 gives 40,000.
      waitDownload: (options) =>
        dialogs.waitDownload({
          ...options,
          sinceMs: Math.max(ask.startedAt, options.sinceMs - DOWNLOAD_LOOK_BACK_MS),
        }),
    },
    refusedDrafts,
    lossOf: ask.lossOf,
    sleep: sleepAbortable,
    now: Date.now,
  }
}
