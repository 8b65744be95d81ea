import { type AskedQuestion, afterYes, yesOrNo } from '../../replies/plain-reply.ts'
import { phrase, wholeWords } from '../../util/phrase-pattern.ts'
import { trimEndChars } from '../../util/trim-chars.ts'

export type SignInOption = 'user-browser' | 'show-jarn' | 'skip'

/** A task's question about a site that wants the user to sign in. */
export interface SignInPrompt {
  state: 'offered' | 'showing'
  host: string
  /** The name of the user's browser. */
  app?: string
  /** Absent when the user's own browser can't be reached. */
  options?: SignInOption[]
  where?: 'user-browser'
  /** Jarn's browser is shown without automation, so Jarn can't see when the user is done. */
  isByHand?: boolean
}

export const SIGN_IN_CHOICES = {
  done: "I'm done",
  show: 'Show me the page',
  notNow: 'Not now',
  showJarn: "Show Jarn's browser",
  skip: 'Skip signing in',
} as const

export const signInInBrowserChoice = (app?: string): string => `Sign in in ${app || 'my browser'}`

export function signInQuestionLine({
  state,
  host,
  app,
  options = [],
  where,
  isByHand,
}: SignInPrompt): string {
  const browser = app || 'your browser'
  if (state === 'showing') {
    const place = where === 'user-browser' ? browser : 'the window I opened'
    const isSeen = where !== 'user-browser' && !isByHand
    return `Sign in to ${host} in ${place}. ${isSeen ? "I'll pick up" : 'Tell me'} when you're done.`
  }
  const need = `${host} needs you to sign in.`
  if (!options.includes('user-browser')) return `${need} Want me to show you the page?`
  return options.includes('show-jarn')
    ? `${need} Should I open it in ${browser}? Or I can show my browser on your screen.`
    : `${need} Want to sign in in ${browser}?`
}

const labelOf = (option: SignInOption, { app }: SignInPrompt): string =>
  option === 'user-browser'
    ? signInInBrowserChoice(app)
    : option === 'show-jarn'
      ? SIGN_IN_CHOICES.showJarn
      : SIGN_IN_CHOICES.skip

/** Returns the answers that are offered with the question, in order. */
export function signInChoices(prompt: SignInPrompt): string[] {
  if (prompt.state === 'showing') return [SIGN_IN_CHOICES.done]
  if (!prompt.options?.length) return [SIGN_IN_CHOICES.show, SIGN_IN_CHOICES.notNow]
  return prompt.options.map((option) => labelOf(option, prompt))
}

const MAX_REPLY_CHARS = 200
const DECLINE_RE = phrase`\b(?:no|nope|not now|don't|do not|never|later|stop|cancel|skip)\b`
const NOT_RE = /(?<!why )\bnot\b/
const NO_PROBLEM_RE = /\bno problem\b/g
const SIGNED_IN_RE = /\b(?:signed|logged) in\b/
const OWN_BROWSER_RE = phrase`\b(?:my|own) (?:browser|firefox|chrome|safari)\b`
const JARN_BROWSER_RE = phrase`\b(?:(?:your|jarn(?:'s)?) (?:browser|window)|on my screen|show (?:it|me))\b`
const OPENS: AskedQuestion = { verbs: ['open', "I'll sign in"] }

/** Returns the option that the user's reply to a sign-in question picks. */
export function signInOptionOf(text: string, prompt: SignInPrompt): SignInOption | undefined {
  const words = text.trim().toLowerCase().replaceAll('’', "'").replace(NO_PROBLEM_RE, 'sure')
  const reply = trimEndChars(words, '.!')
  if (!reply || reply.length > MAX_REPLY_CHARS) return undefined
  const options = prompt.options?.length ? prompt.options : (['show-jarn', 'skip'] as const)
  const offered = (option: SignInOption) => options.find((one) => one === option)

  const labelled = options.find((option) => labelOf(option, prompt).toLowerCase() === reply)
  if (labelled) return labelled
  if (reply === SIGN_IN_CHOICES.show.toLowerCase()) return offered('show-jarn') ?? options[0]
  // "I'm signed in, don't close it". The task looks at the site again.
  if (prompt.state === 'showing' && SIGNED_IN_RE.test(reply)) return undefined
  const answer = yesOrNo(reply, OPENS)
  if (answer === 'no') return 'skip'
  function named(said: string): SignInOption | undefined {
    const isOwn = OWN_BROWSER_RE.test(said) || (prompt.app && wholeWords(prompt.app).test(said))
    if (isOwn && offered('user-browser')) return 'user-browser'
    return JARN_BROWSER_RE.test(said) ? offered('show-jarn') : undefined
  }
  if (DECLINE_RE.test(reply)) {
    // "No, in your window" declines only the browser that was suggested first.
    const rest = reply.replace(/^(?:no|nope)[,.] ?/, '')
    const isOther =
      prompt.state === 'offered' && rest !== reply && ![DECLINE_RE, NOT_RE].some((no) => no.test(rest))
    return (isOther && named(rest)) || 'skip'
  }
  const isRefused = prompt.state === 'offered' && NOT_RE.test(reply)
  const choice = named(reply)
  if (choice && isRefused) return (choice === 'user-browser' && offered('show-jarn')) || 'skip'
  if (choice) return choice
  if (answer !== 'yes' && afterYes(reply) === null) return undefined
  // "Yes, but not today". Once the page is shown, "not" tells how it went.
  if (NOT_RE.test(reply)) return prompt.state === 'offered' ? 'skip' : undefined
  return offered('user-browser') ?? offered('show-jarn')
}
