/*
 * Builds the parts of the overlay around one shared canvas and connects them to the pages. Calls
 * from pages arrive through the handlers registered at lifecycle start, go to the ring,
 * highlights, step card, scene or snow, and those draw through the canvas. Signals for the
 * character travel the other way, as events to its window. The canvas decides when the overlay may
 * hide, so a part has to share this canvas for its drawing to count. The returned object gives the
 * rest of the main process direct access to some of the same parts.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { Point } from '../../../platform/screen.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { OVERLAY_POINTER_HIDE_CHANNEL } from '../../../shared/ipc/overlay.ts'
import { COACH_ACTIONS } from '../../../shared/overlay/step-card.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Surfaces } from '../install.ts'
import { type HelperSpawner, watchPointer } from '../pointer-watch.ts'
import { createActionCompanion } from './agent-pointer/action-companion.ts'
import { createForegroundPointer } from './agent-pointer/foreground-pointer.ts'
import { createOverlayCanvas } from './canvas.ts'
import type { OverlayDesktop } from './desktop.ts'
import type { OutlineDeps } from './outline/deps.ts'
import { createHighlights } from './outline/highlight/highlights.ts'
import { createOwnerReader } from './outline/owner.ts'
import { bindRetainedOutline } from './outline/retained-outline.ts'
import { createRing } from './outline/ring/ring.ts'
import { createSceneHost } from './scene/host.ts'
import { createSnow } from './snow.ts'
import { createStepCard } from './step-card.ts'
import { createTextSearch } from './text-targets/search.ts'

interface OverlayDeps {
  platform: Platform
  lifecycle: Lifecycle
  surfaces: Surfaces
  helper: Pick<HelperSpawner, 'trackHelperChild'> & {
    /** The path of the native helper for one of its persistent modes. */
    helperFor(mode: string): string | null
  }
  desktop: OverlayDesktop
  workspaces: {
    cancelWorkspacePicker(): void
    workspacePickerActive(): boolean
    onWorkspacePickerEnd(listener: () => void): unknown
  }
}

/** Everything that Jarn draws over other apps: its pointer, rings, highlights, annotation marks and snow. */
export function installOverlay({ platform, lifecycle, surfaces, helper, desktop, workspaces }: OverlayDeps) {
  const { os, screen, messages } = platform
  const { overlays, getCharacterWindow } = surfaces
  const { cancelWorkspacePicker, workspacePickerActive } = workspaces
  // The helper's path is looked up when a watcher asks for it, not at installation, and each mode
  // has its own.
  const spawner = (mode: string) => ({
    os,
    axBinaryPath: () => helper.helperFor(mode),
    trackHelperChild: helper.trackHelperChild,
  })
  // The character window is fetched for every move, so a window that was replaced in the meantime
  // is still the one that moves.
  const setCompanion = (centre: Point | null) =>
    surfaces.setOutlineCompanionPosition(getCharacterWindow(), centre)

  // It has to exist before the parts below, since the pointer, for one, adds itself as a layer
  // while it is created. Repainting goes through the layers in the order in which they were added.
  const canvas = createOverlayCanvas({
    screen,
    overlays,
    cancelWorkspacePicker,
    workspacePickerActive,
    onWorkspacePickerEnd: workspaces.onWorkspacePickerEnd,
    setCompanion,
  })
  // This layer has nothing to repaint. It only keeps the overlay from being hidden while a
  // pointing trail is in use.
  canvas.addLayer({ isInUse: surfaces.hasPointingTrail })
  // The spread copies own properties only, and functions are taken off the desktop object further
  // down, so its members must work without being methods of a class instance.
  const texts = createTextSearch({ ...desktop, system: os.name, screen })
  const outlines: OutlineDeps = {
    ...createOwnerReader(desktop),
    screen,
    canvas,
    lastElements: desktop.lastElements,
    screenshotFrame: desktop.screenshotFrame,
    lastSynthInputAt: desktop.lastSynthInputAt,
    // The flag for a partial read is dropped here, so the outlines cannot tell a cut list of
    // elements from a whole one.
    readElements: async (owner) => (await desktop.readElements(owner)).elements,
    findText: texts.hlTextBounds,
    bindRetainedOutline: (request) => bindRetainedOutline(spawner('watchbounds'), request),
    watchPointer: (listener) => watchPointer(spawner('watchclicks'), 'watchclicks', listener),
    sendRingSignal: (signal) =>
      emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.overlay, 'overlay:ringSignal', signal),
  }
  const ring = createRing({ ...outlines, setCoachRingActive: surfaces.setCoachRingActive })
  const highlights = createHighlights(outlines)
  const scene = createSceneHost({
    screen,
    canvas,
    readOwner: outlines.readOutlineOwner,
    screenshotFrame: desktop.screenshotFrame,
    // Passes on the function that stops the watcher, which the scene needs to end its watch.
    watchScroll: (onScroll) => outlines.watchPointer({ onScroll }),
  })
  const snow = createSnow({
    screen,
    canvas,
    tellCharacter: (payload) =>
      emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.overlay, 'overlay:snow', payload),
  })
  const pointer = createForegroundPointer({ screen, canvas, workspacePickerActive })
  const stepCard = createStepCard({ canvas, overlays, workspacePickerActive })

  function relayCoachAction(given: unknown): void {
    // The value comes from a page, so only an exact match with a known action counts; for anything
    // else nothing is closed or sent. Closing happens here first and is then still reported to the
    // character page.
    const action = COACH_ACTIONS.find((known) => known === given)
    // The character page may have crashed since it showed the card.
    if (action === 'close') removeStepCard()
    if (action) emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.overlay, 'overlay:coachAction', action)
  }

  // The close button and the closing notch both end here, so a card never goes away without its
  // ring.
  function removeStepCard(): void {
    stepCard.showCoachStep(null)
    ring.hideRing()
  }

  // Only a cancelled run loses its highlight. The picker, the pointer and the step card with its
  // ring go in either case.
  function hideOverlayForNotchClose(cancelledRun: boolean): void {
    if (cancelledRun) highlights.hlClear('notch-close')
    else if (highlights.hasHighlight())
      console.log(
        '[jarn-desktop] highlight kept on notch close (its run had finished; the box is the result)',
      )
    cancelWorkspacePicker()
    pointer.clear()
    removeStepCard()
  }

  lifecycle.onStart('overlay', () => {
    const ipc = createDomainIpcShim(messages, IPC_DOMAIN.overlay)
    // The buttons of a step card call these from the overlay's own page.
    const fromCard = { callers: [...TASK_PAGES, 'overlay'] } as const
    ipc.handle('jarn:overlay:hideRing', fromCard, () => ring.hideRing())
    ipc.handle('jarn:overlay:highlight', fromCard, (_event, targets) => highlights.highlightTargets(targets))
    ipc.handle('jarn:overlay:coachNext', fromCard, (_event, action) => relayCoachAction(action))
    ipc.handle('jarn:overlay:setInteractive', fromCard, (_event, on) => stepCard.setInteractive(on))

    // The overlay's own page is not among these callers, so a card's buttons cannot start a ring,
    // a step, a scene or snow.
    const fromTask = { callers: TASK_PAGES }
    ipc.handle('jarn:overlay:ring', fromTask, (_event, rect, anchor) => ring.paintHighlight(rect, anchor))
    ipc.handle('jarn:overlay:coachStep', fromTask, (_event, step) => stepCard.showCoachStep(step))
    ipc.handle('jarn:overlay:scene', fromTask, (_event, request) => scene.apply(request))
    ipc.handle('jarn:overlay:snow', fromTask, (_event, request) => snow.setSnow(request))
  })

  // The action companion ends with the canvas's release instead of a plain null, so the character
  // goes back to an outline that is still showing and otherwise to the pointer.
  return {
    canvas,
    pointer,
    hideOverlayForNotchClose,
    getOverlayWindow: overlays.getOverlayWindow,
    showActionCompanion: createActionCompanion({
      screen,
      setCompanion,
      releaseCompanion: canvas.releaseCompanion,
    }),
    stopRingTracker: ring.stopRingTracker,
    highlightTargets: highlights.highlightTargets,
    hlClear: highlights.hlClear,
    hlVeil: highlights.hlVeil,
    stopSnow: snow.stopSnow,
    textInRegion: texts.textInRegion,
    // Sending does not show the overlay, so this call cannot bring it up just to hide something in
    // it.
    hideSettingsPointer: () => canvas.send(OVERLAY_POINTER_HIDE_CHANNEL),
  }
}
