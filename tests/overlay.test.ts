/*
 * Checks that rings stay on their targets while windows move, scroll, lose the front or change
 * display, and that clicks reach the apps beneath. Highlights are requested from a page of Jarn or
 * through queued replies of the model; the tests then compare what the overlay page draws with
 * where the element is on the screen. All tests share one Jarn, its practice apps and the
 * `signals` list, so a test must undo what the next one would trip over. Most steps take effect
 * later and are therefore polled with `soon`.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest'
import type { Point } from '../src/platform/screen.ts'
import { centreOf } from '../src/shared/desktop/frame.ts'
import type { HighlightResult, RingResult } from '../src/shared/ipc/overlay.ts'
import { jarnForTests } from './jarn.testing.ts'
import { watchOverlay } from './overlay.testing.ts'
import { soon } from './soon.testing.ts'

const SAVE = '.notes button.primary'
const NEW_NOTE = '.notes aside header button'
const NOTE = '.notes textarea'
/**
 * A ring that fades out still exists in the page, but counts as gone here.
 */
const RING = '.jarn-ring:not(.jarn-ring--fading)'
const SCROLL_AGAIN_MS = 1000
/**
 * Queued after a reply that acts, so that the ask comes to an end.
 */
const FINISH = {
  kind: 'hands' as const,
  calls: [{ name: 'finish', input: { wrap_up: 'There.', unresolved: true } }],
}

const jarn = jarnForTests({ withMotion: true })
const { onScreen, inOverlay, overlayBounds, place, drawn, rings, dragWindow } = watchOverlay(
  () => jarn.person,
)

const fromPage = <T>(script: string) => jarn.run<T>('index.html', script)
const highlight = (targets: object[]) =>
  fromPage<HighlightResult>(`jarn.overlayHighlight(${JSON.stringify(targets)})`)
const show = (app: string) => jarn.press(app, '#dock')
const click = async (selector: string) => jarn.person.call('click', centreOf(await place(selector)))

/** Also waits for the ring's return. The helper that watches the pointer starts with the ring, and is up by then. */
async function scrollUntilRingHides(): Promise<void> {
  // The ring may be gone for less time than lies between two polls. The observer therefore keeps
  // `hid` true once it has seen the page without a ring, and each call resets it first.
  await inOverlay(`{
    window.hid = false
    new MutationObserver(() => { hid ||= !document.querySelector('${RING}') })
      .observe(document.body, { subtree: true, childList: true, attributes: true })
  }`)
  const at = centreOf(await place(NOTE))
  // Zero makes the first poll scroll at once. Later polls scroll again only when more than a
  // second has passed.
  let scrolledAt = 0
  await soon(async () => {
    // Each scroll hides the ring, and on a busy machine Jarn may learn of it only after the ring's return.
    if (Date.now() - scrolledAt > SCROLL_AGAIN_MS) {
      await jarn.person.call('scroll', { at, by: { x: 0, y: 120 } })
      scrolledAt = Date.now()
    }
    return inOverlay('hid')
  }).toBe(true)
  await soon(() => drawn(RING)).not.toBeNull()
}

/** Records where Jarn draws its pointer from now on, since the pointer goes some seconds after each act. */
const recordPointer = () =>
  inOverlay(`{
    window.pointerPlaces = []
    requestAnimationFrame(function look() {
      const tip = document.querySelector('.jarn-pointer-hot')?.getBoundingClientRect()
      if (tip) pointerPlaces.push({ x: tip.x + tip.width / 2, y: tip.y + tip.height / 2 })
      requestAnimationFrame(look)
    })
  }`)

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  // The list lives in the page and outlasts a test. Tests that compare it as a whole need it empty
  // at their start.
  await fromPage('window.signals = []; void jarn.onRingSignal(({ kind }) => signals.push(kind))')
})
beforeEach(async () => {
  // An empty list takes away what the previous test highlighted.
  await highlight([])
  await show('Notes')
})

it('hides a highlight in a web page while its link is scrolled out of view', async () => {
  await jarn.browse('https://tideline-journal.org/')
  // Asked again until it succeeds, because the link can't be found before the page has loaded.
  await soon(() => highlight([{ text: 'The bell', role: 'link' }])).toMatchObject({ ok: true })
  await soon(() => drawn(RING)).not.toBeNull()
  const at = centreOf(await place('[data-app=Browser]'))
  await jarn.person.call('scroll', { at, by: { x: 0, y: 600 } })
  await soon(() => drawn(RING)).toBeNull()
  await jarn.person.call('scroll', { at, by: { x: 0, y: -600 } })
  await soon(() => drawn(RING)).not.toBeNull()
  // Quits the browser, so that it doesn't stay open over the later tests.
  await jarn.person.call('pressKeys', { keys: 'cmd+q' })
})

it('keeps a highlight on its button through a drag, a scroll and a switch of apps', async () => {
  const said = 'Type where into Notes'
  const targets = [{ text: 'Save', note: 'This saves the note.' }]
  jarn.model.queue({ kind: 'hands', calls: [{ name: 'highlight', input: { targets } }] })
  jarn.model.queue(FINISH)
  await jarn.ask(said)
  await soon(overlayBounds).not.toBeNull()
  await jarn.untilEnded(said)
  await soon(() => rings(SAVE)).toBe(true)
  await soon(() => inOverlay('document.body.innerText')).toBe('This saves the note.')

  const before = await place(SAVE)
  await dragWindow('Notes', { x: 150, y: 120 })
  // Waits for the window itself to arrive. Until then the ring could still match the button at its
  // old place, and the next check would prove nothing.
  await soon(() => place(SAVE)).toMatchObject({ x: before.x + 150 })
  await soon(() => rings(SAVE)).toBe(true)

  await scrollUntilRingHides()
  await soon(() => rings(SAVE)).toBe(true)

  await show('Calculator')
  await soon(() => drawn(RING)).toBeNull()
  await show('Notes')
  await soon(() => rings(SAVE)).toBe(true)
})

it('goes to the next highlight at a click, and hides the overlay after the last', async () => {
  const targets = [{ text: 'Print' }, { text: 'New note', role: 'button' }, { text: 'Save' }]
  // The first target that is found gets drawn, those after it wait, and one that isn't found is
  // skipped: "Print" is missed, "New note" is ringed and "Save" is queued.
  await soon(() => highlight(targets)).toMatchObject({
    drawn: [{ label: 'New note' }],
    missed: [{ label: 'Print' }],
    queued: [{ label: 'Save' }],
  })
  await dragWindow('Notes', { x: -60, y: -40 })
  await soon(() => rings(NEW_NOTE)).toBe(true)
  await scrollUntilRingHides()
  await click(NEW_NOTE)
  await soon(() => rings(SAVE)).toBe(true)
  await scrollUntilRingHides()
  await click(SAVE)
  await soon(overlayBounds).toBeNull()
  // Two clicks were made, but the list must hold a single "clicked".
  await soon(() => fromPage('signals')).toEqual(['clicked'])
  // Empties the list in place, since the listener keeps pushing to it and the next test expects
  // only its own signals.
  await fromPage('signals.splice(0)')
})

it('rings a text on the second display, and reports the pointer and the click', async () => {
  await jarn.person.call('setSecondDisplay', { on: true })
  const { x } = await place('[data-app=Notes]')
  // Brings the window's left edge to 1500, beyond 1440, where the overlay of the second display
  // begins. From x = 200 the drag is 1300 to the right, and the one at the end is 1300 back.
  await dragWindow('Notes', { x: 1500 - x, y: 0 })
  // The rectangle covers a single pixel in the corner, so the ring has to be found by its text.
  const ring = () => fromPage<RingResult>(`jarn.overlayRing({ x: 0, y: 0, w: 1, h: 1 }, { text: 'Mara' })`)
  await soon(ring).toMatchObject({ ok: true, provenance: 'ax-range' })
  await soon(overlayBounds).toMatchObject({ x: 1440 })
  await soon(() => drawn('.jarn-ring-outline')).not.toBeNull()
  await scrollUntilRingHides()
  // Taken after the scroll, which moves the text and its ring. An earlier place would miss them.
  const at = centreOf((await drawn('.jarn-ring-outline'))!)
  await jarn.person.call('movePointer', at)
  await soon(() => fromPage('signals')).toEqual(['cursor-inside'])
  await jarn.person.call('click', at)
  await soon(() => fromPage('signals')).toEqual(['cursor-inside', 'clicked'])
  await soon(overlayBounds).toBeNull()
  expect(await onScreen(`document.querySelector('${NOTE}').value`)).toContain('Call with Mara')

  await dragWindow('Notes', { x: x - 1500, y: 0 })
  await jarn.person.call('setSecondDisplay', { on: false })
})

it('shows its own pointer where it scrolls, and leaves the person’s cursor alone', async () => {
  // Two hundred lines give the note room to scroll, and starting at the top makes the final
  // `scrollTop` the distance scrolled.
  await onScreen(`{
    document.querySelector('${NOTE}').value = 'A line\\n'.repeat(200)
    document.querySelector('${NOTE}').scrollTop = 0
  }`)
  // The first highlight creates the overlay's page.
  await soon(() => highlight([{ text: 'Save' }])).toMatchObject({ ok: true })
  await highlight([])
  await recordPointer()
  // Holds back the model's reply until the listener below is in place. Pointer moves that come
  // before the request, such as those of the ask itself, are then not counted.
  const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
  const scroll = {
    name: 'scroll',
    toolset: 'computer',
    input: { scroll_direction: 'down', scroll_amount: 3 },
  }
  jarn.model.queue({ kind: 'hands', holdUntil, calls: [scroll] })
  const said = 'Type further into Notes'
  jarn.model.queue(FINISH)
  await jarn.ask(said)
  await soon(() => jarn.model.requests('hands')).toHaveLength(1)
  await onScreen(
    `window.moves = 0; addEventListener('pointermove', ({ movementX }) => { moves += Math.abs(movementX) }, true)`,
  )
  release()

  const centre = centreOf(await place('[data-app=Notes]'))
  await soon(async () => {
    const places = await inOverlay<Point[]>('pointerPlaces')
    // The pointer travels, so its closest recorded place counts. With no place recorded yet, the
    // minimum is Infinity and the poll goes on.
    return Math.min(...places.map(({ x, y }) => Math.hypot(x - centre.x, y - centre.y)))
  }).toBeLessThan(3)
  await jarn.untilEnded(said)
  await soon(() => onScreen(`document.querySelector('${NOTE}').scrollTop`)).toBe(300)
  // Sums the sideways distance of all real pointer moves since the listener was added. Any such
  // move by Jarn would make it more than zero.
  expect(await onScreen('moves')).toBe(0)
})

it('lets clicks through the overlay, also after its page was killed', async () => {
  const noteCount = () => onScreen<number>(`document.querySelectorAll('.notes [role=row]').length`)
  await onScreen(
    `document.querySelector('${NOTE}').value += '.'; document.querySelector('${NOTE}').dispatchEvent(new Event('input'))`,
  )
  await click(SAVE)
  // Counted after the save, so that only the clicks on "New note" can raise it from here on.
  const before = await noteCount()
  await soon(() => highlight([{ text: 'Save' }])).toMatchObject({ ok: true })
  await soon(() => rings(SAVE)).toBe(true)
  await click(NEW_NOTE)
  await soon(noteCount).toBe(before + 1)

  await jarn.person.call('crashPage', { page: 'overlay.html' })
  // Clicks without waiting for the overlay's return, since a dead page must not swallow the click
  // either.
  await click(NEW_NOTE)
  await soon(noteCount).toBe(before + 2)
  await soon(jarn.log).toContain('overlay: rebuilt after a dead renderer')
  // While the page is being rebuilt, a script can't run in it and the call may reject. Counting
  // that as "no ring" keeps the poll going.
  await soon(() => rings(SAVE).catch(() => false)).toBe(true)
  await click(NEW_NOTE)
  await soon(noteCount).toBe(before + 3)
})
