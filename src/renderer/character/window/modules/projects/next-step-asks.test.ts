import { expect, it } from 'vitest'
import type { RoadmapOffer } from '../../../../../shared/roadmap/dispatch.ts'
import { openWindow } from '../../app.testing.ts'
import { mountNextStepAsks } from './next-step-asks.ts'

it('tells the next step of the project that is asked for, and does it after a yes', async () => {
  const page = await openWindow()
  let push = (_offer: RoadmapOffer | null) => {}
  mountNextStepAsks({
    controller: page.app.controller,
    jarn: {
      onRoadmapOffer(callback) {
        push = callback
        return () => {}
      },
      async roadmapGet() {
        push({ label: 'shop: Add tests', ask: 'Add tests for the cart of shop.' })
        return { ok: true }
      },
    },
  })
  await page.ask("what's next for the blog?")
  expect(page.requests()).toHaveLength(1)
  await page.ask("what's the next step for shop?")
  expect(page.island().answer).toContain('Next for shop: Add tests.')
  expect(page.requests()).toHaveLength(1)
  await page.ask('yes')
  expect(page.requests().at(-1)).toMatchObject({ said: 'Add tests for the cart of shop.' })
})
