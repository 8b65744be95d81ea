/*
 * Drives the effects of a sheet on real elements and reads computed styles, because a running
 * animation shows there and not in the inline style. The first test takes one set of effects
 * through its whole life: values written at once, a settle motion, its end, and the removal. The
 * second drives the same variables from a scroll position, a motion that has no end of its own.
 */
import { expect, it } from 'vitest'
import { soon } from '../../../../../../tests/soon.testing.ts'
import { createSheetEffects } from './sheet-effects.ts'

function element(parent: HTMLElement = document.body) {
  const el = document.createElement('div')
  parent.append(el)
  return el
}

it('dims the page and moves the sheets below as a sheet opens, and restores them at the end', async () => {
  const host = element()
  // A shown popover stands in the top layer, which gives it the `::backdrop` that `dimmed` needs.
  host.popover = 'manual'
  host.showPopover()
  const [sheet, backdrop, below, lowest] = [element(host), element(), element(), element()]
  const effects = createSheetEffects({
    sheet,
    dimmed: host,
    backdrop: () => backdrop,
    ancestors: () => [below, lowest],
  })
  effects.configure({ snapExtents: [200, 500], undimmedIndex: -1 })
  // The expected lists below keep this order: both backdrops, dim, progress, expand, then the
  // stack depth of `below` and `lowest`.
  const seen = () => [
    getComputedStyle(backdrop).opacity,
    getComputedStyle(host, '::backdrop').opacity,
    ...['dim', 'progress', 'expand'].map((name) =>
      getComputedStyle(sheet).getPropertyValue(`--drawer-${name}`),
    ),
    ...[below, lowest].map((el) => getComputedStyle(el).getPropertyValue('--drawer-stack')),
  ]
  effects.apply(100)
  expect(seen()).toEqual(['0.5', '0.5', '0.5', '0.5', '0', '0.5', '1.5'])

  // With a start far ahead, the animations hold their first sample, extent 0, by their backwards
  // fill, though the end values are already written beneath them.
  const startTime = performance.now() + 1e6
  effects.play({ type: 'settle', startTime, duration: 1000, extentAt: (elapsed) => elapsed / 2 })
  expect(seen()).toEqual(['0', '0', '0', '0', '0', '0', '1'])
  // Without `subtree` this leaves out the animation on `::backdrop`, so `halfway` skips that
  // entry.
  const moving = [sheet, backdrop, below, lowest].flatMap((el) => el.getAnimations())
  for (const animation of moving) {
    animation.pause()
    animation.currentTime = 200
  }
  const halfway = [seen()[0], ...seen().slice(2)].map(Number)
  for (const [i, value] of [0.5, 0.5, 0.5, 0, 0.5, 1.5].entries()) expect(halfway[i]).toBeCloseTo(value, 2)

  // A start 2000 ms ago puts the 1000 ms motion past its end. The first animation's finish then
  // cancels them all, and the values written beneath for extent 500 remain.
  effects.sync(performance.now() - 2000)
  await soon(() => sheet.getAnimations()).toEqual([])
  expect(seen()).toEqual(['1', '1', '1', '1', '1', '1', '2'])

  // Opacity falls back to the default 1, the variables to their registered 0, and each stack value
  // to the plain depth.
  effects.destroy()
  expect(seen()).toEqual(['1', '1', '0', '0', '0', '0', '1'])
  expect(backdrop.style.opacity).toBe('')
  for (const el of [host, backdrop, below, lowest]) el.remove()
})

it('follows a scroll position', async () => {
  const { ScrollTimeline } = globalThis as unknown as {
    ScrollTimeline: new (options: { source: Element }) => AnimationTimeline
  }
  const [scroller, sheet] = [element(), element()]
  scroller.style.cssText = 'height: 100px; overflow: auto'
  // 300 px of content in a 100 px scroller leave 200 px to scroll, so a `scrollTop` of 50 is
  // progress 0.25, extent 50 and dim 0.25.
  element(scroller).style.height = '300px'
  const effects = createSheetEffects({ sheet, backdrop: () => undefined, ancestors: () => [] })
  effects.configure({ snapExtents: [200], undimmedIndex: -1 })
  const timeline = new ScrollTimeline({ source: scroller })
  effects.play({ type: 'timeline', timeline, extentAt: (progress) => 200 * progress })
  for (const [scrollTop, dim] of [
    [50, '0.25'],
    [200, '1'],
    [0, '0'],
  ] as const) {
    scroller.scrollTop = scrollTop
    await soon(() => getComputedStyle(sheet).getPropertyValue('--drawer-dim')).toBe(dim)
  }
  effects.destroy()
  scroller.remove()
  sheet.remove()
})
