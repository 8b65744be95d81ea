import { guardPageSend } from '../ipc/page-send.ts'
import type { Jarn } from '../jarn.ts'
import { reportError } from '../logging/error-reports.ts'
import { attachRendererLogging } from '../logging/log.ts'
import { track } from '../telemetry/analytics/track.ts'
import { onChildProcessGoneForAudio } from './audio-service.ts'
import { createCharacterKeeper } from './character-keeper.ts'
import { createCharacterWindow } from './character-window.ts'
import { createIsland } from './island.ts'
import { OwnAccessibility } from './own-accessibility.ts'
import { createPageGuard } from './page-guard.ts'

export type Surfaces = ReturnType<typeof createSurfaces>

/** Jarn's own windows. */
function createSurfaces(jarn: Jarn) {
  const { platform, shutdown } = jarn
  const { application, os, windows } = platform
  const guard = createPageGuard({
    openAddress: os.openAddress,
    isAppShuttingDown: shutdown.isAppShuttingDown,
    processGoneDisposition: shutdown.processGoneDisposition,
    reportError,
    track,
  })
  application.on('window-created', (window) => guardPageSend(window.page))
  application.on('page-process-gone', guard.onRenderProcessGone)
  application.on('child-process-gone', (details) => {
    guard.onChildProcessGone(details)
    onChildProcessGoneForAudio(details, { ...jarn.audio, windows: windows.all })
  })

  const accessibility = new OwnAccessibility(application, console.log)
  const island = createIsland({
    platform,
    hardenPageContents: guard.hardenPageContents,
    isAppShuttingDown: shutdown.isAppShuttingDown,
    noteIslandState: jarn.exitMarkers.noteIslandState,
    followUpdate: (change) => accessibility.follow(change),
  })
  const character = createCharacterKeeper({
    windows,
    createCharacterWindow: (onRendererGone) =>
      createCharacterWindow(
        {
          platform,
          hardenPageContents: guard.hardenPageContents,
          onPressed() {
            if (!jarn.permissions.resumePermissionCardAfterSettings())
              island.showIsland({ reason: 'character', force: true })
          },
        },
        onRendererGone,
      ),
    attachRendererLogging,
    isAppShuttingDown: shutdown.isAppShuttingDown,
  })
  return {
    hardenPageContents: guard.hardenPageContents,
    ...island,
    openCharacter: character.open,
    getCharacterWindow: character.getWindow,
    liveCharacter: character.live,
  }
}

export function installSurfaces(jarn: Jarn): void {
  jarn.surfaces = createSurfaces(jarn)
}
