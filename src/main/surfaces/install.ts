import type { Platform } from '../../platform/platform.ts'
import { guardPageSend } from '../ipc/page-send.ts'
import type { ExitMarkers } from '../lifecycle/exit-markers.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import { reportError } from '../logging/error-reports.ts'
import { attachRendererLogging } from '../logging/log.ts'
import type { Storage } from '../storage/install.ts'
import { track } from '../telemetry/analytics/track.ts'
import { onChildProcessGoneForAudio } from './audio-service.ts'
import { createCharacterKeeper } from './character-keeper.ts'
import { createCharacterWindow } from './character-window.ts'
import { createIsland } from './island.ts'
import { OwnAccessibility } from './own-accessibility.ts'
import { createPageGuard } from './page-guard.ts'
import { createStealth } from './stealth.ts'

interface SurfacesDeps {
  platform: Platform
  lifecycle: Lifecycle
  shutdown: Shutdown
  exitMarkers: ExitMarkers
  storage: Storage
  audio: { invalidateOutput(): void }
  /** Returns true if a permission card was waiting for the user's return and is shown again. */
  resumePermissionCardAfterSettings(): boolean
}

export type Surfaces = ReturnType<typeof installSurfaces>

/** Jarn's own windows. */
export function installSurfaces(deps: SurfacesDeps) {
  const { platform, lifecycle, shutdown, exitMarkers, storage, audio } = deps
  const { application, os, windows } = platform
  const guard = createPageGuard({
    openAddress: os.openAddress,
    isAppShuttingDown: shutdown.isAppShuttingDown,
    processGoneDisposition: shutdown.processGoneDisposition,
    reportError,
    track,
  })
  const stealth = createStealth()
  const accessibility = new OwnAccessibility(application, console.log)
  const island = createIsland({
    platform,
    hardenPageContents: guard.hardenPageContents,
    isAppShuttingDown: shutdown.isAppShuttingDown,
    noteIslandState: exitMarkers.noteIslandState,
    followUpdate: (change) => accessibility.follow(change),
  })
  const character = createCharacterKeeper({
    windows,
    createCharacterWindow: (onRendererGone) =>
      createCharacterWindow(
        {
          platform,
          settings: storage.settings,
          registerStealthWindow: stealth.registerStealthWindow,
          hardenPageContents: guard.hardenPageContents,
          onPressed() {
            if (!deps.resumePermissionCardAfterSettings())
              island.showIsland({ reason: 'character', force: true })
          },
        },
        onRendererGone,
      ),
    attachRendererLogging,
    isAppShuttingDown: shutdown.isAppShuttingDown,
  })

  lifecycle.onStart('surfaces', () => {
    application.on('window-created', (window) => guardPageSend(window.page))
    application.on('page-process-gone', guard.onRenderProcessGone)
    application.on('child-process-gone', (details) => {
      guard.onChildProcessGone(details)
      onChildProcessGoneForAudio(details, { invalidateOutput: audio.invalidateOutput, windows: windows.all })
    })
  })
  lifecycle.onCleanUp('will-quit', 'island', () => island.getIslandWindow()?.destroy())
  return {
    hardenPageContents: guard.hardenPageContents,
    ...stealth,
    ...island,
    openCharacter: character.open,
    getCharacterWindow: character.getWindow,
    liveCharacter: character.live,
  }
}
