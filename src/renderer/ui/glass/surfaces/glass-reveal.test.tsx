/*
 * Checks the width that a reveal takes up when closed, open and half open, and when its word is
 * hidden from screen readers. Widths are rounded and awaited, because they may still be changing.
 */
import '../../../shared/theme.css'
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { GlassReveal } from './glass-reveal.tsx'

const icon = <i style={{ display: 'inline-block', width: 14, height: 14 }} />
const reveal = () => document.querySelector<HTMLElement>('#here > span')!
const width = (element: Element) => Math.round(element.getBoundingClientRect().width)

it.each([false, true])(
  'opens to the width of the word, and hides it from screen readers before: keep %s',
  async (keep) => {
    const show = (shown: boolean) => (
      <div id="here">
        <GlassReveal word="Recording" shown={shown} keep={keep}>
          {icon}
        </GlassReveal>
      </div>
    )
    const { rerender } = await render(show(false))
    await soon(() => width(reveal())).toBe(14)
    // With `keep`, the clip and the word inside it have the same text. The last match is the inner
    // one, which has the word's full width.
    const word = () =>
      [...reveal().querySelectorAll('span')].findLast((el) => el.textContent === 'Recording')!
    // `closest` starts at the element itself, so this covers both variants: `aria-hidden` sits on
    // the word when swapped, and on the clip around it when sliding.
    expect(word().closest('[aria-hidden="true"]')).not.toBeNull()
    await rerender(show(true))
    await soon(() => width(reveal())).toBe(width(word()) + (keep ? 14 : 0))
    expect(word().closest('[aria-hidden="true"]')).toBeNull()
  },
)

it('opens as far as its parent says', async () => {
  await render(
    <div id="here" style={{ '--glass-open': 0.5 } as object}>
      <GlassReveal word="Recording" shown={false} keep />
    </div>,
  )
  // Without an icon, the clip is the first span inside.
  const clip = reveal().querySelector('span')!
  await soon(() => width(clip)).toBe(Math.round(clip.firstElementChild!.getBoundingClientRect().width / 2))
  expect(getComputedStyle(clip).opacity).toBe('0.5')
})
