import type { Answers } from '../../src/platform/chromium/peer.ts'
import type { PersonCalls } from '../../src/platform/chromium/protocol.ts'
import { afterFrames, runScript } from './chromium/screen-page.ts'
import type { MacParts } from './mac.ts'

/** The handlers for a simulated person's calls. */
export function answerPerson(mac: MacParts): Answers<PersonCalls> {
  const { devtools, screen, state, frames, input, aim, helper, jarn } = mac

  const shown = (frames: number) => runScript(devtools, screen.session, afterFrames(frames))

  return {
    movePointer: (to) => aim('person', to),
    async click({ button, count, ...at }) {
      await aim('person', at)
      await input.click('person', at, button, count)
    },
    async drag({ from, to }) {
      await aim('person', from)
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
    setCutout: ({ cutout }) => state.change({ cutout }),
    openApp: ({ name }) => mac.openApp(name),
    copy: (clips) => screen.call('writeClips', clips),
    showAlert: (alert) => screen.call('showAlert', alert),
    breakHelper: helper.break,
    run: ({ script }) => runScript(devtools, screen.session, script),
    runInPage: ({ page, script }) => frames.runInPage(page, script),
    crashPage: ({ page }) => frames.crashPage(page),
    launchJarn: ({ args }) => ({ pid: jarn.launch(args) }),
    shutDown: () => mac.shutDown(),
  }
}
