/*
 * Sends double clicks to small pages that change under the pointer, and checks which control gets
 * the second click. List, Question and Deletion each rearrange the page or its focus on the first
 * click. The last two tests send the second click on its own through secondClickOn, so that a
 * window event can come before it or it can be a slow one.
 */
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Button } from '../controls/button.tsx'
import { secondClickOn } from '../controls/second-click.testing.ts'

type Row = [name: string, tone: 'quiet' | 'ink']

function List({ start }: { start: Row[] }) {
  const [rows, setRows] = useState(start)
  // The name is the key, so a removed row takes its own button out of the page. Keyed by index,
  // React would reuse that button for the next row, and the second click would reach the same
  // element.
  return rows.map((row) => (
    <div key={row[0]}>
      <Button tone={row[1]} onClick={() => setRows((others) => others.filter((other) => other !== row))}>
        ×
      </Button>
    </div>
  ))
}

it.each([
  ['presses the next one of the same kind', 'quiet', 1],
  ['presses no control of another kind that moves up', 'ink', 2],
] as const)(
  'after the first click of a double click has removed its control, the second %s',
  async (_, second, left) => {
    // With a quiet second row, the next button has the class of the removed one, takes the click
    // and leaves 1 of 3 rows. With ink the class differs, so the click is stopped and 2 remain.
    const rows: Row[] = [
      ['first', 'quiet'],
      ['second', second],
      ['third', 'ink'],
    ]
    await render(<List start={rows} />)
    await userEvent.dblClick(page.getByRole('button').first())
    await expect.element(page.getByRole('button')).toHaveLength(left)
  },
)

function Question({ onErase }: { onErase(): void }) {
  const [isAsking, setIsAsking] = useState(false)
  return (
    <>
      {isAsking && (
        <div>
          <Button onClick={onErase}>Erase</Button>
        </div>
      )}
      <Button onClick={() => setIsAsking(true)}>Erase</Button>
    </>
  )
}

it('presses no other control when the first click of a double click has moved its own', async () => {
  const erase = vi.fn()
  await render(<Question onErase={erase} />)
  await userEvent.dblClick(page.getByRole('button'))
  // The new Erase looks the same and now lies under the pointer, but the clicked button is still
  // in the page, so the second click is stopped.
  await expect.element(page.getByRole('button')).toHaveLength(2)
  expect(erase).not.toHaveBeenCalled()
  await userEvent.click(page.getByRole('button').first())
  expect(erase).toHaveBeenCalledOnce()
})

function Deletion() {
  const [isAsking, setIsAsking] = useState(false)
  return (
    <>
      <Button onClick={() => setIsAsking(true)}>Delete</Button>
      {isAsking && <Button autoFocus>Cancel</Button>}
    </>
  )
}

it('leaves the focus at a double click where its first click has put it', async () => {
  await render(<Deletion />)
  // The second mousedown on Delete would focus that button again. Its default is prevented because
  // the focus has moved to Cancel.
  await userEvent.dblClick(page.getByRole('button'))
  await expect.element(page.getByRole('button', { name: 'Cancel' })).toHaveFocus()
})

it('takes the second click of a double click whose first one has only activated the window', async () => {
  const onClick = vi.fn()
  await render(
    <>
      <Button>Earlier</Button>
      <Button onClick={onClick}>Connect</Button>
    </>,
  )
  await userEvent.click(page.getByRole('button', { name: 'Earlier' }))
  const second = () => secondClickOn(page.getByRole('button', { name: 'Connect' }).element())
  // A press that gives the keyboard to another app moves no window behind, and its double click goes on.
  window.dispatchEvent(new Event('blur'))
  second()
  expect(onClick).not.toHaveBeenCalled()
  // Until now the first click on record was the one on Earlier, which is still in the page, so a
  // second click on Connect was stopped. The focus event clears that record.
  window.dispatchEvent(new Event('focus'))
  second()
  expect(onClick).toHaveBeenCalledOnce()
})

it('takes the second click of a slow double click for a press of its own', async () => {
  const onClick = vi.fn()
  await render(
    <>
      <Deletion />
      <Button aria-expanded={false} onClick={onClick}>
        More
      </Button>
    </>,
  )
  await userEvent.click(page.getByRole('button', { name: 'Delete' }))
  const more = page.getByRole('button', { name: 'More' }).element()
  secondClickOn(more)
  expect(onClick).not.toHaveBeenCalled()
  secondClickOn(more, { slow: true })
  expect(onClick).toHaveBeenCalledOnce()
})
