import { expect, it, onTestFinished, vi } from 'vitest'
import type { SignInPrompt } from '../../../shared/speech/tasks/sign-in.ts'
import type { HandoffBrowserChoice } from '../../../shared/tasks/browser-choice.ts'
import type { TaskWindows } from '../../browsers/hand-off/task-windows.ts'
import type { JarnBrowserHost } from '../../browsers/own-browser/browser-host.ts'
import type { BrowserPlace } from './browser-place.ts'
import { createSignInOffers } from './sign-in-offers.ts'

/**
 * `choice` decides whether the sign-in goes through `host` or through the user's own browser. With
 * `isClosed` the page reports itself closed as soon as it has opened.
 */
function offer(choice: HandoffBrowserChoice, isClosed = false) {
  // `on` does nothing, so no page event ends a sign-in here; that takes a reply or the timer.
  const page = { isClosed: () => isClosed, on() {}, off() {}, url: () => '' }
  const host = {
    beginSignIn: vi.fn(async () => page),
    beginSignInByHand: vi.fn(async () => {}),
    endSignIn: vi.fn(async () => {}),
    onSignInClosed: () => () => {},
  }
  const place = {
    choice: () => choice,
    currentUrl: vi.fn(() => 'https://shop.example/login'),
    moveTo: vi.fn(),
  }
  // Resolving to true means the task was still waiting, so the note is not passed to `tell` as
  // well.
  const resume = vi.fn(async (_note: string) => true)
  const offers = createSignInOffers({
    taskId: 'one',
    host: host as unknown as JarnBrowserHost,
    windows: {
      defaultBrowser: () => 'Safari',
      openInUserBrowserFront: async () => true,
    } as unknown as TaskWindows,
    place: place as unknown as BrowserPlace,
    resume,
    tell: async () => {},
  })
  offers.noteQuestion('Please sign in to the shop.')
  return { host, place, resume, offers }
}

it.each([
  ["I'm done", 'The user finished signing in'],
  ['Not now', 'does not want to sign in'],
  ["I'm signed in, don't close it", 'may or may not have finished'],
  ['The password is wrong', 'may or may not have finished.*They said: "The password is wrong"'],
  ['Yes, but it is not working', 'may or may not have finished'],
])('tells the worker how the sign-in in Jarn’s browser went: %s', async (reply, note) => {
  const { host, offers } = offer({ mode: 'jarn' })
  expect(await offers.reply('yes')).toMatchObject({ state: 'showing' })
  expect(await offers.reply(reply)).toMatch(new RegExp(note))
  expect(host.endSignIn).toHaveBeenCalled()
})

it('does not wait for a sign-in whose window the user closed while it opened', async () => {
  const { offers } = offer({ mode: 'jarn' }, true)
  expect(await offers.reply('yes')).toContain('closed the sign-in window')
})

it('opens one window for two replies, and puts it away when the user declines meanwhile', async () => {
  const { host, offers } = offer({ mode: 'jarn' })
  // None of the replies is awaited before the next. The second shares the opening of the first,
  // and the third withdraws the offer while the window is still opening. `show` notices this
  // afterwards, closes the window and returns the declined note to the first two.
  const replies = [offers.reply('yes'), offers.reply('yes'), offers.reply('no')]
  for (const told of await Promise.all(replies)) expect(told).toContain('does not want to sign in')
  expect(host.beginSignIn).toHaveBeenCalledOnce()
  expect(host.endSignIn).toHaveBeenCalledOnce()
})

it('believes no sign-in that the user refuses in their own browser', async () => {
  const { offers } = offer({ mode: 'user', app: 'Safari' })
  expect(await offers.reply('yes')).toMatchObject({ where: 'user-browser' })
  expect(await offers.reply('Not now')).toContain('does not want to sign in')
})

const GOOGLE = 'https://accounts.google.com/v3/signin'

// The addresses are asked about in turn, and the flag applies to the last one. In the final row
// the second address belongs to the site already shown, so that window opens by hand.
it.each([
  ['at Google, which refuses an automated one', [GOOGLE], true],
  ['at any other site', ['https://shop.example/login'], false],
  ['at a second site', ['https://shop.example/login', 'https://bank.example/login'], false],
  ['at the same site again', ['https://shop.example/login', 'https://id.shop.example/'], true],
])('shows a browser without automation only where it has to: %s', async (_, urls, isByHand) => {
  const { host, place, offers } = offer({ mode: 'jarn' })
  let prompt: string | SignInPrompt = ''
  for (const url of urls) {
    // Ends the previous sign-in first, because `noteQuestion` gives no offer while one is showing.
    if (prompt) await offers.reply("I'm done")
    place.currentUrl.mockReturnValue(url)
    offers.noteQuestion('Please sign in.')
    prompt = await offers.reply('yes')
  }
  // The prompt carries `isByHand` only when it is true.
  expect((prompt as SignInPrompt).isByHand ?? false).toBe(isByHand)
  expect(host.beginSignInByHand.mock.calls).toEqual(isByHand ? [['one', urls.at(-1)]] : [])
})

it('puts away the browser without automation after ten minutes', async () => {
  // Must come before the reply, which sets the timer.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { host, place, resume, offers } = offer({ mode: 'jarn' })
  place.currentUrl.mockReturnValue(GOOGLE)
  // An offer keeps the address it was noted with, so the question is noted again after the address
  // changed.
  offers.noteQuestion('Please sign in.')
  await offers.reply('yes')
  // Opening by hand yields no page to watch, so a timer limits the wait. The async variant also
  // lets promises run, which is needed because the window is put away before `resume` is called.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(host.endSignIn).toHaveBeenCalled()
  expect(resume.mock.lastCall![0]).toContain('was open for 10 minutes')
})

it('takes the worker’s word for a question about a sign-in in any language, and no other question', () => {
  const { offers } = offer({ mode: 'jarn' })
  expect(offers.noteQuestion('Bitte melde dich bei Booking.com an.', true)).toMatchObject({
    state: 'offered',
  })
  // Without the flag the wording decides, and this question mentions no sign-in.
  expect(offers.noteQuestion('Soll ich in Euro oder Franken buchen?')).toBeNull()
})
