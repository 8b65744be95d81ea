/*
 * Checks the announcer's 100 ms delay with fake timers, for both priorities and for a region that
 * is removed from the page.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { announce } from './announcer.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const region = (role: string) => document.querySelector(`[data-ui-sdk-announcer][role="${role}"]`)

it('speaks the last of several texts, and a repeated text again', () => {
  announce('One')
  vi.advanceTimersByTime(50)
  announce('Two')
  announce('Failed', { priority: 'assertive' })
  vi.advanceTimersByTime(60)
  // At 110 ms the timer of 'One' would have fired, had 'Two' not replaced it at 50 ms. 'Two' is
  // due at 150 ms.
  expect(region('status')?.textContent).toBe('')
  vi.advanceTimersByTime(40)
  expect(region('status')?.textContent).toBe('Two')
  expect(region('alert')?.textContent).toBe('Failed')

  announce('Two')
  expect(region('status')?.textContent).toBe('')
  region('status')?.remove()
  announce('Two')
  vi.advanceTimersByTime(100)
  expect(region('status')?.textContent).toBe('Two')
})
