/*
 * Runs sheets in a real browser page and checks what a user would see: where the sheet stands, how
 * the page behind it dims, and what scrolls or has the focus. Most tests render `Sample` or a
 * dialog of their own, wait through `soon` until the sheet has reached its place, then act with
 * the mouse, wheel, keyboard or touch and wait again. Waiting for `isAtRest` between steps
 * matters, because a sheet that still moves reacts differently to a press or a wheel.
 */
import '../../../shared/theme.css'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Dialog, DialogBackdrop, DialogContent, DialogTitle } from '../popups/dialog.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../popups/popover.tsx'
import type { Side } from './drivers/side.ts'
import type { SheetHandle, SheetSettings } from './sheet-settings.ts'

// The expected edges and heights below are numbers in this window of 800 by 800.
beforeEach(() => page.viewport(800, 800))
afterEach(() => {
  for (const meta of document.querySelectorAll('meta[name="theme-color"]')) meta.remove()
})

const sheet = () => document.querySelector<HTMLElement>('[data-sheet]')
/**
 * A sheet without animations is at rest. A missing sheet gives undefined, and the comparison turns
 * that into false.
 */
const isAtRest = () =>
  sheet()
    ?.getAnimations()
    .every((each) => each.playState !== 'running') === true
/**
 * Measures from the sheet's top to the window's bottom, so a part that hangs below the window
 * doesn't count. A top at 600 gives 200, and a missing sheet gives 0.
 */
const shownHeight = () => Math.round(innerHeight - (sheet()?.getBoundingClientRect().top ?? innerHeight))

/**
 * The filler makes the content taller than the small snap points. Without `initialFocus="none"`
 * the first focus could grow the sheet before a test begins.
 */
const Sample = (settings: SheetSettings) => (
  <>
    <button type="button" onClick={() => document.body.append('pressed')}>
      Page
    </button>
    <Dialog presentation="sheet" defaultOpen>
      <DialogContent sheet={settings} initialFocus="none">
        <DialogTitle>Title</DialogTitle>
        <div style={{ height: 500 }}>Long</div>
        <button type="button">Last</button>
        <input aria-label="Name" defaultValue="Ada Lovelace" />
      </DialogContent>
    </Dialog>
  </>
)

/** A point of this page as the browser's protocol counts it. */
function protocolPoint(x: number, y: number) {
  // The test page lies in a frame that may be shown scaled, while the protocol counts in the outer
  // page. In a frame shown 400 wide for an inner width of 800, x 100 becomes 50 from the frame's
  // left.
  const frame = window.frameElement!.getBoundingClientRect()
  const scale = frame.width / innerWidth
  return { x: frame.left + x * scale, y: frame.top + y * scale }
}

/** Presses the mouse at a point and moves it. Returns the release. */
async function drag(x: number, y: number, byX: number, byY: number) {
  const send = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', share: number) =>
    cdp().send('Input.dispatchMouseEvent', {
      type,
      ...protocolPoint(x + byX * share, y + byY * share),
      button: 'left',
      buttons: type === 'mouseReleased' ? 0 : 1,
      clickCount: 1,
    })
  await send('mousePressed', 0)
  // Small steps let the first moves pass the slop and the later ones drag, as a hand would. A drag
  // of 54 moves 6.75 at a time.
  for (let i = 1; i <= 8; i += 1) await send('mouseMoved', i / 8)
  // The button stays down until the caller runs this, so a test can look at the sheet in the
  // middle of a drag.
  return () => send('mouseReleased', 1)
}

it.each<[Side, Partial<Record<'left' | 'top' | 'right' | 'bottom', number>>]>([
  ['bottom', { bottom: 800 }],
  ['top', { top: 0 }],
  ['left', { left: 0, top: 0, bottom: 800 }],
  ['right', { right: 800, top: 0, bottom: 800 }],
])('stands at the %s edge, and is dragged out there', async (side, edges) => {
  await render(<Sample side={side} />)
  await soon(() => sheet()?.getBoundingClientRect().toJSON()).toMatchObject(edges)
  const { width, height } = sheet()!.getBoundingClientRect()
  expect(side === 'left' || side === 'right' ? width < 700 : height < 800).toBe(true)
  // By the padding at the edge that comes in first, most of the way out.
  const { left, top, right, bottom } = sheet()!.getBoundingClientRect()
  // After 70 percent of the way, closed is the nearest place even without a fling. A sheet 400
  // high has about 124 left with a slop of 4, which is nearer to 0 than to 400.
  const [x, y, byX, byY] = {
    bottom: [left + 8, top + 8, 0, height * 0.7],
    top: [left + 8, bottom - 8, 0, height * -0.7],
    left: [right - 8, top + 8, width * -0.7, 0],
    right: [left + 8, top + 8, width * 0.7, 0],
  }[side] as [number, number, number, number]
  const release = await drag(x, y, byX, byY)
  await release()
  await soon(sheet).toBeNull()
})

it('leaves the page bright and usable up to a snap point, and takes it back above that', async () => {
  const meta = document.createElement('meta')
  Object.assign(meta, { name: 'theme-color', content: 'rgb(200 100 40)' })
  document.head.append(meta)
  const outlet = document.createElement('div')
  document.body.append(outlet)
  const onSnap = vi.fn()
  let handle: SheetHandle | undefined
  await render(
    <Sample
      snapPoints={[200, 'content']}
      modalAbove={200}
      themeColor
      physics={{ dim: 0.5 }}
      outlets={() => [{ element: outlet, keyframes: { scale: ['1', '0.5'] } }]}
      onSnap={onSnap}
      onSheet={(next) => {
        handle = next
      }}
    />,
  )
  // In order: the dimming, the outlet's scale, the theme colour, the modal mark, and whether
  // nothing on the page is inert.
  const seen = () => [
    getComputedStyle(sheet()!, '::backdrop').opacity,
    getComputedStyle(outlet).scale,
    meta.content,
    sheet()!.getAttribute('aria-modal'),
    document.querySelector('[inert]') === null,
  ]
  const low = ['0', '1', 'rgb(200 100 40)', null, true]
  // The empty list stands in until the sheet exists, since `getComputedStyle` throws on null.
  await soon(() => (sheet() ? seen() : [])).toEqual(low)
  expect(shownHeight()).toBe(200)
  await userEvent.click(page.getByText('Page'))
  expect(document.body.textContent).toContain('pressed')
  expect(sheet()).not.toBeNull()

  handle!.snapTo('content')
  // A `dim` of 0.5 takes half of each colour channel, so 200, 100 and 40 become 100, 50 and 20.
  await soon(seen).toEqual(['1', '0.5', 'rgb(100 50 20)', 'true', false])
  // Opening at 200 isn't reported as a snap. This must run before the sheet is sent back, which
  // would add a call.
  expect(onSnap.mock.calls).toEqual([['content']])
  await soon(isAtRest).toBe(true)

  handle!.snapTo(200)
  await soon(seen).toEqual(low)
  outlet.remove()
})

it('dims the page by the dialog’s own backdrop as far as the sheet is open', async () => {
  await render(
    <Dialog presentation="sheet" defaultOpen>
      <DialogBackdrop data-testid="backdrop" />
      <DialogContent sheet={{ snapPoints: [100, 200, 300], modalAbove: 100, snapPoint: 200 }}>
        <DialogTitle>Title</DialogTitle>
        <div style={{ height: 400 }}>Long</div>
      </DialogContent>
    </Dialog>,
  )
  const backdrop = () => document.querySelector<HTMLElement>('[data-testid="backdrop"]')!
  await soon(shownHeight).toBe(200)
  await soon(() => getComputedStyle(backdrop()).opacity).toBe('1')
  // The dialog has its own backdrop, so the sheet's must stay clear or the page would be dimmed
  // twice.
  expect(getComputedStyle(sheet()!, '::backdrop').backgroundColor).toBe('rgba(0, 0, 0, 0)')
  // A press on a sheet that still settles catches it without slop. The drag would then take the
  // full 54 and miss the opacity expected below.
  await soon(isAtRest).toBe(true)

  // The first 4 pixels only make it a drag.
  const { left, top } = sheet()!.getBoundingClientRect()
  const release = await drag(left + 8, top + 8, 0, 54)
  // The drag lowers the sheet by 54 - 4 = 50, from 200 to 150. That is halfway between
  // `modalAbove` at 100 and full dimming at 200.
  await soon(() => getComputedStyle(backdrop()).opacity).toBe('0.5')
  await release()
})

it('grows for the wheel before its content scrolls, and for what gets the focus', async () => {
  let handle: SheetHandle | undefined
  // Read when called, because the handle arrives with the render. The sheet's own number is used,
  // not the 560 that was asked for.
  const full = () => handle!.snapPoints().at(-1)!.extent
  await render(
    <Sample
      snapPoints={[100, 300, 560]}
      onSheet={(next) => {
        handle = next
      }}
    />,
  )
  await soon(shownHeight).toBe(100)
  await userEvent.wheel(page.getByText('Title'), { delta: { y: 60 } })
  await soon(shownHeight).toBe(300)
  await soon(isAtRest).toBe(true)
  // The wheel was spent on growing the sheet, so the content hasn't moved.
  expect(sheet()!.scrollTop).toBe(0)

  // The button comes after 500 pixels of filler, so it ends beyond the 300 that are shown and its
  // focus makes the sheet grow.
  await userEvent.keyboard('{Tab}')
  await soon(() => document.activeElement?.textContent).toBe('Last')
  await soon(shownHeight).toBe(Math.round(full()))
  await soon(isAtRest).toBe(true)
  // The focus may have scrolled the content. From 0, any scrolling measured below must come from
  // the wheel.
  sheet()!.scrollTop = 0
  await userEvent.wheel(page.getByText('Title'), { delta: { y: 20 } })
  await soon(() => sheet()!.scrollTop).toBeGreaterThan(0)
})

it('leaves the page usable while the browser’s own scrolling moves it', async () => {
  await render(<Sample driver="scroll-snap" snapPoints={[200, 'content']} modalAbove={200} />)
  await soon(shownHeight).toBe(200)
  await userEvent.click(page.getByText('Page'))
  expect(sheet()).not.toBeNull()
  await userEvent.wheel(page.getByText('Title'), { delta: { y: 300 } })
  await soon(shownHeight).toBe(Math.round(sheet()!.offsetHeight))
  // The sheet now stands above `modalAbove`, so it is modal again.
  await soon(() => sheet()!.getAttribute('aria-modal')).toBe('true')
})

it('focuses a tapped field at the tapped letter', async () => {
  await render(<Sample />)
  await soon(isAtRest).toBe(true)
  const field = document.querySelector('input')!
  const { left, top, height } = field.getBoundingClientRect()
  // Four pixels from the field's left edge lie at the start of its text.
  const point = protocolPoint(left + 4, top + height / 2)
  const focus = vi.spyOn(field, 'focus')
  await cdp().send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [point] })
  await cdp().send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await soon(() => document.activeElement).toBe(field)
  // Shows that a script gave the focus and kept the browser from scrolling to the field.
  expect(focus).toHaveBeenCalledWith({ preventScroll: true })
  expect(field.selectionStart).toBeLessThan(3)
})

it('keeps a touch at the window’s edge from the system only when it is asked to', async () => {
  await render(<Sample preventEdgeSwipe />)
  await soon(isAtRest).toBe(true)
  // `dispatchEvent` returns false when a handler prevented the event, which works only for a
  // cancelable one.
  const isPrevented = (clientX: number) => {
    const touch = new Touch({ identifier: 1, target: sheet()!, clientX })
    const start = new TouchEvent('touchstart', { bubbles: true, cancelable: true, touches: [touch] })
    return !sheet()!.dispatchEvent(start)
  }
  // The strip is 16 pixels wide at both sides and includes its limit: 800 - 16 = 784 is prevented
  // and 783 is not.
  expect([16, 17, 783, 784].map(isPrevented)).toEqual([true, false, false, true])
})

it('stays at its place while the user scrolls and types in a popover inside it', async () => {
  await render(
    <Dialog presentation="sheet" defaultOpen>
      <DialogContent sheet={{ snapPoints: [300, 560] }} initialFocus="none">
        <DialogTitle>Title</DialogTitle>
        <Popover>
          <PopoverTrigger>Choose</PopoverTrigger>
          <PopoverContent aria-label="Cities" style={{ height: 100, overflow: 'auto' }}>
            <input aria-label="Search" />
            <div style={{ height: 500 }}>Berlin</div>
          </PopoverContent>
        </Popover>
        <div style={{ height: 500 }}>Long</div>
      </DialogContent>
    </Dialog>,
  )
  await soon(shownHeight).toBe(300)
  await soon(isAtRest).toBe(true)
  await userEvent.click(page.getByText('Choose'))
  // A field of the sheet itself would make it grow to 560 on focus. This one belongs to the
  // popover, so the sheet has to stay at 300.
  await soon(() => document.activeElement?.ariaLabel).toBe('Search')
  await userEvent.wheel(page.getByLabelText('Cities'), { delta: { y: 60 } })
  // The popover's list scrolls by itself, though the wheel event passes through the sheet's
  // element.
  await soon(() => document.querySelector('[aria-label="Cities"]')!.scrollTop).toBeGreaterThan(0)
  await soon(isAtRest).toBe(true)
  expect(shownHeight()).toBe(300)
})

it('moves what follows it along with it from the start of its opening', async () => {
  const outlet = document.createElement('div')
  document.body.append(outlet)
  const scale = () => getComputedStyle(outlet).scale
  const atStart = vi.fn()
  const settings: SheetSettings = {
    outlets: () => [{ element: outlet, keyframes: { scale: ['1', '0.5'] } }],
    // The handle is undefined when the sheet goes away, and that call is skipped.
    onSheet: (handle) => handle && atStart(scale()),
  }
  const sample = (open: boolean) => (
    <Dialog presentation="sheet" open={open}>
      <DialogContent sheet={settings}>
        <DialogTitle>Title</DialogTitle>
      </DialogContent>
    </Dialog>
  )
  const { rerender } = await render(sample(false))
  await rerender(sample(true))
  await soon(scale).toBe('0.5')
  // One call with '1' shows that the outlet already followed the sheet at its first keyframe. An
  // outlet without the animation would give 'none'.
  expect(atStart.mock.calls).toEqual([['1']])
  outlet.remove()
})
