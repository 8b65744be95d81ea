/*
 * Runs `ToastRegion` in a real browser and checks stacking, keyboard focus, actions, swipes and
 * countdowns. Most tests use `showRegion`, which puts an input before the region and returns the
 * toaster to post to. They compare what the page shows with what the toaster holds, and wait with
 * `soon` where a change takes time to arrive.
 */
import '../../../shared/theme.css'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { ToastRegion } from './toast-region.tsx'
import { createToaster } from './toaster.ts'

/**
 * Leaves out toasts that are still animating out, which stay in the page for a while after they
 * are dismissed.
 */
const toasts = () => [
  ...document.querySelectorAll<HTMLElement>('[data-slot="toast"]:not([data-ending-style])'),
]
const titles = () => toasts().map((el) => el.querySelector('[data-slot="toast-title"]')?.textContent)

/** Keeps a toast on a slow machine until the test has seen it. */
const duration = Number.POSITIVE_INFINITY

async function showRegion() {
  const toaster = createToaster()
  await render(
    <>
      <input aria-label="Name" />
      <ToastRegion toaster={toaster} />
    </>,
  )
  return toaster
}

it('shows the three most recent of four toasts, and the fourth when one is closed', async () => {
  const toaster = await showRegion()
  // The ids are in posting order, so `ids[3]` is Four and `ids[1]` is Two.
  const ids = ['One', 'Two', 'Three', 'Four'].map((title) => toaster.info({ title, duration }))
  await soon(titles).toEqual(['Four', 'Three', 'Two'])
  toaster.dismiss(ids[3])
  await soon(titles).toEqual(['Three', 'Two', 'One'])
  // Posting with a known id replaces that toast in its place. It does not move to the front.
  toaster.success({ id: ids[1]!, title: 'Two is done', duration })
  await soon(titles).toEqual(['Three', 'Two is done', 'One'])
  await soon(() => document.querySelector('[role="status"]')?.textContent).toContain('Two is done')
})

it('moves the focus to the toasts with F6 and back, and on from a toast that closes', async () => {
  const toaster = await showRegion()
  toaster.info({ title: 'One', duration })
  toaster.info({ title: 'Two', duration })
  await soon(titles).toHaveLength(2)
  const input = document.querySelector('input')!
  input.focus()
  await userEvent.keyboard('{F6}')
  expect(document.activeElement).toBe(toasts()[0])
  await userEvent.keyboard('{F6}')
  expect(document.activeElement).toBe(input)

  // F6 focuses the toast Two, Tab goes to its close button and Enter presses it. The focus then
  // moves on to One, the next toast.
  await userEvent.keyboard('{F6}{Tab}{Enter}')
  await soon(titles).toEqual(['One'])
  expect(document.activeElement).toBe(toasts()[0])
  // The first Tab reaches One's close button, the last stop in the region. As the focus came by
  // F6, the second Tab leads back to the input.
  await userEvent.keyboard('{Tab}{Tab}')
  expect(document.activeElement).toBe(input)
})

it('keeps a toast whose action fails, and closes it when the action succeeds', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The first press fails and the second succeeds, which covers both outcomes with one toast.
  const onPress = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValueOnce(undefined)
  const toaster = await showRegion()
  toaster.error({ title: 'Not sent', duration, action: { label: 'Retry', onPress } })
  await soon(toasts).toHaveLength(1)
  const retry = toasts()[0]!.querySelector('button')!
  retry.click()
  await soon(() => retry.dataset.error).toBe('')
  expect(toaster.toasts()).toHaveLength(1)
  retry.click()
  await soon(toaster.toasts).toEqual([])
})

it('dismisses a toast that is dragged to its side of the page, and not one that is dragged inwards', async () => {
  const toaster = await showRegion()
  toaster.info({ title: 'One', duration })
  await soon(toasts).toHaveLength(1)
  const drag = (from: number, to: number) =>
    userEvent.dragAndDrop(toasts()[0]!, toasts()[0]!, {
      sourcePosition: { x: from, y: 4 },
      targetPosition: { x: to, y: 4 },
    })
  // The region is at the bottom end by default, so a toast leaves to the right here. This drag
  // goes 120 pixels to the left and the next one as far to the right.
  await drag(150, 30)
  expect(toaster.toasts()).toHaveLength(1)
  await drag(30, 150)
  await soon(toaster.toasts).toEqual([])
})

it('lets no toast expire while the pointer rests on them', async () => {
  const [rested, other] = [createToaster(), createToaster()]
  await render(
    <>
      <ToastRegion toaster={rested} />
      <ToastRegion toaster={other} side="top" />
    </>,
  )
  rested.info({ title: 'Stays', duration: Number.POSITIVE_INFINITY })
  await soon(toasts).toHaveLength(1)
  // Hovering before the short toast is posted makes sure its 50 milliseconds cannot run out first.
  await userEvent.hover(toasts()[0]!)
  rested.info({ title: 'Would expire first', duration: 50 })
  other.info({ title: 'Expires', duration: 400 })
  // The toast of 400 milliseconds in the other region serves as a clock. Once it has expired, the
  // one of 50 would be gone too if its countdown were running.
  await soon(other.toasts).toEqual([])
  expect(rested.toasts()).toHaveLength(2)
  await userEvent.unhover(toasts()[0]!)
  // The short toast expires after the pointer leaves, and the one without an end remains.
  await soon(rested.toasts).toHaveLength(1)
})
