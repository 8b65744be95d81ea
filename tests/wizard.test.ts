/*
 * Walks through the setup wizard and the tour in a running Jarn, and checks what each window
 * shows. The first test opens the wizard from the island, passes its pages in order, lets the
 * welcome video play on the desktop, and follows the walkthrough to its last line. The second
 * replays the tour on the stage, leaves it, and looks at the real history. Nearly every step waits
 * for the text or state that the next one needs.
 */
import { beforeAll, expect, it } from 'vitest'
import { TOUR_HANDOFF_LINE } from '../src/shared/setup/tour-lines.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ withMotion: true })
const wizard = () => jarn.run<string>('onboarding.html', 'document.body.innerText')
/**
 * The button has the same name on each page, so a call must come after a wait for the text of the
 * page to be left. Otherwise it could press the button of the page before.
 */
const goOn = () => jarn.press('Continue', 'onboarding.html')

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'microphone', 'input'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

it('leads through the setup again, shows what Jarn can do, and ends at the notch', async () => {
  await jarn.run('island.html', 'jarn.openOnboarding()')
  await soon(wizard).toContain('Signed in as ada@example.com')
  await goOn()
  await soon(wizard).toContain('Choose Jarn')
  await jarn.press('Vibe', 'onboarding.html')
  // Asked from another page than the wizard, so the choice must have left the wizard itself.
  await soon(() => jarn.run('index.html', 'jarn.getCharacter()')).toBe('vibe')
  await goOn()
  await soon(wizard).toContain('Let Jarn help')
  await goOn()
  await soon(wizard).toContain('Hold to talk')
  await soon(jarn.keysHealth).toBe('ok')
  await jarn.holdKeys()
  // Waits until the wizard shows both keys as down. The second of holding is counted from here, so
  // a slow start cannot shorten it.
  await soon(() => jarn.run('onboarding.html', `document.querySelectorAll('[data-down]').length`)).toBe(2)
  // A shorter press counts as a slip.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  await jarn.releaseKeys()
  await soon(wizard).toContain('That is how you call Jarn.')
  await goOn()
  await soon(wizard).toContain('You are all set')

  await jarn.press('See what Jarn can do', 'onboarding.html')
  await jarn.press('Show me on my desktop', 'onboarding.html')
  // The card stands aside only until the video ends, which a slow machine could miss.
  await soon(jarn.log).toContain('welcome-video: sliding to the top-right corner')
  await soon(() => jarn.onScreen(`document.querySelector('[data-app=Terminal]')?.innerText`)).toContain(
    'Hello from Jarn',
  )
  // The page may vanish before the script's result comes back, so a rejection is ignored. The wait
  // below checks the effect instead.
  await jarn.run('welcome.html', `document.querySelector('#close').click()`).catch(() => undefined)
  await soon(() =>
    jarn.onScreen(`document.querySelector('[data-app=Terminal]')?.innerText ?? ''`),
  ).not.toContain('Hello from Jarn')
  // Recorded, because each stop of the walkthrough lasts for three seconds only.
  await jarn.run('island.html', 'jarnIsland.onTour((stop) => (window.stops ??= []).push(stop)) && true')
  // Pressed only now that the listener is in place, or the first stops could pass unrecorded.
  await jarn.press('Start', 'onboarding.html')
  await soon(jarn.shownWindows).not.toContain('Welcome to Jarn')
  // The match leaves the order open and allows further stops, but null must be among them.
  await soon(() => jarn.run('island.html', 'window.stops')).toEqual(
    expect.arrayContaining(['input', 'history', 'profile', null]),
  )
  await soon(jarn.island).toContain(TOUR_HANDOFF_LINE)
})

it('shows samples during the tour, and afterwards the user’s own records', async () => {
  await jarn.run('island.html', 'jarnSetup.replayTour()')
  // May call the stage several times until the expected value comes. A stage that is not ready
  // rejects, which turns into undefined and counts as one more failed try.
  const visit = (target: string | null) =>
    soon(() => jarn.run('stage.html', `jarnStage.tour(${JSON.stringify(target)})`).catch(() => undefined))
  // Each scene of the stage clears the island when it begins.
  await soon(() => jarn.run('stage.html', 'document.body.innerText').catch(() => '')).toContain(
    'help you with',
  )
  await visit('__start__').toBe(true)
  await visit('history').toBe(true)
  await soon(jarn.island).toContain('open my Streaks dev workspace')
  await visit(null).toBe(false)
  await jarn.run('stage.html', 'jarnSetup.later()')
  await soon(jarn.shownWindows).not.toContain('Set up Jarn')
  await jarn.summon()
  await jarn.press('History', 'island.html')
  await soon(jarn.island).toContain('No history yet')
  // The sample that the tour put on the island must not remain among the user's records.
  expect(await jarn.island()).not.toContain('Streaks')
})
