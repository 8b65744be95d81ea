/*
 * Words the instructions that tell a worker which browser its tool works in and what it may do
 * there. The short line and the longer hand-off note both branch on the mode of the choice first,
 * and for the user's own browser on whether the work happens in a tab of their front window or in
 * a separate one. The reason for falling back to another browser comes from the shared hand-off
 * wording, so the worker's text agrees with it.
 */
import { handoffFallbackWhy } from '../../../shared/speech/tasks/hand-off.ts'
import { type HandoffBrowserChoice, worksBesideUser } from '../../../shared/tasks/browser-choice.ts'

/** A crew's worker can't have the user sign in. */
export const jarnBrowserNote = (offersSignIn = true): string =>
  [
    'It keeps the sign-ins that the user made in it earlier.',
    offersSignIn &&
      'When a site asks for one, ask the user with ask_user and signIn true whether they want to sign in to it: Jarn then shows them the page.',
    'Its pages close when you finish, so leave no filled-in form there for the user to send: ask_user whether you may send it.',
  ]
    .filter(Boolean)
    .join(' ')

export const NO_LOOKALIKE_RULE =
  'Never make a page, file, script or mock-up that stands in for the service, app or site that the goal means, and never report such a thing as the result. When you cannot reach it, say what is missing.'

export const HANDOFF_ANSWER_SHAPE =
  'Answer with the result itself, in one or two sentences that can be read aloud, then what is left for the user to do.'
/**
 * Used for both forms of work in the user's own browser.
 */
const BY_ELEMENTS = 'Act on page elements (selectors and labels), never x/y coordinates.'
/**
 * Goes with the browsers that hold sign-ins of the user, their own and Jarn's; the headless text
 * does without it.
 */
const ASK_FIRST = 'Before anything that sends, buys, posts or deletes, ask_user first.'

/**
 * sameBrowser has to be tested first: a choice made for that reason carries no fallbackReason that
 * the shared wording could explain.
 */
const whyJarn = ({ app, sameBrowser, ...choice }: HandoffBrowserChoice): string =>
  sameBrowser
    ? `the user is working in ${app ?? 'their browser'} right now`
    : handoffFallbackWhy({ app, ...choice })

/** Tells a worker in which browser its tool "browser" works. */
export function taskBrowserLine(choice: HandoffBrowserChoice, offersSignIn = true): string {
  // The default name applies to the texts below only. The helpers get the untouched choice and
  // deal with a missing name themselves.
  const { mode, app = 'their browser', launch } = choice
  if (mode === 'jarn') return `Jarn's own browser (${whyJarn(choice)}). ${jarnBrowserNote(offersSignIn)}`
  if (mode === 'headless')
    return `a task-owned browser that is not signed in to the user's accounts (${handoffFallbackWhy(choice)}).`
  // Comes before the test for a shared window, because a browser that was closed had no front
  // window to put a tab in.
  if (launch)
    return `the user's own ${app} with their own profile and sign-ins: it was closed, so Jarn launched it hidden for you; it never comes to the front.`
  // For example, mode user with placement beside and busy false gives the tab text; without busy
  // false, the user is at work and the worker gets its own window.
  return worksBesideUser(choice)
    ? `a new tab at the end of the user's own front ${app} window, where they are signed in. Use only your own tabs; open moves your tab to the new page.`
    : `a new window of the user's own ${app}, where they are signed in; it is never brought to the front. Use only that window.`
}

function browserRules(choice: HandoffBrowserChoice): string {
  const { mode, app = 'their browser', sameBrowser } = choice
  if (mode === 'headless')
    return `Your browser tool is a task-owned browser that is NOT signed in to the user's accounts, because ${handoffFallbackWhy(choice)}. Public pages work. If the goal needs the user's sign-in, say so plainly in your result instead of asking for a password.`
  // Called without an argument, so the offer to sign in is included: this note is for a single
  // task, which can ask the user, and not for a crew's worker.
  if (mode === 'jarn')
    return `Your browser tool is Jarn's own browser (${whyJarn(choice)}${sameBrowser ? ', so you stay out of it' : ''}). ${jarnBrowserNote()} ${ASK_FIRST}`
  return worksBesideUser(choice)
    ? `Your browser tool works in a NEW TAB at the end of the user's own front ${app} window (or a new window of it when a tab cannot be made), where they are signed in; the user can see it. ${app} is never brought to the front. browser open moves your own tab to the new page, so work one page at a time. ${BY_ELEMENTS} Use only your own tab(s); never touch the user's other tabs or windows. ${ASK_FIRST}`
    : `Your browser tool works in a NEW WINDOW of the user's own ${app}, where they are signed in. It is never brought to the front. ${BY_ELEMENTS} Use only that window; never touch the user's other windows or tabs. ${ASK_FIRST}`
}

/** Added to the first message of a task that goes on with what the user did in their browser. */
export function browserHandoffNote(
  handoff: { app: string; url?: string },
  choice: HandoffBrowserChoice,
): string {
  const { app, url } = handoff
  // The text starts with a space because it is appended to a message. Without an address the
  // second entry is dropped by the filter. In the last entry the choice is spread after the app,
  // so the browser that was chosen wins over the one that the user worked in, which only fills in
  // when the choice names none.
  return [
    ` HANDED OFF FROM THE FOREGROUND: this goal was being done on the user's screen in ${app}, and the user went back to working in another app, so you finish it in the background without touching their screen. This is web work, not a code task: the project folder is an empty scratch folder.`,
    url && `It was on ${url}; start there unless the goal says otherwise.`,
    'Do not repeat steps blindly; look at the page first.',
    NO_LOOKALIKE_RULE,
    HANDOFF_ANSWER_SHAPE,
    browserRules({ app, ...choice }),
  ]
    .filter(Boolean)
    .join(' ')
}
