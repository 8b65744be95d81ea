/*
 * Checks, with a mocked viewport height, what `trackKeyboard` writes on two elements that are
 * released at different times.
 */
import { expect, it, vi } from 'vitest'
import { trackKeyboard } from './track-keyboard.ts'

it('tells elements what the keyboard covers, and reports each later change', () => {
  // The viewport ends 200px above the window's bottom, which gives an inset of 200.
  const height = vi.spyOn(visualViewport!, 'height', 'get').mockReturnValue(innerHeight - 200)
  const [toasts, sheet] = [document.createElement('div'), document.createElement('div')]
  const inset = (el: HTMLElement) => el.style.getPropertyValue('--keyboard-inset')
  const seen: string[] = []
  const stopToasts = trackKeyboard(toasts)
  const stopSheet = trackKeyboard(sheet, {
    before: () => seen.push(`before ${inset(sheet)}`),
    after: () => seen.push(`after ${inset(sheet)}`),
  })
  const els = [toasts, sheet]
  expect(els.map((el) => [inset(el), el.hasAttribute('data-keyboard')])).toEqual(
    Array(2).fill(['200px', true]),
  )
  // The first measurement is written at once and isn't a change.
  expect(seen).toEqual([])

  stopToasts()
  height.mockReturnValue(innerHeight)
  visualViewport!.dispatchEvent(new Event('resize'))
  // The inset is still 0 here, so this second event adds no calls.
  visualViewport!.dispatchEvent(new Event('scroll'))
  expect(els.map((el) => [inset(el), el.hasAttribute('data-keyboard')])).toEqual([
    ['', false],
    ['0px', false],
  ])
  expect(seen).toEqual(['before 200px', 'after 0px'])
  stopSheet()
  expect(sheet.getAttribute('style')).toBe('')
  height.mockRestore()
})
