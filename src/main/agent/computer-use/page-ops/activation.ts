import type { ActivationRequest, ExecActionResult } from '../../../../shared/ipc/computer-acts.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { pause } from '../../../../shared/util/pause.ts'
import type { ActivationIdentity } from '../../../desktop/apps/activation-identity.ts'
import { APP_NAME_MAX } from '../../../desktop/apps/app-identity.ts'
import { isSameName } from '../../../desktop/apps/app-names.ts'
import { frontIsOpened } from '../../../desktop/apps/open-outcome.ts'
import { waitForActivatedFocus } from '../../../desktop/focus/activated-focus.ts'
import { ANY_FRONT } from '../../../desktop/focus/computer-focus-guard.ts'
import type { WindowOwner } from '../../../desktop/focus/focus-owner.ts'
import { type AppRef, isSameFront } from '../../../desktop/focus/same-app.ts'
import { isId } from '../../../desktop/helper/system-id.ts'
import type { Checks } from '../executor/checks.ts'
import type { Desktop } from '../executor/deps.ts'
import { computerCaptureRefusal, FOCUS_PAUSE_MS } from '../focus/computer-focus.ts'

const NOT_READY: ExecActionResult = {
  ok: false,
  error:
    'activation-not-ready: The requested app did not become ready within the activation deadline. No clicks or typing were sent.',
}

export interface ResolvedActivation extends ActivationRequest {
  resolved?: Promise<ActivationIdentity | null>
}

/** Returns the handler that brings an app forward, and for an observed run confirms that it arrived. */
export function createActivation(
  { platform, apps, windows }: Desktop,
  { run, focus, terminal }: Checks,
  openOnWindows: (name: string) => Promise<ExecActionResult>,
) {
  const { guard, pin } = run
  const listWindows = () => windows.listWindows({ fresh: true, quiet: true, axProbe: false })

  async function readActivated(): Promise<{ front: AppRef; owner: WindowOwner | null }> {
    const before = await run.readFront()
    const { windows: rows, caps } = await listWindows()
    const front = await run.readFront()
    const isSteady = isSameFront(before, front)
    return { front, owner: isSteady ? apps.focusOwnerWindow(rows, front, process.pid, caps.titles) : null }
  }

  /** Raises the app's window when the activation left the observed one in front. False when the front went elsewhere. */
  async function raiseIfBehind(id: unknown, name: string, pid: number): Promise<boolean> {
    const [target] = (await listWindows()).windows
      .filter((row) => (pid ? row.pid === pid : isSameName(row.app, name)))
      .sort((one, other) => Number(other.onScreen) - Number(one.onScreen) || one.z - other.z)
    if (!target) return true
    const read = async () => {
      const state = await focus.readComputerFocusState()
      return state.reason === 'changed' ? focus.readComputerFocusState() : state
    }
    const position = await guard.activationPosition(id, read, ({ owner, bundle }) =>
      owner ? owner.pid === target.pid : !!bundle && bundle === target.bundle,
    )
    if (position === 'source') {
      const raised = await windows.raiseWindow(target)
      console.log(`[jarn-focus] activation raise ${JSON.stringify({ pid: target.pid, ...raised })}`)
    }
    return position !== 'refused'
  }

  async function confirm(request: ResolvedActivation, name: string, pid: number, source: AppRef) {
    const id = request.observationId
    guard.setExpectedFront(name || ANY_FRONT)
    if (isSameFront(await run.readFront(), source) && !(await raiseIfBehind(id, name, pid)))
      return computerCaptureRefusal('changed')

    const identity = (await request.resolved) ?? null
    const isAsked = ({ name: app, bundle }: AppRef) =>
      isSameName(app, name) || frontIsOpened({ app, bundle }, name, identity)
    const { front, owner, reason } = await waitForActivatedFocus({
      source,
      matchesTarget: (app, window) => (pid && window ? window.pid === pid : isAsked(app)),
      read: readActivated,
      pause: () => pause(FOCUS_PAUSE_MS),
      now: Date.now,
    })
    if (reason === 'timeout') return NOT_READY
    const hasArrived = pid ? owner?.pid === pid : isAsked(front)
    if (hasArrived && (guard.adoptBootstrap(id, owner) || guard.expectCapture(id, owner))) return { ok: true }
    guard.invalidate()
    return computerCaptureRefusal('changed')
  }

  return async function handleActivateApp(request: ResolvedActivation): Promise<ExecActionResult> {
    const pid = isId(request.pid) ? request.pid : 0
    const identity = await request.resolved
    const asked = trimmedText(request.name, APP_NAME_MAX)
    const name = identity?.app || asked
    if (!name) return { ok: false, error: pid ? 'app-unknown' : 'empty' }
    if (run.isJarn({ name, bundle: identity?.bundle ?? '' })) return { ok: false, error: 'self' }

    const epoch = pin.armEpoch()
    const source = await run.readFront()
    if (request.onlyIfJarn && !run.isJarn(source)) return { ok: true }
    const busyTerminal = await terminal.terminalRaiseRefused({ name, bundle: identity?.bundle })
    if (busyTerminal) return { ok: false, error: busyTerminal }
    const guarded = focus.requiresComputerFocus(request)
    if (guarded && guard.bootstrapCurrent(request.observationId)) {
      // Once another app has come forward, only the task's own app may take the front from it.
      const isUnchanged = run.isJarn(source) || guard.isBootstrapFront(source)
      if (!isUnchanged && !(await focus.bootstrapActivationAllowed(request.observationId, name)))
        return computerCaptureRefusal('changed')
    } else {
      const moved = await focus.focusRefusal(request, true)
      if (moved) return moved
    }
    if (pin.armEpoch() !== epoch) return { ok: false, error: 'aborted' }

    if (platform.os.name === 'win32') {
      const raised = await windows.winRaiseAppWindow(pid ? { pid } : { names: [name] }, 0)
      const result = raised.ok ? { ok: true } : await openOnWindows(name)
      if (!result.ok) return result
    } else {
      const error = await run.activate({ name })
      if (error) return { ok: false, error }
    }
    focus.noteAction()
    if (!request.onlyIfJarn && pin.armEpoch() === epoch)
      pin.pin({ name, bundle: identity?.bundle }, 'activate')
    return guarded ? confirm(request, name, pid, source) : { ok: true }
  }
}
