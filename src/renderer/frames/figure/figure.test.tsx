/*
 * Draws figures into the page and checks them by their pictures and their running animations.
 * `draw` makes one figure per call and removes it when the test ends. The tests change it through
 * `set`, `play` and `setPlaying`, then compare stills or look at what still moves.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { EXPRESSION, REACTIONS } from '../../shared/character/messages.ts'
import { poseOfState } from '../state-poses.ts'
import { takeStill } from '../still.ts'
import { createFigure, type Pose, RESTING_POSE } from './figure.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function draw() {
  const parent = document.body.appendChild(document.createElement('div'))
  parent.style.width = '120px'
  const figure = createFigure(parent, 'talking')
  onTestFinished(() => {
    figure.dispose()
    parent.remove()
  })
  return { figure, animations: () => figure.svg.getAnimations({ subtree: true }) }
}

it('draws a different picture for each face, mouth shape, gaze and flag', async () => {
  const { figure } = draw()
  // Talking with viseme 0 isn't among them: it runs the looping chatter, which has no single
  // picture.
  const poses: Partial<Pose>[] = [
    ...Object.values(EXPRESSION).map((expression) => ({ expression })),
    ...[1, 2, 3, 4, 5, 6, 7].map((viseme) => ({ talking: true, viseme })),
    ...(['asleep', 'attention', 'peek', 'hungry'] as const).map((flag) => ({ [flag]: true })),
    ...(['reading', 'typing', 'navigating', 'prompting'] as const).map((activity) => ({ activity })),
    { tracking: true, lookX: -100 },
    { tracking: true, lookY: 100 },
  ]
  // Each pose starts from the resting one, so no flag lasts into the next picture. Equal pictures
  // share one entry and make the set smaller than the list.
  const pictures = new Set<string | undefined>()
  for (const pose of poses) {
    figure.set({ ...RESTING_POSE, ...pose })
    pictures.add((await takeStill(figure.svg))?.url)
  }
  expect(pictures.size).toBe(poses.length)
})

it.each(['idle', 'waiting', 'celebrating', 'listening'])(
  'comes to rest after speaking when it is %s',
  (word) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const { figure, animations } = draw()
    figure.set(poseOfState('speaking')!)
    figure.set(poseOfState(word)!)
    vi.runAllTimers()
    // `finish` throws for an animation without an end.
    for (const animation of animations()) animation.finish()
    expect(animations()).toEqual([])
  },
)

it.each(REACTIONS)('plays the reaction %s, but not while paused', (reaction) => {
  const { figure, animations } = draw()
  figure.setPlaying(false)
  figure.play(reaction)
  figure.setPlaying(true)
  // Resuming starts only the idle timer, whose first movement is seconds away, so anything that
  // runs here would be the dropped reaction played late.
  expect(animations()).toEqual([])
  figure.play(reaction)
  expect(animations()).not.toEqual([])
})

it.each(['thinking', 'reading', 'typing', 'navigating', 'prompting'])(
  'repeats only what the compositor can animate while it is %s',
  (word) => {
    const { figure, animations } = draw()
    figure.set(poseOfState(word)!)
    const repeated = animations().filter(
      ({ effect }) => effect!.getTiming().iterations === Number.POSITIVE_INFINITY,
    )
    // A keyframe without its timing fields leaves the names of the animated properties.
    const properties = repeated.flatMap((each) =>
      (each.effect as KeyframeEffect)
        .getKeyframes()
        .flatMap(({ offset, computedOffset, easing, composite, ...animated }) => Object.keys(animated)),
    )
    // Without this, the next check would pass on an empty list.
    expect(properties).not.toEqual([])
    expect(properties.filter((name) => name !== 'transform' && name !== 'opacity')).toEqual([])
  },
)

it('changes its face without any motion when the user prefers reduced motion', () => {
  // The real query `all` matches, so the figure sees reduced motion. It makes its query once, when
  // it is created, so the spy must come before `draw`.
  vi.spyOn(window, 'matchMedia').mockReturnValue(matchMedia('all'))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { figure, animations } = draw()
  figure.set({ expression: EXPRESSION.thinking, talking: true })
  figure.play('celebrate')
  vi.runAllTimers()
  expect(animations()).toEqual([])
  expect(getComputedStyle(figure.svg.querySelector('.dots')!).opacity).toBe('1')
})
