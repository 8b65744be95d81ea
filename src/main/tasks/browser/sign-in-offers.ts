import {
  SIGN_IN_CHOICES,
  type SignInOption,
  type SignInPrompt,
  signInOptionOf,
} from '../../../shared/speech/tasks/sign-in.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { siteHost } from '../../../shared/util/site-host.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import type { TaskWindows } from '../../browsers/hand-off/task-windows.ts'
import type { JarnBrowserHost } from '../../browsers/own-browser/browser-host.ts'
import { siteOf } from '../../browsers/own-browser/sign-in/sign-in-pages.ts'
import {
  SIGN_IN_WAIT_MS,
  type SignInEnd,
  watchSignInPage,
} from '../../browsers/own-browser/sign-in/watch-sign-in.ts'
import type { BrowserPlace } from './browser-place.ts'

const ROUNDS_MAX = 2
/** It refuses a browser under automation, also with a person at the keyboard. */
const REFUSES_AUTOMATION = 'accounts.google.com'
const ASKS_FOR_SIGN_IN =
  /\b(?:sign(?:ed|ing)?[\s-]?in(?:to)?|log(?:ged|ging)?[\s-]?in(?:to)?|authenticate|two-factor|2fa|verification code)\b/i

const FINISH = 'finish what you can and say plainly what needed their sign-in'
/** What the worker is told once the sign-in window is gone. */
const signInDoneNote: Record<SignInEnd, (host: string) => string> = {
  closed: (host) =>
    `[Jarn] The user closed the sign-in window for ${host}; the sign-in may or may not have finished. Open the page again with the browser tool and check. If it still needs a sign-in you may ask once more with ask_user; otherwise ${FINISH}.`,
  timeout: (host) =>
    `[Jarn] The sign-in window for ${host} was open for 10 minutes without a finished sign-in, so Jarn put it away. Open the page again and check; if it still needs a sign-in, finish what you can and say plainly what needed it. Do not ask again.`,
  navigated: (host) =>
    `[Jarn] The user finished signing in to ${host}. The window is closed and the sign-in is saved in Jarn's browser. Open the page again with the browser tool, check that you are signed in, and continue the task.`,
}

const declinedNote = (host: string) =>
  `[Jarn] The user does not want to sign in to ${host} now. Go on without it, ${FINISH}.`

interface SignInOffersDeps {
  taskId: string
  host: JarnBrowserHost
  windows: TaskWindows
  place: BrowserPlace
  /** Resumes the waiting task with a note for its worker. Resolves to false when it does not wait any more. */
  resume(note: string): Promise<boolean>
  /** Keeps a note for the worker's next turn. */
  tell(note: string): Promise<void>
}

interface SignIn {
  url: string
  prompt: SignInPrompt
  /** Set once the user has agreed. The browser takes seconds to open, in which they may reply again. */
  opening?: Promise<SignInPrompt | string>
  stop?: () => void
}

/** Lets the user sign in to a site for a task: in Jarn's browser, shown on their screen, or in their own. */
export function createSignInOffers({ taskId, host, windows, place, resume, tell }: SignInOffersDeps) {
  let current: SignIn | undefined
  let rounds = 0
  /** The sites for whose sign-in Jarn's browser was shown. */
  const shownSites = new Set<string>()

  function forget(): void {
    current?.stop?.()
    current = undefined
  }

  async function ended(signIn: SignIn, how: SignInEnd): Promise<void> {
    if (current !== signIn) return
    forget()
    await host.endSignIn(taskId)
    const note = signInDoneNote[how](signIn.prompt.host)
    if (how === 'closed')
      console.log(
        '[jarn-handoff] the user closed the sign-in window; the task checks the sign-in on its next turn',
      )
    if (!(await resume(note).catch(() => false))) await tell(note)
  }

  function watchTime(signIn: SignIn): () => void {
    const timer = setTimeout(() => void ended(signIn, 'timeout'), SIGN_IN_WAIT_MS)
    unrefTimer(timer)
    return () => clearTimeout(timer)
  }

  async function show(signIn: SignIn): Promise<SignInPrompt | string> {
    const { url, prompt } = signIn
    const { app } = place.choice() ?? {}
    const site = siteOf(new URL(url))
    // Where a task asks again, the automated window may have been refused too.
    const isByHand = new URL(url).hostname === REFUSES_AUTOMATION || shownSites.has(site)
    await place.moveTo({ mode: 'jarn', ...(app && { app }) })
    try {
      const page = isByHand ? await host.beginSignInByHand(taskId, url) : await host.beginSignIn(taskId, url)
      if (current !== signIn) {
        await host.endSignIn(taskId)
        return declinedNote(prompt.host)
      }
      rounds++
      shownSites.add(site)
      if (page?.isClosed()) {
        forget()
        return signInDoneNote.closed(prompt.host)
      }
      const stopWatch = page
        ? watchSignInPage(page, url, (how) => void ended(signIn, how))
        : watchTime(signIn)
      const stopListening = host.onSignInClosed(taskId, () => void ended(signIn, 'closed'))
      signIn.stop = () => {
        stopWatch()
        stopListening()
      }
    } catch (error) {
      if (current === signIn) forget()
      return `[Jarn] The sign-in window for ${prompt.host} could not be opened (${messageOf(error)}). Go on with something else and ask again later, or ${FINISH}.`
    }
    signIn.prompt = { state: 'showing', host: prompt.host, ...(isByHand && { isByHand }) }
    return signIn.prompt
  }

  async function showInUserBrowser(signIn: SignIn): Promise<SignInPrompt | string> {
    const { url, prompt } = signIn
    const app = prompt.app ?? ''
    if (!(await windows.openInUserBrowserFront(app, url))) {
      forget()
      return `[Jarn] ${app || 'The browser'} could not be opened for the sign-in to ${prompt.host}. ${FINISH}.`
    }
    rounds++
    signIn.prompt = { state: 'showing', host: prompt.host, app, where: 'user-browser' }
    return signIn.prompt
  }

  async function afterUserBrowserSignIn({ host: site, app = '' }: SignInPrompt): Promise<string> {
    const wasThere = place.choice()?.mode === 'user'
    if (!wasThere && app)
      await place.moveTo(
        windows.isLaunchedFirefox(app)
          ? { mode: 'user', app, launch: 'firefox' }
          : { mode: 'user', app, placement: 'beside' },
      )
    const where = wasThere
      ? 'Your window is in that same browser: open the page again and check that you are signed in.'
      : 'Your browser tool now works in a window of their browser: open the page again (earlier pageIds are gone) and check that you are signed in.'
    return `[Jarn] The user says they signed in to ${site} in their own ${app || 'browser'}. ${where} If it still is not signed in, ${FINISH}.`
  }

  return {
    /** Returns the offer to show in place of the worker's question, if that asks for a sign-in: by its words, or as told. */
    noteQuestion(question: string, isSignIn = false): SignInPrompt | null {
      if (current?.prompt.state === 'showing' || rounds >= ROUNDS_MAX) return null
      if (!isSignIn && !ASKS_FOR_SIGN_IN.test(question)) return null
      const choice = place.choice()
      const isBeside = choice?.mode === 'user' && choice.busy === false
      const url = place.currentUrl()
      if (isBeside || !url) return null
      const app = choice?.app ?? windows.defaultBrowser()
      const isInUserBrowser = choice?.mode === 'user'
      // The windows of a Firefox that the user started can't be opened for the task while they are in it.
      const isReachable = app !== 'Firefox' || windows.isLaunchedFirefox(app)
      const options: SignInOption[] = [
        ...(app && (isInUserBrowser || (choice?.sameBrowser && isReachable))
          ? (['user-browser'] as const)
          : []),
        ...(isInUserBrowser ? [] : (['show-jarn'] as const)),
        'skip',
      ]
      if (options.length === 1) return null
      const prompt: SignInPrompt = {
        state: 'offered',
        host: siteHost(url),
        ...(options.includes('user-browser') && { options, app }),
      }
      current = { url, prompt }
      console.log(`[jarn-handoff] sign-in asked for ${prompt.host} (${options.join(', ')})`)
      return prompt
    },

    /** Takes the user's reply. Returns what the worker is told, or the prompt with which the task goes on waiting. */
    async reply(text: string): Promise<string | SignInPrompt> {
      const signIn = current
      if (!signIn) return text
      const { prompt } = signIn
      if (prompt.state === 'showing') {
        forget()
        const isInJarn = prompt.where !== 'user-browser'
        if (isInJarn) await host.endSignIn(taskId)
        if (signInOptionOf(text, prompt) === 'skip') return declinedNote(prompt.host)
        const isDone = text === SIGN_IN_CHOICES.done
        const note = isInJarn
          ? signInDoneNote[isDone ? 'navigated' : 'closed'](prompt.host)
          : await afterUserBrowserSignIn(prompt)
        return isDone ? note : `${note} They said: "${text}"`
      }
      const option = signInOptionOf(text, prompt)
      if (option === 'show-jarn' || option === 'user-browser') {
        signIn.opening ??= option === 'show-jarn' ? show(signIn) : showInUserBrowser(signIn)
        return signIn.opening
      }
      forget()
      return option === 'skip' ? declinedNote(prompt.host) : text
    },

    /** The task has ended. */
    async end(): Promise<void> {
      forget()
      const closing = host.endSignIn(taskId)
      // Nobody has a lease of a browser that was only shown for the sign-in, or that has ended under the task.
      host.release(taskId)
      await closing
    },
  }
}
