/*
 * Holds and releases the talk keys of a running app, then checks which events the character page
 * gets and who is using the microphone. The tests share one `jarn`: `beforeAll` grants the
 * permissions and hooks the page's callbacks once, and `beforeEach` empties the event list and
 * waits until the keys are healthy. A test that breaks something therefore has to bring the keys
 * back, which `expectWorkingKeys` proves with a full hold and release.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest'
import type { HardwareState } from '../src/platform/chromium/protocol.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ beyond: ['knock'] })

const setAccessibility = (word: 'granted' | 'denied') =>
  jarn.person.call('setPermission', { permission: 'accessibility', word })
const breakMonitor = (monitorFault: HardwareState['monitorFault']) =>
  jarn.person.call('setHardware', { monitorFault })
const microphoneUsers = () => jarn.person.call('microphoneUsers')
/** The events that the character page has received in this test. */
const events = () => jarn.run<string[]>('index.html', 'pttEvents')

beforeAll(async () => {
  await jarn.person.call('setPermission', { permission: 'microphone', word: 'granted' })
  await setAccessibility('granted')
  await jarn.signIn()
  // The callbacks look up `pttEvents` by name when they run, so this one registration also fills
  // the new array that `beforeEach` assigns for each test.
  await jarn.run(
    'index.html',
    `for (const name of ['Down', 'Up', 'Cancel']) jarn['onPtt' + name](() => pttEvents.push(name))`,
  )
})

beforeEach(async () => {
  await jarn.run('index.html', 'window.pttEvents = []')
  await soon(jarn.keysHealth).toBe('ok')
})

/**
 * `before` holds what the test has already received, because the whole list is compared. After the
 * freeze test's ['Down', 'Up'], a good hold must give Down, Up, Down, Up, and a stray Cancel would
 * fail.
 */
async function expectWorkingKeys(before: string[] = []) {
  await soon(jarn.keysHealth).toBe('ok')
  await jarn.holdKeys()
  await soon(events).toEqual([...before, 'Down'])
  await soon(microphoneUsers).toContain('helper')
  await jarn.releaseKeys()
  await soon(events).toEqual([...before, 'Down', 'Up'])
  await soon(microphoneUsers).toEqual([])
}

it('says that the keys are off without Accessibility, and works again once it is granted', async () => {
  await setAccessibility('denied')
  await jarn.summon()
  await soon(jarn.island).toContain('Push-to-talk is off')
  // `[\s\S]*` also crosses line breaks, so the parked line must come somewhere after a healthy
  // one.
  await soon(jarn.log).toMatch(/health → ok[\s\S]*push-to-talk is PARKED until Accessibility/)

  await setAccessibility('granted')
  await soon(jarn.island).not.toContain('Push-to-talk is off')
  await expectWorkingKeys()
})

it('ends the hold when the monitor freezes, and the next hold works', async () => {
  await jarn.holdKeys()
  await soon(events).toEqual(['Down'])
  await breakMonitor('freeze')
  // The keys are released while the monitor is frozen, yet the page must still get its Up.
  await jarn.releaseKeys()

  await soon(events).toEqual(['Down', 'Up'])
  await soon(microphoneUsers).toEqual([])
  await soon(jarn.log).toContain('ignored SIGTERM')
  await expectWorkingKeys(['Down', 'Up'])
})

it('arms the keys that the user chooses, and refuses those of another system', async () => {
  const choose = (trigger: string) => jarn.run('index.html', `jarn.setShortcut('${trigger}')`)
  // A refused choice reports the trigger that stays in force, not the one that was asked for.
  expect(await choose('rctrl')).toEqual({ ok: false, trigger: 'fn-control' })
  expect(await choose('both')).toEqual({ ok: true, trigger: 'both' })
  await soon(() => jarn.run('index.html', 'jarn.getShortcut()')).toMatchObject({ armedTrigger: 'both' })
  await jarn.press('Jarn', '.tray')
  // While no menu is open the script gives an empty text, so the polling still compares strings.
  const menu = `document.querySelector('[role=menu]')?.innerText ?? ''`
  await soon(() => jarn.person.call('run', { script: menu })).toContain('control + option')
  await jarn.person.call('pressKeys', { keys: 'escape' })
})

it('answers three knocks with a notice while no workspace is saved', async () => {
  await jarn.run('island.html', 'jarnIsland.knock.setEnabled(true)')
  await soon(jarn.log).toContain('[jarn-knock] listening')
  // Recording starts before the knocks, so a notice that is gone again quickly still counts.
  const shown = await jarn.recordIsland()
  await jarn.knock(3)
  await soon(shown).toContain('you haven’t saved one yet')
})

it('tells the pages about the headset and the lid', async () => {
  await jarn.person.call('setHeadset', { plugged: true })
  await jarn.setLid({ closed: true })
  // On a busy machine the lid's state can take longer than Jarn waits for it.
  await soon(() => jarn.run('index.html', 'jarn.audioInputFacts({ fresh: true })')).toEqual({
    transports: { 'MacBook Pro Microphone': 'builtin', 'Practice AirPods': 'bluetooth' },
    lidClosed: true,
    defaultOutputTransport: 'bluetooth',
  })
  // Later tests use the same machine, so the lid and the headset are put back.
  await jarn.setLid({ closed: false })
  await jarn.person.call('setHeadset', { plugged: false })
})

// The script in this test both finds and presses the button: `click()` returns undefined, so its
// negation is true and `some` stops at the first button with that text.
it('offers "Click to talk" when the monitor crashes at every start, and that opens a turn', async () => {
  await breakMonitor('crash')
  await soon(jarn.keysHealth, 15_000).toBe('dead')
  await jarn.summon()
  // The ask field's own button has this name too, but no text.
  await soon(() =>
    jarn.run(
      'island.html',
      `[...document.querySelectorAll('button')].some((each) => each.innerText.trim() === 'Click to talk' && !each.click())`,
    ),
  ).toBe(true)
  await soon(events).toEqual(['Down'])
  // Here the page itself records, whereas a hold of the keys uses the helper.
  await soon(microphoneUsers).toEqual(['index.html'])

  await jarn.run('island.html', 'jarnIsland.cancelTask({ userInitiated: true })')
  await soon(microphoneUsers).toEqual([])

  // A wake is the next occasion on which Jarn tries the monitor again.
  await breakMonitor(null)
  for (const event of ['suspend', 'resume'] as const) await jarn.person.call('setPower', { event })
  // Only 'Down' may precede this hold, so the cancelled turn must have added no event.
  await expectWorkingKeys(['Down'])
})
