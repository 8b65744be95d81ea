/*
 * Checks that a question about a project's next step is answered from the roadmap, and that a yes
 * then sends the step's own ask.
 */
import { expect, it } from 'vitest'
import type { ProjectRoadmap } from '../../../../../shared/roadmap/roadmap.ts'
import { openWindow } from '../../app.testing.ts'
import { mountNextStepAsks } from './next-step-asks.ts'

it('tells the next step of the project that is asked for, and does it after a yes', async () => {
  const page = await openWindow()
  const step = { title: 'Add tests', ask: 'Add tests for the cart of shop.', status: 'pending' }
  const shop = { repo: { full_name: 'local:shop' }, phases: [{ steps: [step] }] } as unknown as ProjectRoadmap
  const store = { version: 1, active_repo: null, projects: { 'local:shop': shop } }
  const jarn = { onRoadmapOffer: () => () => {}, roadmapGet: async () => ({ ok: true, store }) }
  mountNextStepAsks({ jarn, controller: page.app.controller })
  // No roadmap project is called blog, so this goes out as a normal ask and makes the first
  // request.
  await page.ask("what's next for the blog?")
  expect(page.requests()).toHaveLength(1)
  await page.ask("what's the next step for shop?")
  expect(page.island().answer).toContain('Next for shop: Add tests.')
  // Still one request: the answer for shop came without a new one.
  expect(page.requests()).toHaveLength(1)
  await page.ask('yes')
  // The request carries the ask of the step, and neither the word "yes" nor the step's title.
  expect(page.requests().at(-1)).toMatchObject({ said: 'Add tests for the cart of shop.' })
})
