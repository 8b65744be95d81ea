import type { Answers } from '../../src/platform/chromium/peer.ts'
import type { PersonCalls } from '../../src/platform/chromium/protocol.ts'
import type { Point } from '../../src/platform/screen.ts'
import { afterFrames, runScript } from './chromium/screen-page.ts'
import type { MacParts } from './mac.ts'

const MAX_MOVES = 50

/** What a stand-in for the person in front of the Mac can do and see. */
export function answerPerson(mac: MacParts): Answers<PersonCalls> {
  const { devtools, screen, state, frames, input, jarn } = mac

  const shown = (frames: number) => runScript(devtools, screen.session, afterFrames(frames))

  /**
   * Points at what the screen shows. Chromium learns a little late what lies where, so the pointer moves until
   * the right page has felt it; one that hangs never does.
   */
  async function aim(at: Point) {
    const owner = await screen.call('ownerAt', at)
    for (let move = 0; move < MAX_MOVES; move++) {
      await input.movePointer('person', at)
      await shown(1)
      if (mac.pointedOwner() === owner) return
    }
  }

  return {
    movePointer: aim,
    async click({ button, count, ...at }) {
      await aim(at)
      await input.click('person', at, button, count)
    },
    async drag({ from, to }) {
      await aim(from)
      await input.pressButton('person', from)
      await shown(3)
      await input.movePointer('person', to)
      await input.releaseButton('person', to)
    },
    async typeText({ text }) {
      await shown(3)
      await input.typeText('person', text)
    },
    async pressKeys({ keys }) {
      await shown(3)
      await input.pressKeys('person', keys)
    },
    picture: () => mac.pictures.whole(),
    setPermission: ({ permission, word }) => void mac.permissions.set(permission, word),
    setPower: ({ event }) => state.change({ asleep: event === 'suspend' }),
    openApp: ({ name }) => mac.openApp(name),
    run: ({ script }) => runScript(devtools, screen.session, script),
    runInPage: ({ page, script }) => frames.runInPage(page, script),
    crashPage: ({ page }) => frames.crashPage(page),
    launchJarn: ({ args }) => ({ pid: jarn.launch(args) }),
    shutDown: () => mac.shutDown(),
  }
}
