/*
 * Follows what code posts or mounts through the shared `overlays` list to the elements that
 * `OverlayHost` renders. A single test runs its stages one after another on the same page, so the
 * first two wait until their elements are gone before the next one queries the document.
 */
import '../../../shared/theme.css'
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { OverlayHost } from './overlay-host.tsx'
import { overlays } from './overlays.ts'
import { createToaster } from './toaster.ts'

/** Keeps a toast on a slow machine until the test has seen it. */
const duration = Number.POSITIVE_INFINITY

const Question = ({ data, close }: { data: unknown; close(): void }) => (
  <button type="button" onClick={close}>
    {String(data)}
  </button>
)

it('renders what code puts over the page, and shows the toasts of a toaster without a region', async () => {
  // Posted before there is a host, so the toast has to turn up once one is rendered.
  const early = createToaster()
  early.success({ title: 'Started', duration })
  await render(<OverlayHost types={{ question: Question }} />)
  await soon(() => document.querySelector('[data-slot="toast"]')?.textContent).toContain('Started')
  early.dismiss()
  await soon(() => document.querySelector('[data-slot="toast"]')).toBeNull()

  overlays.mount('question', 'Go on?')
  await soon(() => document.querySelector('button')?.textContent).toBe('Go on?')
  document.querySelector('button')!.click()
  await soon(() => document.querySelector('button')).toBeNull()

  const toaster = createToaster()
  toaster.success({ title: 'Saved', duration })
  toaster.success({ title: 'Sent', duration })
  await soon(() => document.querySelectorAll('[data-slot="toast"]')).toHaveLength(2)
  // `:has` leaves out regions without a toast, so this checks that both toasts share one region.
  expect(document.querySelectorAll('[data-slot="toast-region"]:has([data-slot="toast"])')).toHaveLength(1)
})
