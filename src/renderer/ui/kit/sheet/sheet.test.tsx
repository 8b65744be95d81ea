/*
 * Opens dialogs in a real browser and checks how they behave as sheets, by measuring elements of
 * the page and recording the calls that their owner gets. Before each test the window is made
 * narrow and answers like a touch screen, which is what turns a dialog into a sheet here. Motion
 * takes time, so the tests that let a sheet rise poll with `soon` until it is at rest before they
 * move it.
 */
import '../../../shared/theme.css'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Dialog, DialogContent, DialogTitle, DialogTrigger } from '../popups/dialog.tsx'
import type { SheetSettings } from './sheet-settings.ts'

beforeEach(async () => {
  await page.viewport(390, 700)
  // Kept from before the spy, as the mock would call itself through the global name.
  const real = matchMedia
  // The condition for a coarse pointer is swapped for one that holds in any window. The browser
  // still evaluates the rest of the query, so the width keeps its say.
  vi.spyOn(globalThis, 'matchMedia').mockImplementation((query) =>
    query.includes('coarse') ? real(query.replace('(pointer: coarse)', '(min-width: 1px)')) : real(query),
  )
})
afterEach(() => vi.restoreAllMocks())

const sheets = () => [...document.querySelectorAll<HTMLElement>('[data-sheet]')]
/**
 * Measured from the sheet's top to the bottom of the window, and 0 without a sheet. It equals
 * `offsetHeight` when the sheet is fully up, and is 50 less when the sheet is pulled down by 50
 * pixels.
 */
const shownHeight = () => Math.round(innerHeight - (sheets()[0]?.getBoundingClientRect().top ?? innerHeight))
/**
 * Sees animations of the sheet elements themselves, not of their content. It is also true when
 * there is no sheet, so wait for one first.
 */
const isAtRest = () =>
  sheets().every((sheet) => sheet.getAnimations().every((each) => each.playState !== 'running'))

/** Flings the sheet by a finger that moves on a clock of its own. */
function fling(distance: number) {
  // The last sheet in the document is the inner one when sheets are nested.
  const target = sheets().at(-1)!.querySelector('h2')!
  const start = performance.now()
  const send = (type: string, moved: number, elapsed: number) => {
    const touch = new Touch({ identifier: 1, target, clientX: 100, clientY: 400 + moved })
    // A lifted finger is no longer among `touches`, but is still named in `changedTouches`.
    const touches = type === 'touchend' ? [] : [touch]
    const event = new TouchEvent(type, { bubbles: true, cancelable: true, touches, changedTouches: [touch] })
    // An own property hides the read-only one of the event. All events are sent in one go, so
    // their real times would give a speed that depends on the machine.
    Object.defineProperty(event, 'timeStamp', { value: start + elapsed })
    target.dispatchEvent(event)
  }
  send('touchstart', 0, 0)
  // A distance of 120 makes five steps of 24 pixels, 10 ms apart, which is 2.4 pixels per ms. The
  // finger lifts at the time and place of the last step, so no pause slows the fling.
  for (let i = 1; i <= 5; i += 1) send('touchmove', (distance * i) / 5, i * 10)
  send('touchend', distance, 50)
}

interface SampleProps extends Omit<Parameters<typeof Dialog>[0], 'children'> {
  /**
   * Space above the field in pixels. With 900 the content is taller than the window of 700.
   */
  fieldOffset?: number
  sheet?: SheetSettings
}

const Sample = ({ fieldOffset = 200, sheet, ...props }: SampleProps) => (
  <Dialog presentation="auto" {...props}>
    <DialogTrigger>Open</DialogTrigger>
    <DialogContent sheet={sheet}>
      <DialogTitle>Rename</DialogTitle>
      <input aria-label="Name" style={{ display: 'block', marginTop: fieldOffset }} />
    </DialogContent>
  </Dialog>
)

it('rises on a narrow touch screen, comes back when its owner refuses a fling, and closes on the next', async () => {
  const onOpenChange = vi.fn<NonNullable<Parameters<typeof Dialog>[0]['onOpenChange']>>()
  await render(<Sample onOpenChange={onOpenChange} />)
  await userEvent.click(page.getByText('Open'))
  await soon(() => sheets().length).toBe(1)
  // The layout height leaves out transforms, so it can be read while the sheet still rises.
  const full = sheets()[0]!.offsetHeight
  await soon(shownHeight).toBe(full)
  await soon(isAtRest).toBe(true)

  // Set only now, because opening the dialog calls the same function and would be refused too.
  onOpenChange.mockImplementation((_, details) => details.cancel())
  for (let i = 0; i < 2; i += 1) {
    fling(120)
    // No frame has passed since the fling, so the way back, which waits for the next one, has not
    // begun.
    expect(shownHeight()).toBeLessThan(full - 50)
    expect(onOpenChange).toHaveBeenLastCalledWith(false, expect.objectContaining({ reason: 'swipe' }))
    // One call came from opening, then one from each fling, so 2 and then 3.
    expect(onOpenChange).toHaveBeenCalledTimes(i + 2)
    await soon(shownHeight).toBe(full)
    await soon(isAtRest).toBe(true)
  }

  onOpenChange.mockReset()
  fling(120)
  await soon(() => document.querySelector('[data-slot="dialog-content"]')).toBeNull()
  await soon(() => document.activeElement?.textContent).toBe('Open')
  expect(document.querySelector('[inert]')).toBeNull()
})

it('reports a swipe on a sheet that can’t be dismissed', async () => {
  const onDismissAttempt = vi.fn()
  await render(<Sample defaultOpen dismissible={false} onDismissAttempt={onDismissAttempt} />)
  await soon(() => sheets().length).toBe(1)
  // A sheet that is open from the start does not rise, so its height is right without polling.
  expect(shownHeight()).toBe(sheets()[0]!.offsetHeight)
  fling(120)
  expect(onDismissAttempt).toHaveBeenCalledWith(expect.objectContaining({ reason: 'swipe' }))
  await soon(shownHeight).toBe(sheets()[0]!.offsetHeight)
})

it('stays above the on-screen keyboard, with the focused field visible', async () => {
  await render(<Sample defaultOpen fieldOffset={900} />)
  await soon(() => document.activeElement?.tagName).toBe('INPUT')
  const height = vi.spyOn(visualViewport!, 'height', 'get')
  // The window is 700 high, so 400 leaves the lower 300 to the keyboard, and 700 takes it away
  // again.
  for (const visible of [400, 700]) {
    height.mockReturnValue(visible)
    // Sent after the new height is set, since listeners read the height when the event arrives.
    visualViewport!.dispatchEvent(new Event('resize'))
    await soon(() => Math.round(sheets()[0]!.getBoundingClientRect().bottom)).toBe(visible)
    await soon(() => {
      const { top, bottom } = document.activeElement!.getBoundingClientRect()
      return top > 0 && bottom < visible
    }).toBe(true)
  }
})

it('scrolls to the end of content that is longer than its largest snap point', async () => {
  await render(<Sample defaultOpen fieldOffset={900} sheet={{ snapPoints: [0.3, '50%'] }} />)
  await soon(() => document.activeElement?.tagName).toBe('INPUT')
  // The snap points are 0.3 × 700 = 210 and 50% = 350. The sheet opens at the smaller one, and the
  // focus in the field sends it to the largest.
  await soon(shownHeight).toBe(350)
  await soon(isAtRest).toBe(true)
  // The browser clamps this to the end of the content.
  sheets()[0]!.scrollTop = 10_000
  expect(document.activeElement!.getBoundingClientRect().bottom).toBeLessThan(innerHeight)
})

it('is scrolled by the browser, and comes back when its owner refuses', async () => {
  const onOpenChange = vi.fn<NonNullable<Parameters<typeof Dialog>[0]['onOpenChange']>>()
  await render(<Sample sheet={{ driver: 'scroll-snap' }} onOpenChange={onOpenChange} />)
  await userEvent.click(page.getByText('Open'))
  await soon(() => sheets().length).toBe(1)
  const full = sheets()[0]!.offsetHeight
  await soon(shownHeight).toBe(full)
  await soon(isAtRest).toBe(true)

  onOpenChange.mockImplementation((_, details) => details.cancel())
  // The host's scroll position moves the sheet, and 0 is where it is closed.
  const host = sheets()[0]!.parentElement!
  host.scrollTo({ top: 0 })
  await soon(() => onOpenChange.mock.calls.length).toBe(2)
  await soon(shownHeight).toBe(full)
  await soon(isAtRest).toBe(true)

  onOpenChange.mockReset()
  host.scrollTo({ top: 0 })
  await soon(() => document.querySelector('[data-slot="dialog-content"]')).toBeNull()
  expect(onOpenChange).toHaveBeenLastCalledWith(false, expect.objectContaining({ reason: 'swipe' }))
})

it('steps back behind a sheet that was opened from it, which is swiped away alone', async () => {
  await render(
    <Dialog presentation="auto" defaultOpen>
      <DialogTrigger>Outer</DialogTrigger>
      <DialogContent>
        <DialogTitle>Below</DialogTitle>
        <Sample />
      </DialogContent>
    </Dialog>,
  )
  await soon(() => sheets().length).toBe(1)
  await userEvent.click(page.getByText('Open'))
  const scale = () => Number(getComputedStyle(sheets()[0]!).scale)
  await soon(() => sheets().length).toBe(2)
  await soon(scale).toBe(0.96)
  await soon(isAtRest).toBe(true)
  // The touches go to the inner sheet but bubble on through the outer one, which must not take
  // them as its own.
  fling(120)
  await soon(() => sheets().length).toBe(1)
  expect(sheets()[0]!.textContent).toContain('Below')
  expect(scale()).toBe(1)
  expect(shownHeight()).toBe(sheets()[0]!.offsetHeight)
})

it('stays a dialog on a wide screen', async () => {
  await page.viewport(900, 700)
  await render(<Sample defaultOpen />)
  // The touch screen is still simulated, so the width alone decides here.
  await soon(() => document.querySelector('[data-slot="dialog-content"]:popover-open')).not.toBeNull()
  expect(sheets()).toEqual([])
})
