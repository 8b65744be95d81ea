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
  const [stay, leave] = [...pane()!.querySelectorAll('button')].map((each) => each.getBoundingClientRect())
  expect(stay!.top).toBe(leave!.top)
  await userEvent.keyboard('{Meta>}.{/Meta}')
  expect(pressed.mock.calls.flat()).toContain('.')
  await soon(pane).toBeNull()
})
