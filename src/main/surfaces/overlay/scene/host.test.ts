/*
 * Sends scene operations through `jarn.overlaySceneOp` and checks the answer and the marks that
 * reach the overlay page. Most tests start from `sceneWithMarks`, which has one mark tied to a
 * window and one that is free, because scrolling, moving and switching windows must affect only
 * the first.
 */
import { expect, it } from 'vitest'
import type { SceneOp } from '../../../../shared/overlay/scene/types.ts'
import { overlayForTests } from '../overlay.testing.ts'
import { SCENE_IDLE_MS, SCENE_OWNER_POLL_MS } from './host.ts'

/**
 * The heights 0.5 and 1 are valid both as screen points and as screenshot fractions, so only `x`
 * decides whether a screenshot line is accepted.
 */
const line = (id: string, more: object = {}, x = 200): SceneOp => ({
  op: 'add',
  mark: {
    id,
    kind: 'line',
    points: [
      { x, y: 0.5 },
      { x, y: 1 },
    ],
    ...more,
  },
})

/**
 * Leaving out `owner` gets the mark stamped with the current window, while an explicit null keeps
 * it free. The two adds bring the scene to revision 2.
 */
async function sceneWithMarks() {
  const world = await overlayForTests()
  for (const op of [line('owned'), line('free', { owner: null })]) await world.jarn.overlaySceneOp(op)
  return { ...world, drawn: () => world.page.scene.marks.map(({ id }) => id) }
}

it('paints a mark on its own display, relative to the overlay', async () => {
  const { jarn, page } = await overlayForTests()
  expect(await jarn.overlaySceneOp(line('a', { ink: 'url(x)' }, 1500))).toMatchObject({
    ok: true,
    displayed: true,
  })
  // The ink that is not accepted arrives empty, and the mark is still painted.
  expect(page.scene.marks).toMatchObject([{ points: [{ x: 60 }, { x: 60 }], owner: null, ink: '' }])
})

// The slack is 0.05, so 1.04 passes and 1.06 does not. An operation that is refused or changes
// nothing leaves the revision at 2.
it.each<[string, SceneOp, boolean]>([
  ['a point just off the screenshot', line('new', { space: 'screenshot' }, 1.04), true],
  ['a point far off it', line('new', { space: 'screenshot' }, 1.06), false],
  ['a polygon of two points', line('new', { kind: 'polygon' }), false],
  ['an update', { op: 'update', id: 'free', patch: { progress: 7 } }, true],
  ['an update that changes nothing', { op: 'update', id: 'free', patch: { progress: 0 } }, false],
  ['a guide on a missing mark', { op: 'guide', guide: { markId: 'none' } }, false],
  ['no operation', null as never, false],
])('answers %s with ok %3$s', async (_what, op, ok) => {
  const { jarn } = await sceneWithMarks()
  expect(await jarn.overlaySceneOp(op)).toMatchObject({ ok, revision: ok ? 3 : 2 })
})

it.each(['scroll', 'move', 'switch'])('removes only the owned marks after a %s', async (change) => {
  const { app, print, moveWindow, wait, drawn, running } = await sceneWithMarks()
  if (change === 'scroll') await print('watchclicks', 'scroll')
  else if (change === 'move') moveWindow(10)
  else app.front = 'Chat'
  await wait(SCENE_OWNER_POLL_MS)
  // `running()` is empty because tracking stops with the last owned mark.
  expect([drawn(), running()]).toEqual([['free'], []])
})

// An unreadable window hides the owned mark without removing it, so it returns with its window.
it('hides owned marks while no window can be read, and clears itself when left alone', async () => {
  const { app, wait, drawn, isShown } = await sceneWithMarks()
  for (const [front, ids] of [
    ['', ['free']],
    ['Notes', ['owned', 'free']],
  ] as const) {
    app.front = front
    await wait(SCENE_OWNER_POLL_MS)
    expect(drawn()).toEqual(ids)
  }
  await wait(SCENE_IDLE_MS)
  expect([drawn(), isShown()]).toEqual([[], false])
})

// The add is still being completed when the clear runs, so it must be refused and not painted
// afterwards.
it('refuses a mark that was sent before a clear', async () => {
  const { jarn, page } = await overlayForTests()
  const [added] = await Promise.all([
    jarn.overlaySceneOp(line('late')),
    jarn.overlaySceneOp({ op: 'clearAll' }),
  ])
  expect([added.ok, page.scene.marks]).toEqual([false, []])
})
