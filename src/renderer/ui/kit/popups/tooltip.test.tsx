/*
 * Renders tooltips in a real browser and drives them with keys and pointer. The first test takes
 * one tooltip through its ways of opening and closing, in steps that depend on where the previous
 * one left focus and pointer. The second covers the delay that a group shares.
 */
import '../../../shared/theme.css'
import { expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Tooltip, TooltipGroup } from './tooltip.tsx'

/**
 * A tooltip that is still playing its closing transition counts as closed.
 */
const isShown = () =>
  document.querySelector('[role="tooltip"]')!.matches(':popover-open:not([data-ending-style])')

it('opens by Tab and by hover, describes its control, and closes on Escape, on a press and elsewhere', async () => {
  await render(
    <div style={{ padding: 100 }}>
      <Tooltip text="Deletes for good" delay={0}>
        <button type="button">Delete</button>
      </Tooltip>
      <button type="button">Next</button>
    </div>,
  )
  const [control, next] = [...document.querySelectorAll('button')]
  expect(document.getElementById(control!.getAttribute('aria-describedby')!)!.textContent).toBe(
    'Deletes for good',
  )
  expect(isShown()).toBe(false)

  // Focus opens a tooltip only when it came from the keyboard, so the control is reached by
  // Shift+Tab.
  next!.focus()
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  await soon(isShown).toBe(true)
  expect(document.activeElement).toBe(control)
  await userEvent.keyboard('{Escape}')
  await soon(isShown).toBe(false)
  expect(document.activeElement).toBe(control)
  await userEvent.tab()

  await userEvent.hover(control!)
  await soon(isShown).toBe(true)
  await userEvent.click(control!)
  await soon(isShown).toBe(false)
  // The pointer has to leave the control first, or no new `pointerenter` would come.
  await userEvent.hover(next!)
  await userEvent.hover(control!)
  await soon(isShown).toBe(true)
  await userEvent.hover(next!)
  await soon(isShown).toBe(false)
})

it('opens at once beside one of its group that is open', async () => {
  await render(
    <div style={{ padding: 100 }}>
      <TooltipGroup>
        <Tooltip text="First" delay={0}>
          <button type="button">1</button>
        </Tooltip>
        <Tooltip text="Second" delay={1e6}>
          <button type="button">2</button>
        </Tooltip>
      </TooltipGroup>
    </div>,
  )
  // This reads the first open tooltip in the page, so it gives "Second" only once "First" has
  // closed.
  const shown = () => document.querySelector('[role="tooltip"][data-open]')?.textContent
  const [first, second] = [...document.querySelectorAll('button')]
  await userEvent.hover(first!)
  await soon(shown).toBe('First')
  // With a delay of 1e6 ms, only the group can open this one in time.
  second!.dispatchEvent(new PointerEvent('pointerenter', { pointerType: 'mouse' }))
  await soon(shown).toBe('Second')
})
