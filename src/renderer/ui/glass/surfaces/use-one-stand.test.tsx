/*
 * Checks with two toasters on one page that an arriving toast empties the other place, and that a
 * dismissal leaves the other alone.
 */
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { createToaster } from '../../kit/toasts/toaster.ts'
import { GlassToaster } from './glass-toaster.tsx'

it('closes the toasts of another place when one arrives, but not when one leaves', async () => {
  const [top, bottom] = [createToaster(), createToaster()]
  await render(
    <>
      <GlassToaster toaster={top} side="top" />
      <GlassToaster toaster={bottom} />
    </>,
  )
  const counts = () => [top, bottom].map((each) => each.toasts().length)
  top.loading('Saving')
  expect(counts()).toEqual([1, 0])
  const id = bottom.success('Saved')
  expect(counts()).toEqual([0, 1])
  top.info('Offline')
  // The bottom toast was already closed by the arrival above, so this must leave the top one.
  bottom.dismiss(id)
  expect(counts()).toEqual([1, 0])
})
