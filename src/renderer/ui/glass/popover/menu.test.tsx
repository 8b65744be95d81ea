/*
 * Checks where a menu opens when room is short, and which element gets the clicks that follow a
 * choice. The second test presses fixed points instead of elements, so a click lands on whatever
 * lies there by then: the closing menu, or the page under it. `Reminders` reports what was pressed
 * through one callback, and the order of that list is what the test compares.
 */
import '../../../shared/theme.css'
import { useState } from 'react'
import { expect, it } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Menu } from './menu.tsx'

const CHOICES = ['Off', '1 minute before', '5 minutes before']
const menu = () => document.querySelector('[role="menu"]')
const items = () => [...document.querySelectorAll('[role^="menuitem"]')]
const centerOf = (element: Element) => {
  const { x, y, width, height } = element.getBoundingClientRect()
  return { x: x + width / 2, y: y + height / 2 }
}

/**
 * Hit-tests the middle of the element. An item that is clipped, covered or outside the viewport
 * isn't found there, as `elementFromPoint` then gives another element or null, and
 * `contains(null)` is false.
 */
function isShown(element: Element): boolean {
  const { x, y } = centerOf(element)
  return element.contains(document.elementFromPoint(x, y))
}

/** Presses what lies at a point, as the click of this number in a row. */
function click({ x, y }: { x: number; y: number }, detail = 1) {
  // Looked up anew for each press, since the menu may have gone from this point since the last
  // one.
  const target = document.elementFromPoint(x, y)!
  target.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, cancelable: true }))
  target.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail }))
}

function Reminders({ onPress }: { onPress(what: string): void }) {
  const [rows, setRows] = useState(['first', 'second'])
  const choices = CHOICES.map((label) => ({ key: label, label, onPick: () => onPress(label) }))
  return (
    <>
      <Menu label="Before a meeting" items={choices} trigger={<button type="button">Remind me</button>} />
      <button
        type="button"
        style={{ display: 'block', width: 300, height: 200 }}
        onClick={() => onPress('switch')}
      >
        Quiet hours
      </button>
      {rows.map((row) => (
        <button
          key={row}
          type="button"
          style={{ display: 'block' }}
          onClick={() => {
            onPress(row)
            setRows((all) => all.filter((each) => each !== row))
          }}
        >
          Remove
        </button>
      ))}
    </>
  )
}

it.each([
  ['all choices', CHOICES, 3],
  ['as many choices as fit', Array.from({ length: 40 }, (_, index) => `${index} minutes before`), 12],
])('shows %s above its button where there is little room below', async (_what, labels, least) => {
  await page.viewport(468, 480)
  const choices = labels.map((label) => ({ key: label, label, onPick() {} }))
  const button = <button type="button">Remind me</button>
  await render(
    <div style={{ position: 'fixed', bottom: 40, left: 200 }}>
      <Menu label="Before a meeting" items={choices} trigger={button} />
    </div>,
  )
  await userEvent.click(page.getByText('Remind me'))
  // Forty items can't all fit into 480 pixels, so that case asks for at least 12 in view.
  await soon(() => items().filter(isShown).length).toBeGreaterThanOrEqual(least)
})

it('leaves a double click to the choice that got its first click', async () => {
  const pressed: string[] = []
  await render(<Reminders onPress={(what) => pressed.push(what)} />)
  await userEvent.click(page.getByText('Remind me'))
  await soon(() => items().map(isShown)).toEqual([true, true, true])
  const choice = centerOf(items()[1]!)
  click(choice)
  // The trigger already counts as closed while the panel may still be in the page, so the next
  // click arrives during the closing.
  await soon(() => page.getByText('Remind me').element().ariaExpanded).toBe('false')
  click(choice, 2)
  await soon(menu).toBeNull()
  // The menu is gone now, but a click with detail 2 still belongs to the row that began on the
  // choice, and must not reach the button beneath.
  click(choice, 2)
  expect(pressed).toEqual(['1 minute before'])

  // Detail 1 begins a new row on the page itself, so its second and third clicks count as well.
  click(choice)
  click(choice, 2)
  click(choice, 3)
  expect(pressed.slice(1)).toEqual(['switch', 'switch', 'switch'])

  const remove = centerOf(page.getByText('Remove').first().element())
  click(remove)
  await soon(() => page.getByText('Remove').elements().length).toBe(1)
  // The second row has moved up to the point of the removed one. This row of clicks didn't begin
  // in a menu, so its second click must remove that one too.
  click(remove, 2)
  expect(pressed.slice(4)).toEqual(['first', 'second'])
})
