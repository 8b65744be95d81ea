import type { HandoffBrowserChoice } from '../../../shared/tasks/browser-choice.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { isSameBrowser } from '../../browsers/hand-off/pick-browser.ts'
import { jarnBrowserNote, taskBrowserLine } from '../../browsers/hand-off/worker-lines.ts'
import { isSignInUrl } from '../../browsers/own-browser/sign-in/sign-in-pages.ts'
import { BrowserRefusal, type SessionOpening, type WorkerSurface } from '../../browsers/workers/contract.ts'
import { isOnThisComputer, webAddress } from '../../safety/outflow/places.ts'
import type { ToolOutput } from '../contract/worker-tool.ts'
import type { CheckPageAct, TaskBrowser } from './task-browser.ts'
import type { PlaceWindows } from './worker-windows.ts'

/** The user works in the browser, so its window takes no address. */
const REFUSES_ADDRESS = ['firefox-front', 'keyboard-unproven']

export interface BrowserWishes {
  /** What the user did in their browser, which the task goes on with. */
  handoff?: BackgroundTask['handoff']
  /** The browser that the task used before. */
  choice?: HandoffBrowserChoice
  /** The task is about the web, so its browser is chosen at the first use. */
  isWebTask: boolean
  /** A project's task whose goal names a site on which the user has an account. */
  needsAccount?: boolean
  onChoice(choice: HandoffBrowserChoice): void
}

interface BrowserPlaceDeps {
  windows: PlaceWindows
  surface: WorkerSurface
  wishes: BrowserWishes
  /** The task's own browser, in which nobody has signed in. */
  own: TaskBrowser
  /** Its pages in the browser that all tasks share. */
  shared: TaskBrowser
  /** Whether the user can sign in to a site for the task. */
  offersSignIn?: boolean
}

interface PageCall {
  check: CheckPageAct
  /** Aborted once the task has stopped. What it would still open, nobody would close. */
  signal: AbortSignal
}

export type BrowserPlace = ReturnType<typeof createBrowserPlace>

/** Adds a sentence for the worker to what a tool returned. */
function withNote(output: ToolOutput, note: string): ToolOutput {
  if (typeof output !== 'string') return [...output, { type: 'text', text: note }]
  const fields = asObject(parseJson(output))
  return fields ? JSON.stringify({ ...fields, browserNote: note }) : `${output}\n${note}`
}

const STAYS = 'Keep using the browser tool; it stays here for the rest of the task.'

/** What the task has built needs no sign-in. */
function opensOwnWork({ action, url }: JsonObject): boolean {
  const address = textOr(url, '')
  const web = webAddress(address)
  return action === 'open' && (/^file:/i.test(address) || (web !== null && isOnThisComputer(web)))
}

const addressIn = (output: ToolOutput): string =>
  typeof output === 'string' ? textOr(asObject(parseJson(output))?.url, '') : ''

/** Decides in which browser a task works, and moves it when that browser can't be used. It never waits for the user. */
export function createBrowserPlace({
  windows,
  surface,
  wishes,
  own,
  shared,
  offersSignIn = true,
}: BrowserPlaceDeps) {
  const { handoff, isWebTask, needsAccount, onChoice } = wishes
  let { choice } = wishes
  let deciding: Promise<HandoffBrowserChoice> | undefined
  let opening: Promise<SessionOpening> | undefined
  /** The user signed in to their own browser for this task, so it may work there beside them. */
  let isChosenByUser = false
  let hasOfferedScripts = false
  let latestAddress = ''

  function settle(next: HandoffBrowserChoice): HandoffBrowserChoice {
    choice = next
    onChoice(next)
    return next
  }

  function decideBrowser(why: string): Promise<HandoffBrowserChoice> {
    deciding ??= windows.handoffBrowserFor(handoff).then((chosen) => {
      const { mode, app, launch, fallbackReason } = chosen
      const notes = [launch && `launch the user's closed ${app}`, fallbackReason].filter(Boolean)
      console.log(
        `[jarn-background] task browser decided (${why}): ${mode}${notes.map((note) => ` (${note})`).join('')}`,
      )
      return settle(chosen)
    })
    return deciding
  }

  async function closeWindow(): Promise<void> {
    const closing = opening
    opening = undefined
    const opened = await closing?.catch(() => undefined)
    if (!opened?.ok) return
    await opened.session
      .close()
      .catch((error) =>
        console.warn(`[jarn-background] a task's browser window may be left open: ${messageOf(error)}`),
      )
  }

  async function leaveWindow(): Promise<void> {
    const opened = await opening?.catch(() => undefined)
    if (!opened?.ok || !opened.session.currentUrl()) return
    if (!(await windows.isOpenedByUser(opened.session.window.app))) return
    opening = undefined
    // The user has the page already.
    latestAddress = ''
    opened.session.leave()
  }

  async function toJarn(
    input: JsonObject,
    call: PageCall,
    why: Pick<HandoffBrowserChoice, 'sameBrowser' | 'fallbackReason' | 'detail'>,
    note: string,
  ): Promise<ToolOutput> {
    call.signal.throwIfAborted()
    const { app, busy } = choice ?? {}
    settle({ mode: 'jarn', ...(app && { app }), ...(busy === false && { busy }), ...why })
    const cause = why.sameBrowser ? 'the user is in that browser now' : (why.fallbackReason ?? 'unknown')
    console.log(
      `[jarn-background] hand-off browser moved to Jarn's own browser (${cause})${why.detail ? `: ${why.detail}` : ''}`,
    )
    // The pages of the window are gone.
    const { pageId, ...rest } = input
    if (pageId !== undefined && input.action !== 'open') throw new Error(`${note} Open the page again.`)
    return withNote(await shared.tool(rest, call.check), `${note} ${jarnBrowserNote(offersSignIn)}`)
  }

  /** Offers the user to turn page scripts on, once. Resolves with whether the task can go on in their browser now. */
  async function offerScripts({ app, busy }: HandoffBrowserChoice): Promise<boolean> {
    if (!app || hasOfferedScripts) return false
    hasOfferedScripts = true
    const turnedOn = windows.offerPageScripts(app)
    // The task does not wait for a user who does something else. The next one finds the setting on.
    return busy === false && turnedOn
  }

  async function openWindow(chosen: HandoffBrowserChoice, signal: AbortSignal): Promise<SessionOpening> {
    signal.throwIfAborted()
    opening ??= windows.open(chosen, surface).catch((error) => ({
      ok: false,
      reason: 'window-failed',
      detail: messageOf(error),
    }))
    const opened = await opening
    if (opened.ok || opened.reason !== 'js-off' || !(await offerScripts(chosen))) return opened
    opening = undefined
    return openWindow(chosen, signal)
  }

  async function inUserBrowser(
    chosen: HandoffBrowserChoice,
    input: JsonObject,
    call: PageCall,
  ): Promise<ToolOutput> {
    const { app = 'their browser', busy } = chosen
    const isBusy = busy !== false
    if (!opening && isBusy && !isChosenByUser) {
      const front = await windows.frontApp().catch(() => '')
      if (isSameBrowser(front, app))
        return toJarn(
          input,
          call,
          { sameBrowser: true },
          `Note: the user is working in ${app} now, so this is Jarn's own browser instead of a window of theirs.`,
        )
    }
    const opened = await openWindow(chosen, call.signal)
    if (!opened.ok) {
      opening = undefined
      const { reason: fallbackReason, detail } = opened
      return toJarn(
        input,
        call,
        { fallbackReason, detail },
        `Note: the user's ${app} could not be opened (${detail}), so this is Jarn's own browser, not the user's ${app} profile.`,
      )
    }
    try {
      const output = await opened.session.tool(input)
      latestAddress = addressIn(output) || opened.session.currentUrl() || latestAddress
      return output
    } catch (error) {
      const code = error instanceof BrowserRefusal ? (error.code ?? '') : ''
      if (!isBusy || input.action !== 'open' || !REFUSES_ADDRESS.includes(code)) throw error
      void closeWindow()
      const isFront = code === 'firefox-front'
      return toJarn(
        input,
        call,
        isFront
          ? { sameBrowser: true }
          : { fallbackReason: 'window-failed', detail: `${app} would not take an address in its window` },
        isFront
          ? `Note: the user went into ${app}, so this page is in Jarn's own browser now, not a window of theirs. ${STAYS}`
          : `Note: ${app} would not take an address in its window (it kept another window as its focused one), so that window is closed and this page is in Jarn's own browser now, not the user's ${app} profile. ${STAYS}`,
      )
    }
  }

  async function handoffBrowserTool(
    chosen: HandoffBrowserChoice,
    input: JsonObject,
    call: PageCall,
  ): Promise<ToolOutput> {
    call.signal.throwIfAborted()
    if (chosen.mode === 'user') return inUserBrowser(chosen, input, call)
    if (chosen.fallbackReason === 'js-off' && (await offerScripts(chosen))) {
      const { app } = chosen
      return inUserBrowser(settle({ mode: 'user', app, placement: 'beside', busy: false }), input, call)
    }
    return chosen.mode === 'jarn' ? shared.tool(input, call.check) : own.tool(input, call.check)
  }

  /** A page that wants a sign-in is opened again where the user may have signed in. */
  async function beyondSignIn(input: JsonObject, call: PageCall): Promise<ToolOutput> {
    const output = await own.tool(input, call.check)
    const address = addressIn(output)
    if (!isSignInUrl(address)) return output
    const chosen = await decideBrowser('a login wall in the task browser')
    if (chosen.mode === 'headless') return output
    const { pageId } = asObject(parseJson(output as string)) ?? {}
    await own.tool({ action: 'close', pageId }).catch(() => {})
    const url = input.action === 'open' ? textOr(input.url, address) : address
    return withNote(
      await handoffBrowserTool(chosen, { action: 'open', url }, call),
      `Note: that page asked for a sign-in in your own headless browser, so this task moved to ${taskBrowserLine(choice ?? chosen, offersSignIn)} The page was opened again there; earlier pageIds are gone, use this one.`,
    )
  }

  return {
    choice: () => choice,
    decideBrowser,

    /** One call of the tool "browser". */
    async run(input: JsonObject, call: PageCall): Promise<ToolOutput> {
      if (input.action !== 'open' && own.has(textOr(input.pageId, ''))) return own.tool(input, call.check)
      if (choice) return handoffBrowserTool(choice, input, call)
      const isEager = handoff || isWebTask || (needsAccount && !opensOwnWork(input))
      if (!isEager) return beyondSignIn(input, call)
      const chosen = await decideBrowser('first browser call')
      return withNote(
        await handoffBrowserTool(chosen, input, call),
        `Your browser tool works in ${taskBrowserLine(choice ?? chosen, offersSignIn)}`,
      )
    },

    /** Works in this browser from now on. Its pages must be opened again. */
    async moveTo(next: HandoffBrowserChoice): Promise<void> {
      isChosenByUser ||= next.mode === 'user'
      if (choice?.mode === 'user' && next.mode !== 'user') await closeWindow()
      deciding = Promise.resolve(settle(next))
    },

    /** The pages that the task works in, unless these are in the user's browser. */
    pages: (): TaskBrowser => (choice?.mode === 'jarn' ? shared : own),

    /** The web address that the task is on. */
    currentUrl(): string {
      if (choice?.mode === 'user') return latestAddress
      return (choice?.mode === 'jarn' ? shared : own).currentUrl()
    },

    /** The system's id of the task's window in the user's browser. */
    async windowId(): Promise<number | null> {
      const opened = await opening
      return (opened?.ok && (await opened.session.captureWindowId())) || null
    },

    /**
     * Ends the task's work in the user's browser. What it has opened there is closed, except after a finished task in a
     * browser that the user runs: a form that was filled in waits for them there.
     */
    async endHandoff(isFinished: boolean): Promise<void> {
      if (isFinished) await leaveWindow()
      await closeWindow()
      await windows.release(surface.holder.taskId)
    },
  }
}
