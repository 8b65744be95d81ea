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
  /** Whose page has felt the pointer last. */
  pointedOwner(): PageOwner
}

/**
 * Points at what the screen shows. Chromium learns a little late what lies where, so the pointer moves until
 * the right page has felt it; one that hangs never does.
 */
export function createAim({ devtools, screen, input, pointedOwner }: AimDeps): Aim {
  return async (who, at) => {
    const owner = await screen.call('ownerAt', at)
    for (let move = 0; move < MAX_MOVES; move++) {
      await input.movePointer(who, at)
      await runScript(devtools, screen.session, afterFrames(1))
      if (pointedOwner() === owner) return
    }
  }
}
