/*
 * Draws the character and keeps it in step with one pose that `set` changes piece by piece. `draw`
 * writes the whole pose onto the SVG as shapes, classes, data attributes and custom properties,
 * while `move` plays short animations over them. Motion depends on `moving`, which is false while
 * the figure is paused or the user prefers reduced motion. `dispose` must come last, or the timer
 * and the media query listener live on.
 */
import type { CharacterArt } from '../../../shared/character/catalog.ts'
import { EXPRESSION, type NotchProperties, type Reaction } from '../../shared/character/messages.ts'
import { figureMarkup } from './drawing.ts'
import { IDLE_MOVEMENTS, type Movement, REACTION_MOVEMENTS } from './movements.ts'
import { OUTFITS } from './outfits.ts'
import { FACES, type FaceName, styleOf, VISEMES } from './shapes.ts'

const IDLE_MOVEMENT_GAP_MS = 3200
/**
 * Twelve mouth shapes spread over 1500 ms, about 136 ms apart. The first and the last are both
 * viseme 0, so the loop has no jump.
 */
const CHATTER = [0, 1, 6, 2, 4, 0, 3, 5, 1, 7, 2, 0].map((viseme) => styleOf(VISEMES[viseme]!))
const CHATTER_MS = 1500

export interface Pose extends NotchProperties {
  /** Shows a prop and moves the eyes to match. */
  activity: '' | 'reading' | 'typing' | 'navigating' | 'prompting'
}

export const RESTING_POSE: Readonly<Pose> = {
  expression: EXPRESSION.neutral,
  viseme: 0,
  level: 0,
  lookX: 0,
  lookY: 0,
  talking: false,
  tracking: false,
  asleep: false,
  attention: false,
  peek: false,
  hungry: false,
  activity: '',
}

export type Figure = ReturnType<typeof createFigure>

/**
 * Hunger wins over sleep, and both over the expression. An expression that matches no name gives
 * the neutral face.
 */
function faceOf({ hungry, asleep, expression }: Pose): FaceName {
  if (hungry) return 'hungry'
  if (asleep) return 'asleep'
  const names = Object.keys(EXPRESSION) as (keyof typeof EXPRESSION)[]
  return names.find((name) => EXPRESSION[name] === expression) ?? 'neutral'
}

/** Draws the character into `parent`, in place of what was there. */
export function createFigure(parent: Element, art: CharacterArt) {
  parent.innerHTML = figureMarkup(OUTFITS[art])
  const svg = parent.querySelector('svg')!
  const [leftEye, rightEye] = svg.querySelectorAll<SVGElement>('.eye')
  const mouth = svg.querySelector<SVGElement>('.mouth')!
  const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)')
  const pose = { ...RESTING_POSE }
  let playing = true
  let chatter: Animation | undefined
  let idleTimer: number | undefined

  const moving = () => playing && !reducedMotion.matches

  function move(movement: Movement): void {
    // An outfit may lack a part, such as the antenna; that step is then skipped.
    for (const { part, keyframes, ms } of movement) svg.querySelector(part)?.animate(keyframes, ms)
  }

  function idleFrom(index: number): void {
    clearTimeout(idleTimer)
    // Past the last movement there is none, and the chain ends. With six movements 3200 ms apart,
    // the last starts after 19.2 seconds.
    const movement = IDLE_MOVEMENTS[index]
    if (!movement || !moving() || pose.asleep) return
    idleTimer = window.setTimeout(() => {
      // A glance would fight with eyes that follow the pointer or a line of text.
      move(pose.tracking || pose.activity ? movement.filter(({ part }) => part !== '.gaze') : movement)
      idleFrom(index + 1)
    }, IDLE_MOVEMENT_GAP_MS)
  }

  function draw(): void {
    const face = faceOf(pose)
    const shapes = FACES[face]
    const talks = pose.talking && !pose.hungry
    Object.assign(leftEye!.style, styleOf(shapes.eye))
    Object.assign(rightEye!.style, styleOf(shapes.rightEye ?? shapes.eye))
    // Without motion, an open mouth still shows that the character speaks.
    Object.assign(mouth.style, styleOf(talks ? VISEMES[pose.viseme || 2]! : shapes.mouth))
    Object.assign(svg.dataset, { face, activity: pose.activity })
    for (const name of ['tracking', 'attention', 'peek'] as const) svg.classList.toggle(name, pose[name])
    svg.classList.toggle('moving', moving())
    for (const name of ['lookX', 'lookY', 'level'] as const) {
      svg.style.setProperty(`--${name}`, String(pose[name] / 100))
    }
    // Viseme 0 names no open mouth, so the mouth chatters. The animation hides the inline shape
    // and must be canceled before another shape can show. `??=` keeps a running one from starting
    // over on each draw.
    if (talks && pose.viseme === 0 && moving()) {
      chatter ??= mouth.animate(CHATTER, { duration: CHATTER_MS, iterations: Number.POSITIVE_INFINITY })
    } else {
      chatter?.cancel()
      chatter = undefined
    }
  }

  function restart(): void {
    if (!moving()) for (const animation of svg.getAnimations({ subtree: true })) animation.cancel()
    // Comes after the canceling: without motion it also drops the reference to the chatter, which
    // `??=` would otherwise keep and not play again.
    draw()
    idleFrom(0)
  }

  reducedMotion.addEventListener('change', restart)
  restart()

  return {
    svg,

    set(change: Partial<Pose>): void {
      const before = faceOf(pose)
      Object.assign(pose, change)
      draw()
      // A look or level that changes many times must not put off the next idle movement, so only a
      // new face starts the series again.
      if (faceOf(pose) !== before) idleFrom(0)
    },

    /** A reaction is dropped while the character is paused. */
    play(reaction: Reaction): void {
      if (moving()) move(REACTION_MOVEMENTS[reaction])
    },

    setPlaying(on: boolean): void {
      if (on === playing) return
      playing = on
      restart()
    },

    dispose(): void {
      clearTimeout(idleTimer)
      reducedMotion.removeEventListener('change', restart)
      svg.remove()
    },
  }
}
