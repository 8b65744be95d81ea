import type { PageJsState, PageScriptQuestion } from '../../../../../shared/ipc/browser-page.ts'
import { yesOrNo } from '../../../../../shared/replies/plain-reply.ts'
import { messageOf } from '../../../../../shared/util/message-of.ts'
import { pause } from '../../../../../shared/util/pause.ts'
import type { RunBrowserScript } from '../../osascript.ts'
import { parseWindowReply } from '../../replies.ts'
import { closeWindowScript, newWindowScript, raiseWindowScript } from '../../scripts/windows.ts'
import type { BrowserJsTarget } from '../../targets.ts'
import type { PageJsSwitch } from '../switch.ts'
import { createHeldQuestions } from './held-questions.ts'
import { jsAllowManualLine, jsAllowQuestion } from './wording.ts'

const QUESTION_HOLD_MS = 45_000
const MANUAL_HOLD_MS = 120_000
const WATCH_STEP_MS = 1500
/** Chromium writes its preferences about ten seconds after a change. */
const JS_ALLOW_CONFIRM_MS = 12_000
const CONFIRM_STEP_MS = 500

interface OfferDeps {
  runBrowserScript: RunBrowserScript
  pageJs: PageJsSwitch
  ask(question: PageScriptQuestion): void
  /** The setting in the browser's saved preferences; undefined when they can't be read. */
  savedOn(app: string): Promise<boolean | undefined>
}

/** Offers to turn page scripts on in a browser that background work needs, once for each browser. */
export function createJsAllowOffer({ runBrowserScript, pageJs, ask, savedOn }: OfferDeps) {
  const questions = createHeldQuestions(ask)
  const offered = new Set<string>()
  const inFlight = new Map<string, Promise<boolean>>()

  /** The Developer menu is greyed out while a Chromium browser has no window. */
  async function enableInNewWindow(browser: BrowserJsTarget): Promise<PageJsState> {
    const made = await runBrowserScript(newWindowScript(browser), { argv: ['about:blank'], timeoutMs: 8000 })
    const ids = made.ok && parseWindowReply(made.out)
    if (!ids) return 'no-window'
    await runBrowserScript(raiseWindowScript(browser, ids.windowId))
    const state = await pageJs.enablePageJs(browser)
    // A browser may unload its profile with its last window, before it has saved the setting.
    if (state === 'on') await confirmSaved(browser.app)
    await runBrowserScript(closeWindowScript(browser, ids.windowId), { timeoutMs: 5000 })
    return state
  }

  async function confirmSaved(app: string): Promise<void> {
    for (let waitedMs = 0; waitedMs < JS_ALLOW_CONFIRM_MS; waitedMs += CONFIRM_STEP_MS) {
      if ((await savedOn(app).catch(() => undefined)) !== false) return
      await pause(CONFIRM_STEP_MS)
    }
  }

  async function waitForUser(browser: BrowserJsTarget, state: PageJsState): Promise<boolean> {
    const ended = new AbortController()
    const isOn = async () => (await pageJs.readState(browser)) === 'on'
    async function watchMenu(): Promise<void> {
      do await pause(WATCH_STEP_MS)
      while (!ended.signal.aborted && !(await isOn()))
      ended.abort()
    }
    const question = jsAllowManualLine(browser, { developMissing: state === 'needs-develop-menu' })
    void watchMenu()
    await questions.hold({ question, choices: ['Done', 'Not now'], holdMs: MANUAL_HOLD_MS }, ended.signal)
    ended.abort()
    return isOn()
  }

  async function runOffer(browser: BrowserJsTarget): Promise<boolean> {
    const question = jsAllowQuestion(browser)
    const choices = ['Turn it on', 'Not now']
    const reply = await questions.hold({ question, choices, holdMs: QUESTION_HOLD_MS })
    if (yesOrNo(reply ?? '', { choices }) !== 'yes') return false
    let state = await pageJs.enablePageJs(browser)
    if (state === 'no-window' && browser.family === 'chromium') state = await enableInNewWindow(browser)
    if (state === 'denied' || state === 'not-running') return false
    return state === 'on' || waitForUser(browser, state)
  }

  return {
    /** Takes the user's reply to a question that `ask` posed. */
    settle: questions.settle,

    /** Resolves with whether the setting is on afterwards. */
    offerBrowserJsAllow(browser: BrowserJsTarget): Promise<boolean> {
      const { app } = browser
      if (offered.has(app)) return inFlight.get(app) ?? Promise.resolve(false)
      offered.add(app)
      const offer = runOffer(browser)
        .catch((error) => {
          console.log(`[jarn-js-allow] ${app}: offer failed (${messageOf(error)}); using the fallback`)
          return false
        })
        .finally(() => inFlight.delete(app))
      inFlight.set(app, offer)
      return offer
    },
  }
}
