/*
 * Walks one tracker through forward moves, a repeat, a step back and a skip. The checks share the
 * tracker's memory, so their order matters.
 */
import { expect, it } from 'vitest'
import { createStageStepTracker } from './step-tracker.ts'

it('reports each scene as viewed and as completed once, and no way back as completed', () => {
  const step = createStageStepTracker(() => ['meet', 'setup', 'keys'])
  const names = (scene: Parameters<typeof step>[0]) =>
    step(scene).map(({ event, props }) => `${event.replace('onboarding_step_', '')} ${props.step}`)

  expect(names('meet')).toEqual(['viewed meet'])
  expect(names('meet')).toEqual([])
  expect(names('setup')).toEqual(['completed meet', 'viewed setup'])
  // Going back gives nothing: meet was already viewed, and setup counts as completed only when
  // left for a later scene.
  expect(names('meet')).toEqual([])
  expect(names('setup')).toEqual([])
  expect(step('keys', { skipped: true })[0]!.props).toMatchObject({
    step: 'setup',
    os_step_index: 1,
    skipped: true,
  })
  // A scene outside the given list still gets its viewed event, but without `os_step_index`.
  expect(step('payoff').at(-1)!.props).not.toHaveProperty('os_step_index')
})
