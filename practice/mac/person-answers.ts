import type { Answers } from '../../src/platform/chromium/peer.ts'
import type { PersonCalls } from '../../src/platform/chromium/protocol.ts'
import type { Point } from '../../src/platform/screen.ts'
import { afterFrames, runScript } from './chromium/screen-page.ts'
import type { MacParts } from './mac.ts'

const MAX_FRAMES = 50

/** What a stand-in for the person in front of the Mac can do and see. */
export function answerPerson(mac: MacParts): Answers<PersonCalls> {
  const { devtools, screen, state, frames, input, jarn } = mac

  const shown = (frames: number) => runScript(devtools, screen.session, afterFrames(frames))

  /** Chromium learns a little late what the screen's page has changed. A page that hangs never follows. */
  async function until(isSettled: () => boolean, help: (frame: number) => Promise<void> | undefined) {
    for (let frame = 1; frame <= MAX_FRAMES; frame++) {
      await help(frame)
      await shown(1)
      if (isSettled()) return
    }
  }

  /** Points at what the screen shows: the page that lies there must have felt the pointer. */
  async function aim(at: Point) {
    const owner = await screen.call('ownerAt', at)
    await until(
      () => mac.pointedOwner() === owner,
      () => input.movePointer('person', at),
    )
  }

  /** Waits until the keyboard is where the screen shows it. */
  async function lookAtCursor() {
    await shown(2)
    const frame = await screen.call('findFocused')
    await until(
      () => frames.focused() === frame,
      // Two moves of the focus close together can leave Chromium with the first of them.
      (wait) => (wait % 10 === 0 ? screen.call('focusAgain') : undefined),
    )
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
      await lookAtCursor()
      await input.typeText('person', text)
    },
    async pressKeys({ keys }) {
      await lookAtCursor()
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
