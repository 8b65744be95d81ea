/*
 * Takes a new user through the setup of the running app, from the sign-in to the first ask, and
 * kills and restarts the app on the way. The scene that was reached lives in the settings file:
 * savedSettings reads it, and goTo rewrites it while the app is not running, so that the next
 * start goes on there. In between, stageText and placeOf tell what is on the screen, and the test
 * waits for a text or a window before it acts on it.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { SETTINGS_STORE } from '../src/main/storage/install.ts'
import type { Rectangle } from '../src/platform/screen.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({
  firstRun: true,
  withMotion: true,
  // The scenes before the setup card take a minute.
  prepare: () => goTo('setup', 'signin'),
})
/**
 * An empty result of the read counts as no settings, so goTo also works before the first start.
 */
const savedSettings = () => JSON.parse(jarn.read(`${SETTINGS_STORE}.json`) || '{}')

/** Lets the next start go on at a scene. */
function goTo(scene: string, step = ''): void {
  mkdirSync(jarn.userData, { recursive: true })
  // The other saved settings are kept, while a step that is left out becomes empty and so replaces
  // an older one.
  const settings = { ...savedSettings(), liveSetupScene: scene, liveSetupStep: step }
  writeFileSync(join(jarn.userData, `${SETTINGS_STORE}.json`), JSON.stringify(settings))
}

/** The class names of the elements that are scrolled. */
const SCROLLED = `[...document.querySelectorAll('*')].filter((each) => each.scrollTop !== 0).map((each) => each.className)`
const stageText = () => jarn.run<string>('stage.html', 'document.body.innerText')
/** Where a window is, by its title. */
const placeOf = (title: string) =>
  jarn.onScreen<Rectangle | undefined>(
    `[...document.querySelectorAll('.window:not([inert])')].find((each) => each.ariaLabel === '${title}')?.getBoundingClientRect().toJSON()`,
  )

async function restart(): Promise<void> {
  // SIGKILL leaves the app no chance to save on its way out, so only what it had written before
  // can bring the user back to the same place.
  await jarn.kill('SIGKILL')
  await jarn.start()
}

it('leads a new user through the setup, also over restarts, and runs the first ask once', async () => {
  const { person } = jarn
  await soon(stageText).toContain("Hi, I'm Jarn.")
  // Gives `false` when the stage lacks the focus, and otherwise the name of the focused field.
  // That is how the test sees Settings take the focus and the tray give it back.
  const cursor = () => jarn.run('stage.html', 'document.hasFocus() && document.activeElement.name')
  await soon(cursor).toBe('email')
  await person.call('openApp', { name: 'Settings' })
  await soon(cursor).toBe(false)
  await jarn.chooseInTray('Open Jarn')
  await soon(cursor).toBe('email')
  await jarn.signIn()
  await soon(stageText).toContain('What should I call you?')
  await soon(() => jarn.run('stage.html', 'document.hasFocus() && document.activeElement.tagName')).toBe(
    'INPUT',
  )
  await person.call('typeText', { text: 'Ada' })
  await person.call('pressKeys', { keys: 'enter' })
  await soon(stageText).toContain("You're in control")
  // The step must be on disk before the kill, or the restart could begin at an earlier one.
  await soon(savedSettings).toMatchObject({ liveSetupStep: 'privacy' })
  await restart()
  await soon(stageText).toContain("You're in control")

  // A setup that was put off goes on where the user stopped, also when they ask for the tour.
  for (const call of ['jarn.openOnboarding()', 'jarnSetup.replayTour()']) {
    await jarn.press('Close, and set up Jarn later', 'stage.html')
    await soon(() => placeOf('Set up Jarn')).toBeUndefined()
    await jarn.run('island.html', call)
    await soon(stageText).toContain("You're in control")
    await soon(() => jarn.run('stage.html', 'document.activeElement.innerText')).toBe('Continue')
    // Moving the focus to a button can scroll its container, so no element may be left scrolled.
    expect(await jarn.run('stage.html', SCROLLED)).toEqual([])
  }

  // A login does not bring it back, and the user does.
  await jarn.press('Close, and set up Jarn later', 'stage.html')
  await jarn.kill('SIGKILL')
  // The flag marks a start at login, where setup stays away. The launch without it further down
  // counts as the user's wish and brings it back.
  await person.call('launchJarn', { args: ['--opened-at-login'] })
  await soon(jarn.log).toContain('setup waits until the user opens it')
  await soon(jarn.shownWindows).toEqual(['Jarn', 'Jarn island'])
  await person.call('launchJarn', {})
  await soon(stageText).toContain("You're in control")
  await jarn.press('Continue', 'stage.html')

  // Jarn becomes allowed to use the Mac when its row is dropped on the list.
  await jarn.press('Skip for now', 'stage.html')
  await soon(() => jarn.run('stage.html', `document.querySelectorAll('button').length`)).toBeGreaterThan(0)
  await jarn.press('Allow', 'stage.html')
  await jarn.press('Deny', '[role=alertdialog]')
  await soon(() => placeOf('Add Jarn')).toBeDefined()
  const settings = (await placeOf('Settings'))!
  const title = { x: settings.x + 300, y: settings.y + 15 }
  await person.call('drag', { from: title, to: { x: title.x - 60, y: title.y - 20 } })
  // The card must follow the Settings window, 340 from its right edge. With x at 400 and a width
  // of 700, the window moves to 340 and the card has to stand at 340 + 700 - 340 = 700.
  await soon(async () => (await placeOf('Add Jarn'))!.x).toBe(settings.x - 60 + settings.width - 340)
  const card = (await placeOf('Add Jarn'))!
  // `settings` still holds the place before the drag, so the drop lands 360 from the window's
  // present left edge and 210 below its top.
  await person.call('drag', {
    from: { x: card.x + 150, y: card.y + 85 },
    to: { x: settings.x + 300, y: settings.y + 190 },
  })
  await soon(stageText).toContain('Hold the keys to talk in any app.')
  await soon(() => placeOf('Add Jarn')).toBeUndefined()

  await person.call('openApp', { name: 'Notes' })
  // Each try repeats the whole start, because the offers are not renewed once they are shown. The
  // scene is set after the kill, so the dying app cannot overwrite it.
  await soon.passes(async () => {
    await jarn.kill('SIGKILL')
    goTo('payoff')
    await jarn.start()
    await soon(stageText).toContain('Tidy up my Downloads')
    // On a busy machine the offers come before the open apps have been read.
    expect(await stageText()).toContain('Tidy up my notes')
  })
  await jarn.press('Tidy up my notes', 'stage.html')
  // The button shows a short offer, while this longer text is what is sent as the ask.
  const ask =
    'Look at my open Notes window, pull out the key action items, and propose a cleaner setup before moving anything.'
  await jarn.untilEnded(ask)
  expect(jarn.model.requests().map((request) => request.ask)).toContain(ask)
  expect(savedSettings()).toMatchObject({ onboardingCompleted: true })

  await restart()
  await soon(jarn.log).toContain('onboarding: already completed')
  expect(await placeOf('Set up Jarn')).toBeUndefined()
})
