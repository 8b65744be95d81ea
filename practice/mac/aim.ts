import type { Point } from '../../src/platform/screen.ts'
import type { DevTools } from './chromium/devtools.ts'
import type { Input, Who } from './chromium/input.ts'
import { afterFrames, runScript, type ScreenPage } from './chromium/screen-page.ts'
import type { PageOwner } from './screen/calls.ts'

const MAX_MOVES = 50

export type Aim = (who: Who, at: Point) => Promise<void>

interface AimDeps {
  devtools: DevTools
  screen: ScreenPage
  input: Input
  /** The owner of the page that last received a pointer event. */
  pointedOwner(): PageOwner
}

/**
 * Moves the pointer to a point on the screen. Chromium's hit-test data lags slightly, so the move repeats
 * until the right page has received it, or gives up on a hung page.
 */
export function createAim({ devtools, screen, input, pointedOwner }: AimDeps): Aim {
  return async (who, at) => {
    for (let move = 0; move < MAX_MOVES; move++) {
      await input.movePointer(who, at)
      await runScript(devtools, screen.session, afterFrames(1))
      // A window of Jarn's may take the pointer only once it has come.
      if (pointedOwner() === (await screen.call('ownerAt', at))) return
    }
  }
}
