/*
 * Drives the popover in a real browser through keyboard, pointer, shortcut and frame, and checks
 * what is shown, where it stands and where the focus ends up. Most tests render Sample, which has
 * two triggers around one content and a button outside, and look at the page through content and
 * button. Opening, closing and positioning take time, so the tests poll with soon where a result
 * may come late and use a plain expect where it must hold at once.
 */
import '../../../shared/theme.css'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import {
  Popover,
  PopoverArrow,
  PopoverClose,
  PopoverContent,
  PopoverTitle,
  PopoverTrigger,
} from './popover.tsx'

/**
 * Content that is animating out still stands in the page but carries data-ending-style, so this
 * gives null as soon as the close begins. Query without that condition to learn whether the
 * element has gone.
 */
const content = () =>
  document.querySelector<HTMLElement>('[data-slot="popover-content"]:not([data-ending-style])')
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(
    (each) => each.textContent === name || each.ariaLabel === name,
  )!

/**
 * The content stands between its triggers in the markup and is rendered in place, so Tab leads
 * from First through the content to Second. The payload tells which trigger has opened it, and the
 * title shows it.
 */
function Sample(props: Parameters<typeof Popover>[0]) {
  return (
    <div style={{ paddingLeft: 400 }}>
      <Popover {...props}>
        <PopoverTrigger payload="first" shortcut="mod+k">
          First
        </PopoverTrigger>
        <PopoverContent>
          {({ payload }) => (
            <>
              <PopoverTitle>Filter by {String(payload)}</PopoverTitle>
              <input aria-label="Words" />
              <PopoverClose>Done</PopoverClose>
              <PopoverArrow />
            </>
          )}
        </PopoverContent>
        <PopoverTrigger payload="second">Second</PopoverTrigger>
      </Popover>
      <button type="button" style={{ position: 'fixed', inset: 'auto 0 0 auto' }}>
        Elsewhere
      </button>
    </div>
  )
}

it('opens by keyboard, comes next in the tab order, and gives the focus back on Escape', async () => {
  await render(<Sample />)
  button('First').focus()
  await userEvent.keyboard('{Enter}')
  await soon(() => document.activeElement?.ariaLabel).toBe('Words')
  expect(button('First').ariaExpanded).toBe('true')
  expect(content()!.getAttribute('aria-labelledby')).toBe(document.querySelector('h2')!.id)

  await userEvent.keyboard('{Escape}')
  // No waiting here: the close must have begun and the focus must be back when the key press
  // returns. Only the removal of the element may take longer.
  expect(content()).toBeNull()
  expect(document.activeElement).toBe(button('First'))
  await soon(() => document.querySelector('[data-slot="popover-content"]')).toBeNull()

  await userEvent.keyboard('{Enter}')
  await soon(() => document.activeElement?.ariaLabel).toBe('Words')
  // The first Tab goes from Words to Done, the second leaves the content for the next trigger, and
  // losing the focus closes the popover.
  await userEvent.keyboard('{Tab}{Tab}')
  await soon(content).toBeNull()
  expect(document.activeElement).toBe(button('Second'))
})

it('moves to another trigger with its payload, and closes on a press elsewhere', async () => {
  await render(<Sample />)
  await userEvent.click(button('First'))
  await soon(() => document.querySelector('h2')?.textContent).toBe('Filter by first')
  // Second stands to the right of First, so the left edge must grow when the same popover moves
  // over to it.
  const before = content()!.getBoundingClientRect().left
  await userEvent.click(button('Second'))
  await soon(() => document.querySelector('h2')?.textContent).toBe('Filter by second')
  expect([button('First').ariaExpanded, button('Second').ariaExpanded]).toEqual(['false', 'true'])
  await soon(() => content()!.getBoundingClientRect().left).toBeGreaterThan(before)

  // Puts the focus into the content first, so that Escape has to bring it back to Second, the
  // trigger used last, and not to First.
  await userEvent.click(document.querySelector('input')!)
  await userEvent.keyboard('{Escape}')
  expect(document.activeElement).toBe(button('Second'))

  await userEvent.click(button('First'))
  await userEvent.click(button('Elsewhere'))
  await soon(content).toBeNull()
  // The press itself has moved the focus to Elsewhere, and the close must not pull it back to the
  // trigger.
  expect(document.activeElement).toBe(button('Elsewhere'))
})

it('hides content that stays mounted, and focuses what React focuses', async () => {
  await render(
    <Popover>
      <PopoverTrigger>Open</PopoverTrigger>
      <PopoverContent keepMounted aria-label="Kept">
        <button type="button">One</button>
        {/* biome-ignore lint/a11y/noAutofocus: this is what the test is about */}
        <button type="button" autoFocus>
          Two
        </button>
      </PopoverContent>
    </Popover>,
  )
  // Kept content is in the page before it has ever opened and has no ending style, so content
  // finds it and only its visibility tells that it is closed.
  expect(content()!.checkVisibility()).toBe(false)
  button('Open').click()
  await soon(() => document.activeElement?.textContent).toBe('Two')
})

it('opens again while it is still closing', async () => {
  const onOpenChangeComplete = vi.fn()
  await render(<Sample onOpenChangeComplete={onOpenChangeComplete} />)
  button('First').click()
  await soon(() => onOpenChangeComplete.mock.calls).toEqual([[true]])
  const shown = content()!
  // So slow that it is still closing when it opens again.
  shown.style.transitionDuration = '1000s'
  button('First').click()
  await soon(content).toBeNull()
  button('First').click()
  await soon(() => content() === shown).toBe(true)
  // Finishes the running animations at each poll, since the 1000 seconds would outlast the test.
  // The list has two openings and no false between them: a close that is interrupted never counts
  // as complete.
  await soon(() => {
    for (const animation of document.getAnimations()) animation.finish()
    return onOpenChangeComplete.mock.calls
  }).toEqual([[true], [true]])
  expect(shown.matches(':popover-open:not([inert])')).toBe(true)
  expect(document.activeElement?.ariaLabel).toBe('Words')
})

it('closes when the user goes into a frame', async () => {
  await render(
    <>
      <Sample />
      <iframe title="Frame" srcDoc="<input>" />
    </>,
  )
  await userEvent.click(button('First'))
  await soon(() => document.activeElement?.ariaLabel).toBe('Words')
  const words = document.activeElement as HTMLElement
  // The field gives up the focus first, so the frame takes it from the body and not straight from
  // the popover. Presses inside a frame send no events to this document; the moved focus is the
  // sign that remains.
  words.blur()
  document.querySelector('iframe')!.focus()
  await soon(content).toBeNull()
})

it('stays open when the page cancels or forbids the close, and says so', async () => {
  const onDismissAttempt = vi.fn()
  await render(<Sample defaultOpen dismissible={false} onDismissAttempt={onDismissAttempt} />)
  await soon(content).not.toBeNull()
  await userEvent.keyboard('{Escape}')
  expect(onDismissAttempt).toHaveBeenCalledWith(expect.objectContaining({ reason: 'escape-key' }))
  expect(content()).not.toBeNull()
  // dismissible={false} holds off Escape, but the close button in the content still works. No
  // trigger has opened this popover, and the focus goes to First all the same.
  await userEvent.click(button('Done'))
  await soon(content).toBeNull()
  expect(document.activeElement).toBe(button('First'))
})

it('opens and closes with its shortcut, and follows a page that controls it', async () => {
  const onOpenChange = vi.fn()
  const view = await render(<Sample open={false} onOpenChange={onOpenChange} />)
  // The shortcut mod+k means the Meta key on a Mac and Control elsewhere. In the key string, ">"
  // holds the key down and "/" lets it go after k.
  const mod = navigator.platform.startsWith('Mac') ? 'Meta' : 'Control'
  await userEvent.keyboard(`{${mod}>}k{/${mod}}`)
  expect(onOpenChange).toHaveBeenCalledWith(
    true,
    expect.objectContaining({ reason: 'shortcut', source: 'keyboard' }),
  )
  // The page has been asked to open but still passes open={false}, so nothing may show until it
  // renders again with open.
  expect(content()).toBeNull()
  await view.rerender(<Sample open onOpenChange={onOpenChange} />)
  await soon(content).not.toBeNull()
})

it('gives the focus back to where the user was when the shortcut opened it', async () => {
  await render(<Sample />)
  button('Elsewhere').focus()
  const mod = navigator.platform.startsWith('Mac') ? 'Meta' : 'Control'
  await userEvent.keyboard(`{${mod}>}k{/${mod}}`)
  await soon(() => document.activeElement?.ariaLabel).toBe('Words')
  await userEvent.keyboard('{Escape}')
  expect(document.activeElement).toBe(button('Elsewhere'))
})

it('opens on hover, and stays open while the pointer crosses to the content', async () => {
  await render(<Sample openOnHover delay={0} />)
  await userEvent.hover(button('First'))
  await soon(content).not.toBeNull()
  // Opening by hover must leave the focus alone, unlike opening by click or key, which moves it to
  // Words.
  expect(document.activeElement).toBe(document.body)
  await userEvent.hover(content()!)
  // A wrong close could come with a delay, so the check waits a moment before it looks.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(content()).not.toBeNull()
  await userEvent.hover(button('Elsewhere'))
  await soon(content).toBeNull()
})

it('writes nothing while it stands still, and follows its trigger when that moves', async () => {
  const onOpenChangeComplete = vi.fn()
  await render(<Sample defaultOpen onOpenChangeComplete={onOpenChangeComplete} />)
  // The opening must be complete before the observer starts, or its own attribute changes would
  // count as writes.
  await soon(() => onOpenChangeComplete.mock.calls).toEqual([[true]])
  expect(content()!.dataset.side).toBe('bottom')
  const frames = async (count: number) => {
    for (let i = 0; i < count; i += 1) await new Promise(requestAnimationFrame)
  }
  await frames(10)
  const written = vi.fn()
  const observer = new MutationObserver(written)
  observer.observe(content()!, { attributes: true, subtree: true })
  await frames(30)
  expect(written).not.toHaveBeenCalled()

  const { top } = content()!.getBoundingClientRect()
  button('First').style.marginTop = '50px'
  await soon(() => content()!.getBoundingClientRect().top).toBe(top + 50)
  // A hidden trigger has no box to measure. The content keeps its last place, 50 pixels below the
  // first one, and does not jump to the corner of the page.
  button('First').style.display = 'none'
  await frames(10)
  expect(content()!.getBoundingClientRect().top).toBe(top + 50)
})

it('stands beside a point, or beside the content of an element without a box', async () => {
  const contents = document.createElement('span')
  contents.style.cssText = 'display: contents'
  const box = document.createElement('div')
  box.style.cssText = 'position: fixed; left: 200px; top: 80px; width: 50px; height: 20px'
  contents.append(box)
  document.body.append(contents)
  // Both anchors lead to the same place. The point gives 100 + 10 = 110 for the top; the box
  // inside the span ends at 80 + 20 = 100, which gives 110 again. With align start, the left edge
  // is 200 for both.
  for (const anchor of [{ x: 200, y: 100 }, contents]) {
    const view = await render(
      <Popover defaultOpen>
        <PopoverContent aria-label="Here" anchor={anchor} align="start" sideOffset={10} />
      </Popover>,
    )
    await soon(() => [content()?.offsetLeft, content()?.offsetTop]).toEqual([200, 110])
    // Takes the first popover away before the next round, or content would find the old one.
    await view.unmount()
  }
  contents.remove()
})
