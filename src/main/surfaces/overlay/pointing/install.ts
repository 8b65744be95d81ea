/*
 * Wires a `PointingMarkHost` to the screen, the overlay, the voice keys and the ask events. Hold
 * changes reported by `voice` start, finish or end a stroke, while ask starts and ends go to
 * `attached`, which shares `surfaces.pointingHold` with the host. Two IPC operations let the task
 * pages read the result. The listeners are added only when the lifecycle starts, and quitting
 * discards a stroke that is still open.
 */
import type { Platform } from '../../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { registerDomainOp } from '../../../ipc/domain-channels.ts'
import { emitDomainEvent } from '../../../ipc/domain-events.ts'
import { TASK_PAGES } from '../../../ipc/own-pages.ts'
import type { Lifecycle } from '../../../lifecycle/lifecycle.ts'
import { currentDiagAskId, onDiagAsk } from '../../../telemetry/diag/events.ts'
import type { Surfaces } from '../../install.ts'
import { postIslandNotice } from '../../island-notices.ts'
import { type PointingHostDeps, PointingMarkHost } from './host.ts'
import { createNoClickHint } from './no-click-hint.ts'

/** For this long after Jarn's own input, the pointer's path is not the user's. */
const SYNTH_BUSY_MS = 400
/** The overlay stays up while the trail fades. */
const TRAIL_FADE_MS = 450

type HoldChange =
  { action: 'start'; source: string } | { action: 'commit' } | { action: 'abort'; reason: string }

interface PointingDeps extends Pick<PointingHostDeps, 'capture' | 'composite'> {
  platform: Platform
  lifecycle: Lifecycle
  surfaces: Surfaces
  overlay: { canvas: { hideIfUnused(): void } }
  voice: { onHoldChange(listener: (change: HoldChange) => void): unknown }
  input: { lastSynthInputAt(): number }
}

/** Circling or underlining something while the talk keys are held. */
export function installPointing(deps: PointingDeps): void {
  const { platform, lifecycle, surfaces, overlay, voice, input, capture, composite } = deps
  const { attached } = surfaces
  const host = new PointingMarkHost({
    screen: platform.screen,
    hold: surfaces.pointingHold,
    capture,
    composite,
    // Input at t=1000 makes this true up to t=1399 and false from t=1400. The host drops its
    // samples while it is true, and gives up a finished mark if it is true at the end.
    busy: () => Date.now() - input.lastSynthInputAt() < SYNTH_BUSY_MS,
    hintNoClick: createNoClickHint(postIslandNotice),
    onDrawing: (on) => emitDomainEvent(surfaces.getCharacterWindow(), IPC_DOMAIN.ptt, 'ptt:drawing', on),
    trail(points) {
      surfaces.showPointingTrail(points)
      // `unref` keeps this timer from holding the process open at quit.
      if (points.length === 0) setTimeout(() => overlay.canvas.hideIfUnused(), TRAIL_FADE_MS).unref()
    },
  })

  // A start from another source opens no stroke, so the commit or abort that follows it finds none
  // and returns at once. Only `helper_cancel` goes through `interrupt`, which may show the
  // no-click hint.
  function followHold(change: HoldChange): void {
    if (change.action === 'commit') host.finish()
    else if (change.action === 'abort' && change.reason === 'helper_cancel') host.interrupt()
    else if (change.action === 'abort') host.discard(change.reason)
    // In a hold that the island's button opened, the pointer only moves to and from that button.
    else if (change.source === 'hotkey') host.begin()
  }

  lifecycle.onStart('pointing', () => {
    voice.onHoldChange(followHold)
    onDiagAsk(({ phase, id, source }) => {
      if (id && phase === 'start') attached.notePointingAskStart(id, source)
      else if (id) attached.clearAttachments(id)
    })
    // The ask id is read at the time of the call, not at registration. Only a literal `true` marks
    // the call as background work.
    registerDomainOp(
      platform.messages,
      IPC_DOMAIN.island,
      'jarn:pointing:context',
      { callers: TASK_PAGES },
      (_event, options) =>
        attached.attachedContextSettled(currentDiagAskId(), asObject(options)?.background === true),
    )
    registerDomainOp(
      platform.messages,
      IPC_DOMAIN.island,
      'jarn:pointing:pending',
      { callers: TASK_PAGES },
      () => attached.pointingMarkPending(),
    )
  })
  // Does nothing when no stroke is open; otherwise it stops the sampling interval.
  lifecycle.onCleanUp('before-quit', 'pointing', () => host.discard('quit'))
}
