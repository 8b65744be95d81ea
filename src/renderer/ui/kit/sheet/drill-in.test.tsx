/*
 * Opens popups nested in popups in a real browser page and checks that content marked `drillIn`
 * takes the place of the outer sheet's content instead of opening a sheet of its own. The tests
 * click and type as a user would, then read the document through small helpers for the number of
 * sheets, the focus and the visible text. Most reads go through `soon`, as opening and closing
 * take time. Without the sheet presentation, the same markup must give two separate dialogs.
 */
import '../../../shared/theme.css'
import { expect, it } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Dialog, DialogClose, DialogContent, DialogTitle, DialogTrigger } from '../popups/dialog.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../popups/popover.tsx'

const Settings = ({ presentation }: { presentation?: 'sheet' }) => (
  <Dialog presentation={presentation}>
    <DialogTrigger>Settings</DialogTrigger>
    <DialogContent>
      <DialogTitle>All settings</DialogTitle>
      <div>
        <p>Choose one</p>
        <Dialog presentation={presentation}>
          <DialogTrigger>Voice</DialogTrigger>
          <DialogContent drillIn aria-label="Voice">
            <input aria-label="Speed" />
            <form method="dialog">
              <button type="submit">Save</button>
            </form>
          </DialogContent>
        </Dialog>
        <Popover presentation={presentation}>
          <PopoverTrigger>Sounds</PopoverTrigger>
          <PopoverContent drillIn aria-label="Sounds">
            <DialogClose>Done with all</DialogClose>
          </PopoverContent>
        </Popover>
      </div>
    </DialogContent>
  </Dialog>
)

const sheets = () => document.querySelectorAll('[data-sheet]').length
/**
 * A label wins over text, so the input reads as "Speed" and a plain button as its own words.
 */
const focused = () =>
  document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent
/** What the sheet shows. */
const shown = () =>
  [...document.querySelectorAll('[data-sheet] :is(h2, p, button)')]
    .filter((el) => el.checkVisibility())
    .map((el) => el.textContent)
    .join(', ')
/**
 * In document order. "Save" and "Done with all" are missing because their pages are closed.
 */
const ALL = 'All settings, Choose one, Voice, Sounds'

it('opens a page inside the sheet by keyboard, and goes back one step with each Escape', async () => {
  await render(<Settings presentation="sheet" />)
  await userEvent.click(page.getByText('Settings', { exact: true }))
  await soon(focused).toBe('Voice')
  expect(shown()).toBe(ALL)

  await userEvent.keyboard('{Enter}')
  await soon(focused).toBe('Speed')
  expect(sheets()).toBe(1)
  // The trigger stays as the way back, while the title, the paragraph and the other trigger are
  // hidden.
  expect(shown()).toBe('Voice, Save')
  // Tab leads from the page to its way back, and stays in the sheet.
  await userEvent.tab({ shift: true })
  expect(focused()).toBe('Voice')
  await userEvent.tab({ shift: true })
  // Going back from the trigger wraps around to the last control of the page.
  expect(focused()).toBe('Save')

  await userEvent.keyboard('{Escape}')
  await soon(shown).toBe(ALL)
  await soon(focused).toBe('Voice')
  await userEvent.keyboard('{Escape}')
  await soon(sheets).toBe(0)
  await soon(focused).toBe('Settings')
})

it('goes back by a press on the trigger or the page’s own form', async () => {
  await render(<Settings presentation="sheet" />)
  await userEvent.click(page.getByText('Settings', { exact: true }))
  await soon(shown).toBe(ALL)
  // The first round presses the trigger a second time, the second submits the form. Both start
  // from the full list, so the page must also open again after it was closed.
  for (const way of ['Voice', 'Save']) {
    await userEvent.click(page.getByText('Voice', { exact: true }))
    await soon(shown).toBe('Voice, Save')
    await userEvent.click(page.getByText(way, { exact: true }))
    await soon(shown).toBe(ALL)
  }
})

it.each([
  ['its own button', () => userEvent.click(page.getByText('Done with all'))],
  ['a press beside it', () => userEvent.click(document.documentElement, { position: { x: 5, y: 5 } })],
])('keeps the open page in view while %s closes the whole sheet', async (_, close) => {
  await render(<Settings presentation="sheet" />)
  await userEvent.click(page.getByText('Settings', { exact: true }))
  await soon(shown).toBe(ALL)
  await userEvent.click(page.getByText('Sounds', { exact: true }))
  await soon(shown).toBe('Sounds, Done with all')
  // Collects each text seen while the sheet leaves. Had the page closed before the sheet was gone,
  // the full list would turn up among them.
  const seen = new Set<string>()
  const watch = setInterval(() => seen.add(shown()))
  await close()
  await soon(sheets).toBe(0)
  clearInterval(watch)
  expect(seen).not.toContain(ALL)
  await soon(() => document.querySelector('[inert]')).toBeNull()
})

it('is a dialog of its own where the outer one is no sheet', async () => {
  await render(<Settings />)
  await userEvent.click(page.getByText('Settings', { exact: true }))
  await userEvent.click(page.getByText('Voice', { exact: true }))
  await soon(focused).toBe('Speed')
  // Both contents are shown above the page at once, each as a popover.
  expect(document.querySelectorAll('[data-slot="dialog-content"]:popover-open')).toHaveLength(2)
})
