/*
 * Tests the island as a window on the practice screen: when it comes and goes, which clicks it
 * takes, how wide it is, and how the pointer's character and the file dialog work with it. Windows
 * are frames in the screen's page, so bounds and hit tests are read there, while drawn content is
 * read inside Jarn's own pages. Motion is on, so positions and visibility are awaited with `soon`.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import type { Point, Rectangle } from '../src/platform/screen.ts'
import type { IslandState } from '../src/shared/island/state.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ withMotion: true })
const ISLAND = 'Jarn island'
const ELSEWHERE = { x: 30, y: 600 }

const { onScreen } = jarn
/**
 * The rectangle's values are getters, which plain serialising would lose; `toJSON` copies them
 * into an ordinary object.
 */
const boundsOf = (title: string) =>
  onScreen<Rectangle>(`document.querySelector('iframe[title="${title}"]').getBoundingClientRect().toJSON()`)
const movePointer = (to: Point) => jarn.person.call('movePointer', to)
const topCenter = async () => ({ x: await onScreen<number>('innerWidth / 2'), y: 4 })
/**
 * Asks the screen's page what lies topmost at the point. A frame that lets pointer events through
 * is skipped, so this can be false where the island is still drawn.
 */
const takesClickAt = ({ x, y }: Point) =>
  onScreen(`document.elementFromPoint(${x}, ${y}).title === '${ISLAND}'`)
/**
 * The state is handed over first and the window shown only when that has resolved, so it does not
 * open with the earlier state.
 */
const show = (state: IslandState) =>
  jarn.run('index.html', `jarn.islandUpdate(${JSON.stringify(state)}).then(jarn.islandShow)`)
/** Reads the drawn character inside a page's frame. */
const figure = (page: string, read: string) =>
  jarn.run(page, `document.querySelector('iframe').contentDocument.querySelector('svg')?.${read}`)

async function clickElsewhereUntilGone() {
  // Clicks again on each attempt, so an island that appears only after the first click is closed
  // too.
  await soon(async () => {
    await jarn.person.call('click', ELSEWHERE)
    return jarn.shownWindows()
  }).not.toContain(ISLAND)
}

beforeAll(() => jarn.signIn())

it('appears for a pointer at the top centre, and lets a click on its margin reach the app below', async () => {
  await clickElsewhereUntilGone()
  await movePointer(await topCenter())
  await soon(jarn.shownWindows).toContain(ISLAND)
  await soon(async () => takesClickAt(await topCenter())).toBe(true)

  await jarn.person.call('openApp', { name: 'Notes' })
  const { x, y, height } = await boundsOf(ISLAND)
  // A point just inside the lower left corner of the window's box: a window at x 100, y 0 with
  // height 200 gives 106, 196.
  const margin = { x: x + 6, y: y + height - 4 }
  // Must be in place before the click. A click taken by the island's frame would not reach this
  // page, and `clicked` would stay unset.
  await onScreen(
    `addEventListener('click', ({ target }) => { window.clicked = target.closest('[data-app], #menu-bar, #screen') }, { once: true })`,
  )
  await movePointer(margin)
  // The island gives up the margin only after the pointer has moved there, so the click waits for
  // that.
  await soon(() => takesClickAt(margin)).toBe(false)
  await jarn.person.call('click', margin)
  // Accepts an app's name or an element's id, such as Notes or menu-bar, but nothing that starts
  // with Jarn.
  await soon(() => onScreen('window.clicked && (clicked.dataset.app ?? clicked.id)')).toMatch(/^(?!Jarn)\w/)
})

it('closes a plain reply by itself, but not under the pointer', async () => {
  jarn.model.queue(answerWith('It is Lima.'))
  await jarn.ask('What is the capital of Peru?')
  await soon(jarn.island).toContain('It is Lima.')
  const shownAt = Date.now()
  await soon(jarn.shownWindows).not.toContain(ISLAND)
  const closedAfterMs = Date.now() - shownAt

  const planning = Promise.withResolvers<void>()
  jarn.model.queue({ ...answerWith('It is Santiago.'), holdUntil: planning.promise })
  await jarn.ask('What is the capital of Chile?')
  // The pointer is on the island before the held reply is released, so the answer never stands
  // there without it.
  await jarn.pointAtIsland()
  planning.resolve()
  await soon(jarn.island).toContain('It is Santiago.')
  // Waits longer than the unattended reply took to close, instead of assuming a fixed delay: after
  // 4000 ms there, this waits 5200 ms.
  await new Promise((resolve) => setTimeout(resolve, 1.3 * closedAfterMs))
  expect(await jarn.shownWindows()).toContain(ISLAND)
  await movePointer(ELSEWHERE)
  await soon(jarn.shownWindows).not.toContain(ISLAND)
})

it('sizes the working strip for a display with and without a camera cutout', async () => {
  await show({ active: true, thinking: true, task: 'Tidy up' })
  await soon(() => figure('island.html', 'dataset.face')).toBe('thinking')
  await soon(() => boundsOf(ISLAND)).toMatchObject({ width: 468 })
  await jarn.person.call('setCutout', { cutout: false })
  await soon(() => boundsOf(ISLAND)).toMatchObject({ width: 628 })
  // Puts the cutout back, so that tests after this one get the 468 wide strip and not the 628 wide
  // one.
  await jarn.person.call('setCutout', { cutout: true })
  await jarn.run('index.html', 'jarn.islandHide()')
  await soon(jarn.shownWindows).not.toContain(ISLAND)
})

it('draws the picked character beside the pointer', async () => {
  await movePointer({ x: 400, y: 400 })
  // The window starts 18 pixels left of and above the pointer: 400 - 18 = 382.
  await soon(() => boundsOf('Jarn')).toMatchObject({ x: 382, y: 382 })
  await soon(() => figure('index.html', 'dataset.face')).toBe('neutral')
  // A frame with another colour scheme than its element is opaque.
  const scheme = (element: string) => `getComputedStyle(${element}).colorScheme`
  const schemes = `[${scheme('frame')}, ${scheme('frame.contentDocument.documentElement')}]`
  // The last expression in the block becomes the script's result, and the braces keep `frame`
  // local to it.
  const drawn = `{ const frame = document.querySelector('iframe'); ${schemes} }`
  expect(await jarn.run('index.html', drawn)).toEqual(['light', 'normal'])
  // The character is set in the island's page but checked in the other one, so the choice has to
  // travel between the two.
  await jarn.run('island.html', `jarn.setCharacter('mint')`)
  await soon(() => figure('index.html', `getAttribute('fill')`)).toBe('#2fc79a')
})

it('attaches a file that the user picks', async () => {
  const path = join(jarn.folder, 'notes.txt')
  writeFileSync(path, 'Buy milk')
  // Not awaited here, because the promise settles only after the dialog below has been answered;
  // waiting now would hang the test.
  const picked = jarn.run('island.html', 'jarn.attachFiles()')
  await jarn.fill('Paths', '[role=alertdialog]', path)
  await jarn.press('Attach', '[role=alertdialog]')
  // The size is in bytes, and "Buy milk" has 8.
  expect(await picked).toEqual([{ id: 'att_1', name: 'notes.txt', size: 8 }])
  await jarn.summon()
  await soon(jarn.island).toContain('notes.txt')
})
