/*
 * Checks how the order of scenes depends on the platform, the use case and whether the talk keys
 * can be held. The cases cover steps forward and back, the first scene and the badge that counts
 * demos.
 */
import { expect, it } from 'vitest'
import { SCENES } from '../../../shared/setup/scenes.ts'
import { demoTrackBadge, nextSceneFor, prevSceneFor, resolveFirstScene, scenesFor } from './scene-order.ts'

// "demo-slides" does not play for "everyday", so the search goes on through SCENES to the next
// scene that does.
it.each([
  { scene: 'use-case', useCase: 'work', next: 'demo-sheet' },
  { scene: 'demo-gpt', useCase: 'work', next: 'tour' },
  // The demo of another use case.
  { scene: 'demo-slides', useCase: 'everyday', next: 'demo-flights' },
  { scene: 'demo-gpt', useCase: null, next: 'tour' },
  { scene: 'payoff', useCase: 'work', next: null },
] as const)('goes from $scene to $next for the use case $useCase', ({ scene, useCase, next }) => {
  expect(nextSceneFor(scene, 'darwin', useCase)).toBe(next)
})

it.each([
  { scene: 'tour', useCase: 'school', prev: 'demo-slides' },
  // The demo of another use case.
  { scene: 'demo-bill', useCase: 'work', prev: 'demo-gpt' },
  { scene: 'cold-open', useCase: 'work', prev: null },
] as const)('returns from $scene to $prev for the use case $useCase', ({ scene, useCase, prev }) => {
  expect(prevSceneFor(scene, 'darwin', useCase)).toBe(prev)
})

it('leaves out the scene of the talk keys while they cannot work', () => {
  expect(nextSceneFor('setup', 'darwin', null, false)).toBe('character')
  expect(prevSceneFor('character', 'darwin', null, false)).toBe('setup')
})

// "gone" is no scene id, so the saved scene wins. With neither, the first scene of the platform is
// used.
it('begins with the scene that was asked for, or else where the user stopped', () => {
  expect(resolveFirstScene('#scene=keys', 'setup', 'darwin')).toBe('keys')
  expect(resolveFirstScene('#scene=gone', 'setup', 'darwin')).toBe('setup')
  expect(resolveFirstScene('', '', 'darwin')).toBe(scenesFor('darwin')[0])
})

it('counts the demos of a use case', () => {
  expect(demoTrackBadge('demo-gpt', 'darwin')).toEqual({ useCase: 'work', label: 'Work 2/2' })
  // A demo that is absent on win32 would have no badge and so fail this comparison.
  expect(SCENES.filter((scene) => !demoTrackBadge(scene, 'win32'))).toEqual(
    scenesFor('win32').filter((scene) => !scene.startsWith('demo-')),
  )
})
