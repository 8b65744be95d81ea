/*
 * Runs the whole stage page in a browser, with a fake bridge in place of the main process. Each
 * test opens the stage at a saved scene, waits until that scene shows what it needs, and then acts
 * through the keyboard, the pointer or messages on the bridge. The outcome is read from the page
 * or from the calls that the bridge recorded.
 */
import '../../shared/theme.css'
import { expect, it, onTestFinished, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { SceneId } from '../../../shared/setup/scenes.ts'
import { installFakeBridge } from '../../shared/bridge/fake-bridge.testing.ts'
import { simulateAudio } from '../../shared/spoken-lines/simulated-audio.testing.ts'
import { StageApp } from './stage-app.tsx'

const { auth, memory, onboarding, permissions, ptt, settings, setup, stage } = IPC_DOMAIN
const PERMISSIONS = { mic: true, ax: true, input: true, screen: true }

/** Opens the stage at a scene. Its lines are spoken, but take no time. With `stays`, its first line never ends. */
async function openStage(
  savedScene: SceneId,
  { signedIn = true, savedStep = '', mic = true, screen = true, stays = false } = {},
) {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // A line that never ends holds the scene at that line, so a test can act before the scene goes
  // on by itself.
  simulateAudio({ ends: !stays })
  const main = installFakeBridge()
  main.answer(settings, 'jarn:voice:get', () => 'chill')
  main.answer(settings, 'jarn:character:get', () => 'talking')
  main.answer(settings, 'jarn:useCase:get', () => 'work')
  main.answer(ptt, 'jarn:shortcut:get', () => ({ trigger: 'fn-control' }) as never)
  main.answer(stage, 'jarn:stage:origin', () => ({ x: 0, y: 0, width: innerWidth, height: innerHeight }))
  main.answer(stage, 'jarn:stage:savedScene', () => savedScene)
  main.answer(stage, 'jarn:stage:characterPicked', () => ({ ok: true }))
  main.answer(stage, 'jarn:stage:savedSetupStep', () => savedStep)
  main.answer(setup, 'jarn:setup:get', () => ({ active: false, stage: 0, stageName: 'intro' }))
  main.answer(auth, 'jarn:auth:session', () => (signedIn ? ({ email: 'ada@example.com' } as never) : null))
  main.answer(memory, 'jarn:userName', () => ({ name: 'Ada', userId: '1', source: 'typed' }))
  main.answer(permissions, 'jarn:permissions:grants', () => ({ ...PERMISSIONS, mic, screen }) as never)
  // Replaced before the render, because createStage reads this function once, while it builds the
  // clips.
  window.jarn.edge.voiceClip = async () => ({
    ok: true,
    status: 200,
    contentType: 'audio/wav',
    data: new Uint8Array(1),
    headers: { ttsModel: '', ttsVoice: '', ttsStyle: '', serverTiming: '' },
  })
  // The answers must be in place by now, since the stage asks for them as soon as it is mounted.
  await render(<StageApp />)
  return main
}
const scene = () => document.querySelector('main')?.dataset.scene
const caption = () => document.querySelector('[data-caption]')?.textContent?.trim()

/**
 * One event carries both modifiers, so Control gets no event of its own. On release both flags are
 * false.
 */
function press(isDown: boolean): void {
  const event = new KeyboardEvent(isDown ? 'keydown' : 'keyup', {
    key: 'Alt',
    code: 'AltLeft',
    altKey: isDown,
    ctrlKey: isDown,
  })
  window.dispatchEvent(event)
}
/**
 * Draws around the box in a single hold and ends at the corner where it began, so the path is
 * closed. `shift` moves the whole path down by that many pixels.
 */
function circle({ left, top, right, bottom }: DOMRect, shift = 0): void {
  press(true)
  for (const [x, y] of [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
    [left, top],
  ] as const)
    window.dispatchEvent(new PointerEvent('pointermove', { clientX: x, clientY: y + shift }))
  press(false)
}

it('repairs the cell that the user circles, and asks for another circle after a miss', async () => {
  await openStage('demo-sheet')
  const cell = () => document.querySelector('[data-anchor="ws-cell-ref"]')!
  await soon(() => cell()?.textContent).toBe('#REF!')
  // A box measured during the entrance animation would not be where the cell ends up.
  await soon(() => cell().getAnimations().length).toBe(0)

  // At 120 pixels too low, the path misses the cell, which must stay broken.
  circle(cell().getBoundingClientRect(), 120)
  await soon(caption).toContain('draw a circle around cell D6.')
  expect(cell().textContent).toBe('#REF!')

  circle(cell().getBoundingClientRect())
  // The cell may vanish while this waits, as the scene goes on after the repair.
  await soon(() => cell()?.textContent).toBe('$48,920')
  await soon(scene).toBe('demo-gpt')
})

it('reopens the setup card at its step, and goes on to the keys when nothing is left to allow', async () => {
  const main = await openStage('setup', { savedStep: 'privacy' })
  const title = () => document.querySelector('h1')?.textContent
  await soon(title).toBe("You're in control")
  // Each step has the keyboard, so no click is needed.
  await userEvent.keyboard('{Enter}')
  await soon(scene).toBe('keys')
  // Only the step that was moved to is saved, not the one at which the card opened. With
  // everything allowed, the permissions step then passes by itself.
  expect(main.calls(stage, 'jarn:stage:setupStep')).toEqual([['perms']])
  // The card asks for the small window when it opens and gives it back when it is done.
  expect(main.calls(stage, 'jarn:stage:windowed')).toEqual([[true], [false]])

  // The held keys and the tap come over the bridge, and together they complete the keys scene.
  main.emit(onboarding, 'onboarding:pttMods', { fn: true, ctrl: true })
  main.emit(onboarding, 'onboarding:pttTap')
  await soon(title).toBe('Pick your Jarn')
  await userEvent.keyboard('{Enter}')
  await soon(title).toBe('What should I help you with the most?')
  // With the focus on the chosen option, the keyboard works here without a click too.
  expect(document.activeElement).toBe(document.querySelector('[role=radio][aria-checked=true]'))
})

it.each<[SceneId, number]>([
  ['meet', 1],
  ['keys', 1],
  ['setup', 0],
])('puts the setup off on Escape where the scene fills the display: %s', async (name, calls) => {
  const main = await openStage(name, { stays: true })
  // The setup card has no Leave button and so no key hint to wait for. Its heading shows that it
  // is there.
  await soon(() => document.querySelector(name === 'setup' ? 'h1' : 'kbd')).not.toBeNull()
  await userEvent.keyboard('{Escape}')
  expect(main.calls(setup, 'jarn:setup:later')).toHaveLength(calls)
})

it('returns to the scene before, but not to the setup card', async () => {
  await openStage('demo-sheet')
  const back = () => [...document.querySelectorAll('button')].find((each) => each.textContent === 'Back')
  for (const earlier of ['use-case', 'character', 'keys']) {
    await soon(back).toBeDefined()
    back()!.click()
    await soon(scene).toBe(earlier)
  }
  // The scene before the keys is the setup card, so the button is gone here.
  expect(back()).toBeUndefined()
})

it('opens no settings for a permission that the user has skipped meanwhile', async () => {
  const main = await openStage('setup', { savedStep: 'perms', screen: false })
  main.answer(stage, 'jarn:stage:level', () => ({ ok: true }))
  // This request stays open until the test resolves it, which leaves time to skip the permission
  // in between.
  const prompt = Promise.withResolvers<never>()
  main.answer(permissions, 'jarn:permissions:requestScreen', () => prompt.promise)
  const press = async (name: string) => {
    const find = () => [...document.querySelectorAll('button')].find((each) => each.textContent === name)
    await soon(find).toBeDefined()
    find()!.click()
  }
  await press('Allow')
  // The request must be under way before the skip, or the test would not cover a late answer.
  await soon(() => main.calls(permissions, 'jarn:permissions:requestScreen')).toHaveLength(1)
  await press('Skip for now')
  await soon(scene).toBe('keys')
  prompt.resolve({} as never)
  // One frame gives the code that waited for the answer time to run. Without it, the check below
  // could pass too early.
  await new Promise(requestAnimationFrame)
  expect(main.calls(permissions, 'jarn:permissions:openPane')).toEqual([])
})

it('does not ask a user without a microphone to try the talk keys', async () => {
  // Without the microphone the keys cannot be held to talk, so the order of scenes leads from the
  // card straight to the character.
  await openStage('setup', { savedStep: 'perms', mic: false })
  const skip = () =>
    [...document.querySelectorAll('button')].find((each) => each.textContent === 'Skip for now')
  await soon(skip).toBeDefined()
  skip()!.click()
  await soon(scene).toBe('character')
})

it('opens the card at the sign-in when nobody is signed in', async () => {
  // The saved step lies past the sign-in, but the missing session counts for more.
  await openStage('setup', { savedStep: 'perms', signedIn: false })
  await soon(() => document.querySelector('h1')?.textContent).toBe("Hi, I'm Jarn.")
})

it('asks for the detail of a first task, and ends setup with it', async () => {
  const main = await openStage('payoff')
  main.answer(setup, 'jarn:setup:starterContext', () => [])
  main.answer(setup, 'jarn:setup:complete', () => ({ ok: true }))
  const press = async (name: string, click = userEvent.click) => {
    const find = () => [...document.querySelectorAll('button')].find((each) => each.textContent === name)
    await soon(find).toBeDefined()
    await click(find()!)
  }
  // The second click of a double click must not carry the user past the question.
  await press('Size up my competitors', userEvent.dblClick)
  await soon(() => document.querySelector('h1')?.textContent).toBe('What does your business do?')
  // Typing without a click shows that the field already has the focus.
  await userEvent.keyboard('Bread')
  await soon(() => document.querySelector('input')?.value).toBe('Bread')
  // Escape also leaves from this scene, although it shows no Leave button. An Escape that empties
  // the field must therefore not reach that listener as well.
  await userEvent.keyboard('{Escape}')
  await soon(() => document.querySelector('input')?.value).toBe('')
  expect(main.calls(setup, 'jarn:setup:later')).toEqual([])
  await press('Clean up a spreadsheet')
  // The spaces around the text are there to show that the detail is trimmed.
  await userEvent.fill(document.querySelector('input')!, ' Q4 sales ')
  await press('Start')
  await soon(() => main.calls(setup, 'jarn:setup:complete')).toEqual([
    [{ starter: 'sheet_fix', detail: 'Q4 sales' }],
  ])
})

it("draws the trail of the character's flight", async () => {
  const main = await openStage('meet', { stays: true })
  await soon(scene).toBe('meet')
  const trail = document.querySelector('canvas')!
  // A cleared canvas holds only zeros, so one channel above zero means that something is drawn.
  const isDrawn = () =>
    trail
      .getContext('2d')!
      .getImageData(0, 0, trail.width, trail.height)
      .data.some((channel) => channel > 0)
  expect(isDrawn()).toBe(false)
  // The trail fades by this clock.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1000)
  onTestFinished(() => clock.mockRestore())
  // Fifteen points, from 100 to 380, all arrive at the same frozen time, so none fades before the
  // check.
  for (let x = 100; x < 400; x += 20) main.emit(stage, 'stage:trail', { x, y: 200 })
  await soon(isDrawn).toBe(true)
  // One second later on the same clock, the entire trail must be gone.
  clock.mockReturnValue(2000)
  await soon(isDrawn).toBe(false)
})
