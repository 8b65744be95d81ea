/*
 * Runs dialogs and popovers in a real browser, where focus, inertness, transitions and anchor
 * positioning take effect. The tests open and close them through triggers, controllers and React
 * state, and wait with `soon` for what settles later. Some render a popup away from its trigger,
 * next to elements that stay usable, or in a part of the page that gets hidden. The later ones
 * check the order of closing, its reports and reopening.
 */
import '../../../shared/theme.css'
import { Activity, useRef, useState } from 'react'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Dialog, DialogBackdrop, DialogClose, DialogContent, DialogTitle, DialogTrigger } from './dialog.tsx'
import { Popover, PopoverContent, PopoverTrigger } from './popover.tsx'
import { createPopupController } from './popup-state.ts'

const button = (name: string) =>
  [...document.querySelectorAll('button')].find((each) => each.textContent === name)!
/**
 * Skips content that is already closing, so null means that the closing has begun, not that the
 * element is gone.
 */
const content = () => document.querySelector<HTMLElement>('[data-slot$="-content"]:not([data-ending-style])')

it('is driven by a controller, and by a trigger that stands elsewhere', async () => {
  const controller = createPopupController()
  const { open } = controller
  // No popup has taken up the controller yet, so the answer is neither true nor false.
  expect(controller.isOpen()).toBeUndefined()
  const sample = (isMounted: boolean) => (
    <div style={{ padding: 100 }}>
      <PopoverTrigger controller={controller} payload="far">
        Far
      </PopoverTrigger>
      {isMounted && (
        <Popover controller={controller}>
          <PopoverContent align="start">{({ payload }) => <p>{String(payload)}</p>}</PopoverContent>
        </Popover>
      )}
    </div>
  )
  const { rerender } = await render(sample(false))
  // Without a popup the press opens nothing, and the trigger doesn't claim to control one.
  await userEvent.click(button('Far'))
  expect(button('Far').ariaExpanded).toBeNull()

  await rerender(sample(true))
  await userEvent.click(button('Far'))
  await soon(() => content()?.textContent).toBe('far')
  expect(button('Far').ariaExpanded).toBe('true')
  // `offsetLeft` is a whole number, so the trigger's edge is rounded before they are compared.
  await soon(() => content()!.offsetLeft).toBe(Math.round(button('Far').getBoundingClientRect().left))

  // A point counts as a box without a size, so a popup aligned to its start begins at exactly 300.
  open({ payload: 'near', anchor: { x: 300, y: 40 } })
  await soon(() => [content()!.textContent, content()!.offsetLeft]).toEqual(['near', 300])
  controller.close()
  await soon(content).toBeNull()
  expect(controller.isOpen()).toBe(false)
})

it('comes right after its trigger in the tab order although it is rendered elsewhere', async () => {
  await render(
    <>
      <Popover openOnHover delay={0} container={document.body}>
        <PopoverTrigger>Open</PopoverTrigger>
        <PopoverContent aria-label="More">
          <button type="button">Inside</button>
        </PopoverContent>
      </Popover>
      <button type="button">Next</button>
    </>,
  )
  button('Open').focus()
  await userEvent.hover(button('Open'))
  await soon(content).not.toBeNull()
  expect(content()!.parentElement).toBe(document.body)
  // In the document, Next comes before the content, which lies at the end of the body. The Tab
  // must still reach Inside first.
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement).toBe(button('Inside'))
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  expect(document.activeElement).toBe(button('Open'))
  // From Open the first Tab goes to Inside and the second to Next, which takes the focus out of
  // the popover and closes it.
  await userEvent.keyboard('{Tab}{Tab}')
  expect(document.activeElement).toBe(button('Next'))
  await soon(content).toBeNull()
})

/**
 * The trigger is a span, so it needs its own `tabIndex` to take the focus. The frame is the first
 * thing in the dialog that can be focused.
 */
function WithPlayer() {
  const player = useRef<HTMLButtonElement>(null)
  return (
    <>
      <button type="button" ref={player}>
        Pause
      </button>
      <button type="button">Other</button>
      <Dialog persistentElements={[player]}>
        <DialogTrigger tabIndex={0} render={<span />}>
          Ask
        </DialogTrigger>
        <DialogContent initialFocus="auto" style={{ marginTop: 200 }}>
          <DialogTitle>Sure?</DialogTitle>
          <iframe title="Terms" srcDoc="<button>Read</button>" />
          <button type="button">Yes</button>
        </DialogContent>
      </Dialog>
    </>
  )
}

it('opens from an element that is no button, and leaves the elements usable that the page names', async () => {
  await render(<WithPlayer />)
  document.querySelector<HTMLElement>('span[tabindex]')!.focus()
  await userEvent.keyboard('{Enter}')
  await soon(() => document.activeElement?.tagName).toBe('IFRAME')
  expect(content()!.dataset.presentation).toBe('dialog')
  // Other lies in an inert part of the page, while Pause can still be pressed and focused without
  // closing the dialog.
  expect(button('Other').closest('[inert]')).not.toBeNull()
  await userEvent.click(button('Pause'))
  expect(content()).not.toBeNull()
  expect(document.activeElement).toBe(button('Pause'))
})

it('keeps the focus in a dialog when Tab leaves a frame in it', async () => {
  await render(<WithPlayer />)
  await userEvent.click(document.querySelector('span[tabindex]')!)
  await soon(() => document.activeElement?.tagName).toBe('IFRAME')
  // Until the frame has loaded its button, a Tab has nothing to stop at in there.
  await soon(() => document.querySelector('iframe')!.contentDocument!.querySelector('button')).not.toBeNull()
  // The first Tab goes to the button in the frame, and the next one leaves it.
  await userEvent.keyboard('{Tab}{Tab}')
  await soon(() => document.activeElement?.textContent).toBe('Yes')
  // No hidden helper span may stay behind once the focus has left the frame.
  expect(document.querySelectorAll('span[aria-hidden]')).toHaveLength(0)
})

// Turning the transition off matters: `anchorable` refuses a popup with a duration above zero,
// which the kit then places itself.
it('leaves its place to the browser while nothing of it moves, and flips at the edge there too', async () => {
  const sample = (top: number) => (
    <div style={{ position: 'fixed', top, left: 200 }}>
      <Popover defaultOpen>
        <PopoverTrigger>Here</PopoverTrigger>
        <PopoverContent aria-label="Status" align="start" style={{ transition: 'none' }}>
          Everything is up to date.
        </PopoverContent>
      </Popover>
    </div>
  )
  const { rerender } = await render(sample(100))
  // This property is written when the browser does the placing, so it tells the two ways apart.
  await soon(() => content()?.style.getPropertyValue('position-anchor')).toMatch(/^--ui-anchor-\d+$/)
  const gap = () => content()!.getBoundingClientRect().top - button('Here').getBoundingClientRect().bottom
  expect(Math.round(gap())).toBe(4)
  expect(content()!.offsetLeft).toBe(200)
  // At 40px from the bottom edge the popup no longer fits below its trigger.
  await rerender(sample(innerHeight - 40))
  await soon(() => content()!.dataset.side).toBe('top')
  // Above the trigger, the popup's top lies higher than the trigger's bottom, so the difference
  // turns negative.
  expect(gap()).toBeLessThan(0)
})

it('hides with the part of the page that it belongs to, and comes back with it', async () => {
  const sample = (mode: 'visible' | 'hidden') => (
    <Activity mode={mode}>
      <Dialog defaultOpen container={document.body}>
        <DialogContent>
          <DialogTitle>Sure?</DialogTitle>
        </DialogContent>
      </Dialog>
    </Activity>
  )
  const isShown = () => content()?.checkVisibility() ?? false
  const { rerender } = await render(sample('visible'))
  await soon(isShown).toBe(true)
  await rerender(sample('hidden'))
  await soon(isShown).toBe(false)
  // While the dialog is hidden it must not keep the page from scrolling.
  expect(document.documentElement.style.overflow).toBe('')
  await rerender(sample('visible'))
  await soon(isShown).toBe(true)
})

it('keeps a popover open while the user presses elements that the page names', async () => {
  await render(
    <div style={{ paddingTop: 200 }}>
      <input id="search" aria-label="Search" />
      <Popover defaultOpen modal persistentElements={['#search']}>
        <PopoverTrigger>Filter</PopoverTrigger>
        <PopoverContent aria-label="Filters">
          <button type="button">Inside</button>
        </PopoverContent>
      </Popover>
    </div>,
  )
  // The focus has to arrive inside first, or a late move could take it away from the search field.
  await soon(() => document.activeElement).toBe(button('Inside'))
  await userEvent.click(document.querySelector('#search')!)
  expect(document.activeElement?.id).toBe('search')
  expect(content()).not.toBeNull()
})

/**
 * `open` decides here whether the backdrop is rendered; the dialog keeps its own state. Without
 * `isBackdropKept` the backdrop goes as soon as the closing is reported, otherwise it fades for
 * 400ms against the content's 50ms.
 */
function WithBackdrop({ isBackdropKept }: { isBackdropKept: boolean }) {
  const [open, setOpen] = useState(true)
  return (
    <Dialog defaultOpen onOpenChange={setOpen}>
      {(open || isBackdropKept) && <DialogBackdrop style={{ transitionDuration: '400ms' }} />}
      <DialogContent style={{ transitionDuration: '50ms' }}>
        <DialogTitle>Sure?</DialogTitle>
        <DialogClose>No</DialogClose>
      </DialogContent>
    </Dialog>
  )
}

it.each([
  ['fades longer than it', true],
  ['is gone before it', false],
])('closes for good when its backdrop %s', async (_, isBackdropKept) => {
  await render(<WithBackdrop isBackdropKept={isBackdropKept} />)
  const dialog = () => document.querySelector<HTMLElement>('[role="dialog"]')
  await soon(() => getComputedStyle(dialog()!).opacity).toBe('1')
  await userEvent.click(button('No'))
  // Collects the opacity until the dialog is removed. The values may fall or stay but never rise,
  // so content that has faded out can't flash up again while the backdrop is still fading.
  const seen: number[] = []
  await soon(() => {
    if (dialog()) seen.push(Number(getComputedStyle(dialog()!).opacity))
    return dialog()
  }).toBeNull()
  expect(seen).toEqual(seen.toSorted((a, b) => b - a))
})

it('doesn’t report an opening that is cut short', async () => {
  const onOpenChangeComplete = vi.fn()
  const controller = createPopupController()
  await render(
    <Dialog controller={controller} onOpenChangeComplete={onOpenChangeComplete}>
      <DialogContent style={{ transitionDuration: '1000s' }}>
        <DialogTitle>Sure?</DialogTitle>
      </DialogContent>
    </Dialog>,
  )
  controller.open()
  await soon(() => content()?.getAnimations().length).toBeGreaterThan(0)
  controller.close()
  // Ends the running transitions at once, as the one of 1000s would outlast the test.
  for (const animation of document.getAnimations()) animation.finish()
  // A completed opening would have added a call with true before this one.
  await soon(() => onOpenChangeComplete.mock.calls).toEqual([[false]])
})

/**
 * Reopens after the first closing and stays closed after the second: `closings` is 0 when the
 * first one completes, so `open` becomes true again in the same update that raises the count to 1.
 */
function ReopensOnce() {
  const [open, setOpen] = useState(true)
  const [closings, setClosings] = useState(0)
  function reopen(isOpen: boolean) {
    if (isOpen) return
    setClosings(closings + 1)
    setOpen(closings === 0)
  }
  return (
    <Popover open={open} onOpenChange={setOpen} onOpenChangeComplete={reopen}>
      <PopoverTrigger>Trigger</PopoverTrigger>
      <PopoverContent aria-label="Details">{`Closed ${closings} times`}</PopoverContent>
    </Popover>
  )
}

it('opens again as soon as its content was removed', async () => {
  await render(<ReopensOnce />)
  // The popover starts open, so this press closes it.
  button('Trigger').click()
  await soon(() => content()?.textContent).toBe('Closed 1 times')
  // The text alone would also be found in content that was rendered again but not shown.
  expect(content()!.checkVisibility()).toBe(true)
})
