/*
 * Plays a learner who is led through Notes by rings and step cards drawn on an overlay, and checks
 * that the steps follow what the learner really does. The helpers read two surfaces: the desktop,
 * where Notes and its controls are, and the overlay with its card and rings. A click is aimed at
 * the place where a control is at that moment, and the tests then wait for the card to change.
 * Each test begins with Notes in front and ends by cancelling whatever task is left, so no card
 * survives into the next one.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { centreOf } from '../src/shared/desktop/frame.ts'
import { jarnForTests } from './jarn.testing.ts'
import { watchOverlay } from './overlay.testing.ts'
import { soon } from './soon.testing.ts'

const NEW_NOTE = '.notes aside header button'
const NOTE = '.notes textarea'
const SAVE = '.notes button.primary'
/**
 * Long enough for a click that was noticed to change the card before another one is tried.
 */
const CLICK_AGAIN_MS = 5000
/** The coach looks at the screen about once a second. */
const SEVERAL_LOOKS_MS = 4000

const jarn = jarnForTests()
const { onScreen, inOverlay, overlayBounds, place, drawn, rings, dragWindow } = watchOverlay(
  () => jarn.person,
)

const click = async (selector: string) => jarn.person.call('click', centreOf(await place(selector)))
/**
 * An absent card reads as empty text, so a polled match simply tries again and does not throw.
 */
const card = () => inOverlay<string>(`document.querySelector('.jarn-step-card')?.innerText ?? ''`)
const noteCount = () => onScreen<number>(`document.querySelectorAll('.notes [role=row]').length`)
/**
 * Asks which element would get a click at this point. It tells a part of the overlay that catches
 * the mouse from one that lets it through to the app below.
 */
const overlayTakes = ({ x, y }: { x: number; y: number }) =>
  onScreen<boolean>(`/overlay/i.test(document.elementFromPoint(${x}, ${y}).title)`)

/**
 * Clicks a ringed control until the text matches. On a busy machine Jarn can miss a click, because it does not watch the clicks
 * yet or a slow read hides the ring. The learner then clicks again.
 */
async function clickRinged(selector: string, read: () => Promise<string>, expected: RegExp): Promise<void> {
  await soon(() => rings(selector)).toBe(true)
  // Zero makes the first pass click at once, since the time since then is far above the limit.
  // Later passes mostly just read: after a click, one at 2 seconds only checks the text, and one
  // at 5.1 seconds clicks again, but only if this control still has its ring. Without that
  // condition, a step that was already taken could be done twice.
  let clickedAt = 0
  await soon.passes(async () => {
    if (Date.now() - clickedAt > CLICK_AGAIN_MS && (await rings(selector))) {
      await click(selector)
      clickedAt = Date.now()
    }
    expect(await read()).toMatch(expected)
  })
}

async function pressOnCard(selector: string): Promise<void> {
  const at = await soon.passes(async () => {
    // The card follows its ring, so its button may move meanwhile.
    const at = centreOf((await drawn(selector))!)
    // Moves to the neighbouring pixel first, so that the pointer really moves even if it already
    // rests on the button. The position is then read a second time, and a card that has shifted
    // meanwhile fails the pass and starts it over.
    await jarn.person.call('movePointer', { x: at.x + 1, y: at.y })
    await jarn.person.call('movePointer', at)
    expect(await overlayTakes(at)).toBe(true)
    expect(centreOf((await drawn(selector))!)).toEqual(at)
    return at
  })
  // Stays outside the retried part, so the button is pressed exactly once.
  await jarn.person.call('click', at)
}

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})
beforeEach(() => jarn.press('Notes', '#dock'))
afterEach(() => jarn.run('island.html', 'jarnIsland.cancelTask({ userInitiated: true })'))

it('gives a tour in which a click on the ringed control moves on and Back returns', async () => {
  await jarn.ask('Give me a tour of Notes')
  await soon(card).toMatch(/Step 1 of 2\s+New note\s+This button is called New note/)
  await soon(() => rings(NEW_NOTE)).toBe(true)
  // The card's text must let the mouse through to the app, unlike its buttons, for which
  // `pressOnCard` requires the opposite.
  expect(await overlayTakes(centreOf((await drawn('.jarn-step-text'))!))).toBe(false)

  // Counted before the click, so that the later comparison proves the click reached Notes and did
  // not merely move the card on.
  const notes = await noteCount()
  await clickRinged(NEW_NOTE, card, /Step 2 of 2\s+Note/)
  await soon(() => rings(NOTE)).toBe(true)
  expect(await noteCount()).toBeGreaterThan(notes)

  await pressOnCard('.jarn-step-back')
  await soon(card).toMatch(/Step 1 of 2/)
  await soon(() => rings(NEW_NOTE)).toBe(true)

  await pressOnCard('.jarn-element-explanation-close')
  await soon(overlayBounds).toBeNull()
  await soon(jarn.shownWindows).not.toContain('Jarn island')
})

it('coaches: doing a step brings the next, and the last one ends the walkthrough', async () => {
  await jarn.ask('Show me how to press New note in Notes, then type Tulips into Note, then press Save')
  await soon(card).toMatch(/Step 1\s+Click New note/)
  for (const remark of ['is this free?', 'the button is greyed out', 'save as what?']) {
    // Taken before the remark is sent. Waiting for the count to grow shows that the remark was
    // dealt with; without it, the card check would pass at once on the card that was already
    // there.
    const asked = jarn.model.requests().length
    await jarn.ask(remark, { steered: true })
    await soon(() => jarn.model.requests().length).toBeGreaterThan(asked)
    await soon(card).toMatch(/Step 1\s+Click New note/)
  }
  await clickRinged(NEW_NOTE, card, /Step 2\s+Type Tulips/)
  await soon(() => rings(NOTE)).toBe(true)
  await jarn.person.call('typeText', { text: 'Tulips' })

  await soon(card).toMatch(/Step 3\s+Click Save/)
  // Recording has to start before the last click, because the closing words may be gone again by
  // the time anybody looks. The last step brings no further card, so the recorded texts are read
  // in place of the card.
  const shown = await jarn.recordIsland()
  await clickRinged(SAVE, shown, /Those were all the steps\./)
  await soon(overlayBounds).toBeNull()
  expect(await onScreen(`document.querySelector('.notes [role=row] strong').textContent`)).toBe('Tulips')
})

it('keeps a step while only the mouse goes to the app on the other display and back', async () => {
  await jarn.person.call('setSecondDisplay', { on: true })
  const { x } = await place('[data-app=Notes]')
  // The distance depends on where the window is now: from x = 200 it would be 1300, which brings
  // the left edge to 1500 on the second display.
  await dragWindow('Notes', { x: 1500 - x, y: 0 })
  await jarn.ask('Show me how to press New note in Notes, then press Save')
  await soon(card).toMatch(/Step 1\s+Click New note/)
  await soon(() => rings(NEW_NOTE)).toBe(true)
  for (const at of [centreOf(await place(NOTE)), { x: 720, y: 4 }]) {
    await jarn.person.call('movePointer', at)
    // A real wait is needed here. Nothing is supposed to change, so a polled check would succeed
    // on its first try, before the coach had looked again.
    await sleep(SEVERAL_LOOKS_MS)
    expect(await card()).toMatch(/Step 1\s+Click New note/)
  }
  await clickRinged(NEW_NOTE, card, /Step 2\s+Click Save/)
  await jarn.person.call('setSecondDisplay', { on: false })
})

it('notices what the learner types at the end of a long note', async () => {
  await click(NEW_NOTE)
  // Twelve characters a hundred times make a note of 1200, so the new word stands far from its
  // beginning.
  await jarn.person.call('typeText', { text: 'lily, rose, '.repeat(100) })
  await jarn.ask('Show me how to type Tulips into Note, then press Save')
  await soon(card).toMatch(/Step 1\s+Type Tulips/)
  await click(NOTE)
  // The click lands in the middle of the field and may leave the caret inside the old text. The
  // final match needs Tulips at the very end.
  await jarn.person.call('pressKeys', { keys: 'ctrl+end' })
  await jarn.person.call('typeText', { text: 'Tulips' })
  await soon(card).toMatch(/Step 2\s+Click Save/)
  expect(await onScreen(`document.querySelector('${NOTE}').value`)).toMatch(/rose, Tulips$/)
})

it('removes every mark when a drawn explanation is stopped midway', async () => {
  const marks = () =>
    inOverlay<number>(`document.querySelectorAll('[data-mark], .jarn-ring, .jarn-scene-tip').length`)
  await jarn.ask('Explain New note on the screen')
  await jarn.pointAtIsland()
  await soon(() => rings(NEW_NOTE)).toBe(true)
  // Makes sure that something is drawn before the stop, or the count of zero afterwards would
  // prove nothing.
  expect(await inOverlay(`document.querySelectorAll('[data-progress="1"]').length`)).toBe(2)

  await jarn.press('Close', 'island.html')
  await soon(marks).toBe(0)
  await soon(overlayBounds).toBeNull()
  await soon(jarn.log).toContain('[jarn-beats] stopped (stop)')
})
