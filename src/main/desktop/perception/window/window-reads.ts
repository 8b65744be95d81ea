/*
 * Supplies the text of the window that the user works in and ties the picture functions to the
 * same live observation. `storeText` answers from what has already been observed, while `dumpText`
 * makes a fresh accessibility read of the window that `userWindows` picks. Both give null for a
 * sensitive screen, and both are handed to `createScreenPrefetch`, which calls them.
 */
import { windowTextOf } from '../../accessibility/window-text.ts'
import type { Apps } from '../../apps/install.ts'
import { isTerminalTarget } from '../../focus/app-keys.ts'
import type { PerceptionService } from '../live/service.ts'
import { identityOf, sensitiveScreen } from '../privacy/sensitive-screen.ts'
import { createScreenPrefetch } from './prefetch.ts'
import { createWindowFrames, type WindowFramesDeps } from './window-frames.ts'

const PREFETCH_TEXT_MAX = 12_000

interface WindowReadsDeps extends Omit<WindowFramesDeps, 'readLive'> {
  live: PerceptionService
  apps: WindowFramesDeps['apps'] & Pick<Apps, 'getLastUserFrontmostApp'>
}

/** The text and the pictures of the window that the user works in. */
export function createWindowReads(deps: WindowReadsDeps) {
  const { live, apps } = deps
  const frames = createWindowFrames({ ...deps, readLive: live.read })
  const userInFront = () => {
    const front = live.front()
    return front && !apps.isJarnApp(front.app, front.bundle) ? front : null
  }

  const prefetch = createScreenPrefetch({
    // While Jarn is in front, `userInFront` is null and the last app that the user had in front is
    // named instead.
    frontApp: () => userInFront()?.app ?? apps.getLastUserFrontmostApp()?.name ?? '',
    storeSettle: async (ms) => userInFront() !== null && live.waitForComplete(ms),
    windowFrame: frames.windowFrame,

    storeText() {
      const front = userInFront()
      const seen = front && live.read()
      // The bundle id is added from the front app, because a localised name alone may not identify
      // a sensitive app.
      if (!seen || sensitiveScreen({ ...seen, bundle: front.bundle }, seen.elements)) return null
      return {
        text: windowTextOf(seen.elements, PREFETCH_TEXT_MAX),
        app: seen.app,
        complete: !seen.partial,
        cutsDocument:
          !isTerminalTarget(front.app, front.bundle ?? '') &&
          seen.elements.some(({ tag, value }) => tag === 'textarea' && !!value),
      }
    },

    async dumpText() {
      const { target } = await frames.userWindows()
      if (!target) return null
      const { app, pid, bundle = '' } = target
      const { elements } = await deps.elementsAtDetailed({
        focusedWindow: true,
        pid,
        quiet: true,
        // A terminal's text begins with its oldest lines. The latest ones are read by themselves.
        ...(!isTerminalTarget(app, bundle) && { textMax: PREFETCH_TEXT_MAX }),
      })
      // The address is looked up before the text is released, since `sensitiveScreen` weighs it
      // together with the rows.
      const url = await frames.addressOf(app, elements)
      return sensitiveScreen({ ...identityOf(target), url }, elements)
        ? null
        : { text: windowTextOf(elements, PREFETCH_TEXT_MAX), app }
    },
  })

  return { frames, prefetch }
}
