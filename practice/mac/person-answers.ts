/*
 * Turns a simulated person's calls into input on the practice Mac, or into changes of its state
 * and screen. Pointer actions first aim, then act at the same point, and typing and dragging wait
 * for some frames so that the page can catch up. Most other calls go straight to the part that
 * does the work.
 */
import type { Answers } from '../../src/platform/chromium/peer.ts'
import type { PersonCalls } from '../../src/platform/chromium/protocol.ts'
import { afterFrames, runScript } from './chromium/screen-page.ts'
import { SECOND_DISPLAY_WIDTH } from './displays.ts'
import type { MacParts } from './mac.ts'

/**
 * The most frames to wait for a resize before setSecondDisplay fails.
 */
const RESIZE_FRAMES = 300
const START_PX = 8

/** The handlers for a simulated person's calls. */
export function answerPerson(mac: MacParts): Answers<PersonCalls> {
  const { devtools, screen, state, frames, input, aim, helper, jarn } = mac

  // Resolves once the screen's page has drawn that many frames, so the wait follows the page's
  // pace and not a clock.
  const shown = (frames: number) => runScript(devtools, screen.session, afterFrames(frames))

  return {
    ...mac.hardware.answers,
    movePointer: (to) => aim('person', to),
    async click({ button, count, ...at }) {
      await aim('person', at)
      await input.click('person', at, button, count)
    },
    async drag({ from, to }) {
      await aim('person', from)
      await input.pressButton('person', from)
      await shown(3)
      // A drag begins with a small move within what is dragged.
      const start = Math.min(1, START_PX / Math.hypot(to.x - from.x, to.y - from.y))
      // From (0, 0) to (30, 40) the distance is 50, so start is 8 / 50 = 0.16 and this move goes
      // to (4.8, 6.4). For a drag of less than 8 pixels, or of none, start is capped at 1 and this
      // move already reaches the end.
      await input.movePointer('person', {
        x: from.x + (to.x - from.x) * start,
        y: from.y + (to.y - from.y) * start,
      })
      await shown(3)
      await input.movePointer('person', to)
      await input.releaseButton('person', to)
    },
    async scroll({ at, by }) {
      await aim('person', at)
      await input.scroll('person', at, by)
    },
    async typeText({ text }) {
      await shown(3)
      await input.typeText('person', text)
    },
    async pressKeys({ keys }) {
      await shown(3)
      await input.pressKeys('person', keys)
    },
    say({ text }) {
      mac.onSay?.(text)
      return mac.sound.say(text)
    },
    setHeadset: ({ plugged }) => state.change({ headset: plugged }),
    microphoneUsers: mac.sound.microphoneUsers,
    takeSpeakerSound: mac.sound.takeSpeakerSound,
    picture: () => mac.pictures.whole(),
    setPermission: ({ permission, word }) => void mac.permissions.set(permission, word),
    // Only the state is set here; its listener in startMac tells the hosts and the screen.
    setPower: ({ event }) => state.change({ asleep: event === 'suspend' }),
    setCutout: ({ cutout }) => state.change({ cutout }),
    async setSecondDisplay({ on }) {
      const { width, height } = state.facts().displays[0]!.bounds
      // The split is set before the screen grows and removed only after it has shrunk, so the
      // wider screen is never without one. The display count comes from the page's own news, which
      // is why the loop waits for it.
      if (on) await screen.call('splitAt', { x: width })
      await screen.resize({ width: width + (on ? SECOND_DISPLAY_WIDTH : 0), height })
      // The page learns its new size with a later frame.
      for (let frame = 0; frame < RESIZE_FRAMES && state.facts().displays.length > 1 !== on; frame++)
        await shown(1)
      if (state.facts().displays.length > 1 !== on) throw new Error('The screen did not change its size.')
      if (!on) await screen.call('splitAt', { x: null })
    },
    openApp: ({ name }) => mac.openApp(name),
    copy: (clips) => screen.call('writeClips', clips),
    showAlert: (alert) => screen.call('showAlert', alert),
    breakHelper: helper.break,
    run: ({ script }) => runScript(devtools, screen.session, script),
    runInTab: ({ tab, script }) => frames.runInTab(tab, script),
    runInPage: ({ page, script }) => frames.runInPage(page, script),
    pageHeapMb: ({ page }) => frames.heapMb(page),
    crashPage: ({ page }) => frames.crashPage(page),
    launchJarn: ({ args }) => ({ pid: jarn.launch(args) }),
    jarnRuns: () => jarn.runs(),
    practiceAccount: () => mac.account ?? null,
    shutDown: () => mac.shutDown(),
  }
}
