/*
 * Turns a request into an observation of the screen: it checks the focus, captures frame and rows,
 * adds browser and pixel rows, checks the focus again, stores the result in the run's memory and
 * formats it. A read for system dialogs runs alongside and is merged in at the end, where it can
 * also explain a failure. The focus state read at the start is carried through to the guard, so
 * later actions are tied to the window that was observed. Guarded turns that are overtaken by a
 * newer one are dropped before they are stored. A separate thumbnail path captures without
 * touching that memory.
 */
import { layoutSnapshot } from '../../../../../shared/desktop/layout-shift.ts'
import type {
  ComputerObservation,
  ComputerThumbnail,
  ComputerTurnRequest,
} from '../../../../../shared/ipc/computer-acts.ts'
import { messageOf } from '../../../../../shared/util/message-of.ts'
import { presentFields } from '../../../../../shared/util/present.ts'
import type { BrowserRows } from '../../../../browsers/page/read/page-reader.ts'
import { formatAxTextWithHandles } from '../../../../desktop/accessibility/stable-handles.ts'
import { isCredentialApp } from '../../../../desktop/apps/app-classes.ts'
import { sameOwner } from '../../../../desktop/focus/focus-owner.ts'
import { sameApp } from '../../../../desktop/focus/same-app.ts'
import { mergeSystemObservation, type SystemFacts } from '../../../../desktop/guards/screen-notes.ts'
import { IMAGE_ROUTE_BUDGETS } from '../../../../desktop/perception/capture/budgets.ts'
import { fitJpegBase64 } from '../../../../desktop/perception/images/jpeg.ts'
import { span } from '../../../../telemetry/trace/spans.ts'
import { type ComputerFocusState, computerCaptureRefusal } from '../../focus/computer-focus.ts'
import { isPageRow } from '../actions/page-controls.ts'
import type { Checks } from '../checks.ts'
import type { Desktop } from '../deps.ts'
import { type CaptureStage, createCaptureStage, screenshotArgs } from './capture-stage.ts'
import { addPixelRows, type PixelStage } from './pixel-stage.ts'
import { screenText } from './screen-text.ts'

const THUMB = { maxWidth: 400, quality: 40 }
const CAPTURE_FAILED = { ok: false, error: 'capture-failed' } as const
const INPUT_DENIED: ComputerObservation = { ok: false, error: 'input-unavailable', denied: 'input' }
/**
 * outcomeOf recognises this case by the start of the error text, so the two must change together.
 */
const SUPERSEDED = { ok: false, error: 'capture-superseded: a newer observation replaced this one.' }

type ObserveTrace = Record<string, string | number | boolean>

/** An app without a window, or Jarn in front of an unknown app, gives a frame that authorises no input. */
const allowsReadOnlyFrame = ({ reason, name, userAppUnknown }: ComputerFocusState) =>
  userAppUnknown || (reason === 'unavailable' && !!name)

/**
 * The order matters: a changed focus counts as rejected whatever the error text says.
 */
const outcomeOf = ({ focusChanged, error }: ComputerObservation) =>
  focusChanged ? 'rejected' : error?.startsWith('capture-superseded') ? 'superseded' : 'error'

/** Observes the active display, and remembers what it showed for the checks of the actions that follow. */
export function createComputerTurn(desktop: Desktop, { run, focus, taskFocus, dialogs }: Checks) {
  const { platform, accessibility, perception, permissions, browsers } = desktop
  const captureStage = createCaptureStage(desktop, run)
  // Number of the newest guarded capture. A turn that finds a higher number than its own has been
  // overtaken.
  let guardedCaptures = 0

  function remember(
    stage: CaptureStage,
    { elements }: PixelStage,
    id?: string,
    state?: ComputerFocusState,
  ): void {
    const { at, window, display, front } = stage
    const { screenshot, width, height, displayBounds } = stage.capture
    // Without a window rectangle there is no layout to compare with later.
    const layout = window ? { win: window, snap: layoutSnapshot(stage.elements, window) } : undefined
    // A text-only turn records no capture, so thumbnail then has no remembered display and
    // resolves one itself.
    const capture = screenshot
      ? { at, width, height, displayBounds, displayId: display.id, layout }
      : undefined
    const owner = state?.owner ?? undefined
    // The rows of a credential app are kept out of memory as well as out of the answer.
    const rows = isCredentialApp(front) ? [] : elements
    run.memory.record({ at, elements: rows, capture, owner, seen: state?.seenWindows }, id)
    taskFocus.observe(front)
    // The guard needs both a focus state and an id. Unguarded turns have no state, so they fill
    // the memory but leave the guard alone.
    if (!state || !id) return
    const app = { name: state.name ?? '', bundle: state.bundle ?? '' }
    // With an owner the observation is tied to that window. Otherwise the guard gets just the
    // app's name and bundle, which is the case of a read-only frame.
    if (owner) run.guard.recordObservation(id, owner)
    else run.guard.recordBootstrap(id, app)
    if (owner && run.pin.armed()) run.taskWindow = { ...app, ...owner }
  }

  function present(
    stage: CaptureStage,
    rows: PixelStage & BrowserRows,
    request: ComputerTurnRequest,
  ): ComputerObservation {
    const { front, display, completeness } = stage
    const { screenshot, width, height, displayBounds } = stage.capture
    const { elements } = rows
    const text = rows.browserNote + screenText(rows, { ask: run.ask, system: platform.os.name, completeness })
    const facts = perception.live.windowFacts()
    // The browser's own url comes first. The live feed's url is used only if its app is the front
    // app, since the feed may lag behind.
    const url = rows.domUrl ?? (facts && sameApp({ name: facts.app, bundle: '' }, front) && facts.url)
    return {
      ok: true,
      screenshot,
      width,
      height,
      displayBounds,
      displays: platform.screen.displays().map(({ id, bounds }) => {
        const active = id === display.id
        return { id, bounds, active, ...presentFields({ frontmostApp: active && front.name }) }
      }),
      axText: request.includeHandleIds ? formatAxTextWithHandles(text, elements) : text,
      elements,
      ...presentFields({ frontApp: front.name, appKey: front.appKey, url }),
    }
  }

  async function computerTurnInner(
    request: ComputerTurnRequest,
    trace: ObserveTrace,
  ): Promise<ComputerObservation> {
    const textOnly = request.textOnly === true
    const guarded = focus.requiresComputerFocus(request)
    // Both numbers are taken before the first await. If turn 1 is still reading when turn 2
    // starts, the counter stands at 2 and turn 1 is dropped; arming the pin anew changes the epoch
    // with the same effect.
    const [turn, epoch] = [guarded ? ++guardedCaptures : 0, run.pin.armEpoch()]
    const before = guarded ? await focus.readComputerFocusState() : undefined
    // Refuses before any capture, except for the two cases in which a frame may be shown without
    // authorising input.
    if (before?.reason && !allowsReadOnlyFrame(before))
      return {
        ...computerCaptureRefusal(before.reason),
        ...presentFields({ expectedFront: before.expectedFront }),
      }

    const stage = await captureStage(textOnly, guarded)
    const { screenshot } = stage.capture
    Object.assign(trace, { partial: stage.partial, pixels: !!screenshot, pixelSource: stage.pixelSource })
    // The same constant object must be returned here, because observe compares by identity to tell
    // this failure from others.
    if (!textOnly && !screenshot && stage.elements.length === 0) return CAPTURE_FAILED
    // The identity and the last input time describe the window that was in front at the start. A
    // pixelsAt of 0 says that there is no picture.
    const page = await browsers.withBrowserDom(stage.elements, stage.front.name, stage.display, {
      identity: before?.owner
        ? { ...before.owner, inputAt: perception.live.front()?.lastInputAt ?? 0 }
        : undefined,
      pixelsAt: screenshot ? stage.at : 0,
    })
    // The reads took time, so the owner is read again. If the window in front has changed, its
    // rows and picture may belong to different windows and nothing is stored.
    if (before?.owner && !sameOwner((await focus.readComputerFocusState(1)).owner, before.owner))
      return computerCaptureRefusal('changed')

    // Process and window together form the key, so pid 512 with window 7 gives 512:7. Without an
    // owner there is no key.
    const budgetKey = before?.owner ? `${before.owner.pid}:${before.owner.windowId}` : undefined
    // The pixel stage starts from the page's elements and is spread last. In the other order, the
    // page's list would overwrite the words added from the frame.
    const rows = {
      ...page,
      ...(await addPixelRows(perception, { ...stage, elements: page.elements }, budgetKey)),
    }
    const { ocrAnswered, ocrLevel, ocrReason } = rows
    Object.assign(trace, {
      rows: rows.elements.length,
      ...presentFields({ ocrAnswered, ocrLevel, ocrReason }),
    })
    // Checked after the last await and before anything is stored, so an overtaken turn cannot
    // replace newer memory.
    if (guarded && (turn !== guardedCaptures || epoch !== run.pin.armEpoch())) return SUPERSEDED

    // Must come before the text is formatted with handles for these same rows.
    if (request.includeHandleIds)
      accessibility.registerStableHandlesForCapture(rows.elements, before?.owner?.pid)
    remember(stage, rows, request.observationId, before)
    const observation = span('perception.format', {}, () => present(stage, rows, request))
    if (request.observationId)
      observation.observationSeq = desktop.noteVerdictObservation(request.observationId)
    // The dialog read began earlier, and may have missed a password manager that came forward since.
    return isCredentialApp(stage.front)
      ? { ...observation, screenshot: '', axText: '', elements: [] }
      : observation
  }

  async function mergeObservation(
    result: ComputerObservation,
    facts: SystemFacts,
  ): Promise<ComputerObservation> {
    const merged = mergeSystemObservation(result, facts)
    if (facts.systemDialog?.kind === 'credential') {
      console.log(
        `[jarn-sysmodal] capture: a password manager is in front (${facts.systemDialog.owner}); frame and rows withheld`,
      )
    }
    // Merging may have removed the picture, so the feed is kept watching and the image fitted to
    // its byte limit only if one is left.
    if (!merged.screenshot) return merged
    desktop.changeFeed()?.keepWatching()
    return {
      ...merged,
      screenshot: await fitJpegBase64(merged.screenshot, IMAGE_ROUTE_BUDGETS.computer.maxBytes),
    }
  }

  async function observe(request: ComputerTurnRequest, trace: ObserveTrace): Promise<ComputerObservation> {
    // The catch is attached at once, because the early returns below never await this promise and
    // a rejection would go unhandled. A failed read counts as no facts.
    const systemFacts = dialogs.observe().catch((): SystemFacts => ({}))
    // Without the permission, only a page's controls can be pressed.
    const mayAct = !focus.requiresComputerFocus(request) || run.mayAct('computerTurn')
    const result = await computerTurnInner(request, trace)
    // Comes before the look at ok, so a failed observation, which has no elements, also reports
    // the missing input permission.
    if (!mayAct && !result.elements?.some(isPageRow)) return INPUT_DENIED
    if (result.ok) return mergeObservation(result, await systemFacts)
    // Just an empty capture can be blamed on the screen permission; focus refusals and superseded
    // turns are other objects and fall through.
    const isDenied =
      result === CAPTURE_FAILED && ['denied', 'restricted'].includes(permissions.screenAccessStatus())
    if (isDenied) return { ...result, denied: 'screen' }
    // A dialog of the system takes the front without an ordinary window. The caller waits for it, not for the focus.
    const { systemDialog } = await systemFacts
    // The failure becomes an ok result with empty contents, so the caller sees the dialog as the
    // thing to wait for.
    return systemDialog ? { ok: true, screenshot: '', axText: '', elements: [], systemDialog } : result
  }

  return {
    computerTurn(request: ComputerTurnRequest = {}): Promise<ComputerObservation> {
      const pixelsRequested = request.textOnly !== true
      // computerTurnInner fills this in as it goes. A turn refused before the capture therefore
      // reports these defaults, and one refused later reports what it had reached.
      const trace: ObserveTrace = {
        rows: 0,
        partial: false,
        pixels: false,
        pixelsRequested,
        pixelSource: 'none',
      }
      return span('perception.observe', {}, () => observe(request, trace), {
        endArgs: (result) => ({ ...trace, ok: result.ok, ...(!result.ok && { outcome: outcomeOf(result) }) }),
      })
    },

    /** A tiny picture of the display that was last observed, which the coach polls to see whether anything has moved. */
    async thumbnail(): Promise<ComputerThumbnail> {
      // During onboarding no capture is attempted until screen access has been granted.
      if (desktop.setup.isOnboardingOpen() && permissions.screenAccessStatus() !== 'granted')
        return CAPTURE_FAILED
      try {
        // The remembered display may have been unplugged since, in which case the active one is
        // resolved afresh.
        const observed = run.memory.current()?.capture?.displayId
        const display =
          platform.screen.displays().find(({ id }) => id === observed) ??
          perception.capture.resolveActiveDisplay(null, []).display
        const { screenshot, thumbprint } = await span(
          'perception.screenshot',
          { thumb: true, via: 'desktopCapturer' },
          () => perception.capture.captureScreenJpeg({ display, ...THUMB }),
          { endArgs: screenshotArgs },
        )
        // The screenshot just decides success; what is sent is the thumbprint's bytes in base64.
        return screenshot
          ? { ok: true, thumb: Buffer.from(thumbprint ?? []).toString('base64') }
          : CAPTURE_FAILED
      } catch (error) {
        // A thrown capture error prompts a look at the permission, while an empty picture does
        // not.
        permissions.checkScreenAccess('computerTurn')
        console.log('[jarn-desktop] computerTurn FAILED:', messageOf(error))
        return CAPTURE_FAILED
      }
    },
  }
}
