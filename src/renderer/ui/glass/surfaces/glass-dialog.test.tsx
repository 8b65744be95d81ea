/*
 * Opens real dialogs in the browser and checks their layout and how they close by key. Each test
 * ends by waiting until its dialog has left the DOM, since closing may take a while.
 */
import '../../../shared/theme.css'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Dialog, DialogTitle } from '../../kit/popups/dialog.tsx'
import { GlassDialogClose, GlassDialogContent, GlassDialogFooter } from './glass-dialog.tsx'

const pane = () => document.querySelector('[role="dialog"]')

it('closes by the Mac key for "Cancel", and lays two buttons side by side', async () => {
  const pressed = vi.fn()
  await render(
    <Dialog defaultOpen>
      <GlassDialogContent onKeyDown={({ key }) => pressed(key)}>
        <DialogTitle>Leave?</DialogTitle>
        <GlassDialogFooter>
          <GlassDialogClose>Stay</GlassDialogClose>
          <GlassDialogClose tone="danger">Leave</GlassDialogClose>
        </GlassDialogFooter>
      </GlassDialogContent>
    </Dialog>,
  )
  // Two children are not more than two, so the footer doesn't stack them and their tops are level.
  const [stay, leave] = [...pane()!.querySelectorAll('button')].map((each) => each.getBoundingClientRect())
  expect(stay!.top).toBe(leave!.top)
  // `{Meta>}` holds the key down while the full stop is pressed. The content answers with an
  // Escape event of its own, which closes the dialog.
  await userEvent.keyboard('{Meta>}.{/Meta}')
  // The handler of the caller still gets the original key. Meta is a key press too, so the list
  // holds more than the full stop.
  expect(pressed.mock.calls.flat()).toContain('.')
  await soon(pane).toBeNull()
})

it('keeps an inline dialog within its part of the page, which is dark only while it is open', async () => {
  await render(
    <section style={{ position: 'relative', width: 500, height: 300, margin: 50 }}>
      <Dialog defaultOpen>
        <GlassDialogContent inline>
          <DialogTitle>Leave?</DialogTitle>
          <div style={{ height: 900 }} />
          <GlassDialogClose>Stay</GlassDialogClose>
        </GlassDialogContent>
      </Dialog>
    </section>,
  )
  const section = document.querySelector('section')!
  const [outer, inner] = [section, pane()!].map((each) => each.getBoundingClientRect())
  // The content is 900 px high and the section only 300, so the pane has to be limited by the
  // section. The strict comparisons also ask for some room above and below it.
  expect([inner!.top > outer!.top, inner!.bottom < outer!.bottom]).toEqual([true, true])
  // The pane has `data-glass-skip` as well. `aria-hidden` singles out the layer that darkens the
  // section.
  const dark = section.querySelector<HTMLElement>('[data-glass-skip][aria-hidden]')!
  expect([dark.offsetWidth, dark.offsetHeight]).toEqual([500, 300])
  await userEvent.keyboard('{Escape}')
  // The dark layer is a sibling of the pane, so an empty section proves that both are gone.
  await soon(() => section.childElementCount).toBe(0)
})
