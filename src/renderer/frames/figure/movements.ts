/*
 * Describes the character's movements as plain data that `createFigure` hands to the Web
 * Animations API. The steps of one movement start together, each on its own part and for its own
 * time: in `hop` the body is done after 520 ms and the antenna after 800.
 */
import type { Reaction } from '../../shared/character/messages.ts'
import { CHEWING, styleOf } from './shapes.ts'

/** One animation of one part of the drawing. It ends where it began. */
interface Step {
  part: '.body' | '.eyes' | '.gaze' | '.mouth' | '.antenna'
  ms: number
  keyframes: Keyframe[]
}

export type Movement = Step[]

/**
 * Puts `none` at both ends, so a part leaves from rest and returns to it. The keyframes are spread
 * evenly: `BLINK`, with one transform, is at its narrowest after 95 of 190 ms.
 */
const moves = (part: Step['part'], ms: number, ...transforms: string[]): Step => ({
  part,
  ms,
  keyframes: ['none', ...transforms, 'none'].map((transform) => ({ transform, easing: 'ease-in-out' })),
})

const wobble = (ms: number) =>
  moves('.antenna', ms, 'rotate(-16deg)', 'rotate(13deg)', 'rotate(-8deg)', 'rotate(4deg)')

const CROUCH = 'scale(1.08, 0.88)'
/**
 * A positive height goes up, as y grows downwards: `jump(8, -9)` rises 8 px and leans 9 degrees to
 * the left.
 */
const jump = (height: number, degrees = 0) =>
  `translateY(${-height}px) rotate(${degrees}deg) scale(0.96, 1.05)`

export const REACTION_MOVEMENTS: Readonly<Record<Reaction, Movement>> = {
  hop: [moves('.body', 520, CROUCH, jump(8), 'scale(1.05, 0.93)'), wobble(800)],
  nod: [
    moves('.body', 640, 'scale(1.02, 0.94)', 'none', 'scale(1.02, 0.94)'),
    moves('.gaze', 640, 'translateY(5px)', 'translateY(-1px)', 'translateY(5px)'),
  ],
  shake: [
    moves('.body', 620, 'rotate(-6deg)', 'rotate(6deg)', 'rotate(-5deg)', 'rotate(3deg)'),
    moves('.gaze', 620, 'translateX(-5px)', 'translateX(5px)', 'translateX(-4px)', 'translateX(2px)'),
    wobble(800),
  ],
  celebrate: [moves('.body', 1100, CROUCH, jump(8, -9), CROUCH, jump(8, 9), CROUCH), wobble(1300)],
  flinch: [
    moves('.body', 440, 'translateY(3px) scale(0.88, 0.84)', 'scale(0.94, 0.92) rotate(3deg)'),
    moves('.eyes', 440, 'scaleY(0.15)', 'scaleY(0.15)'),
  ],
  eat: [
    { part: '.mouth', ms: 900, keyframes: CHEWING.map(styleOf) },
    moves('.body', 900, 'scale(1.12, 0.94)', 'scale(1, 1.02)', 'scale(1.08, 0.95)', 'scale(1, 1.02)'),
  ],
}

const BLINK = moves('.eyes', 190, 'scaleY(0.08)')
/**
 * The same place three times makes the eyes stay there: they arrive after 425 ms and leave at
 * 1275.
 */
const glance = (x: number) => moves('.gaze', 1700, ...Array<string>(3).fill(`translate(${x}px, -1px)`))

/** What the character does by itself after a change, one movement every few seconds. Then it holds still. */
export const IDLE_MOVEMENTS: readonly Movement[] = [
  [BLINK],
  [moves('.body', 2000, 'translateY(-2.5px)'), BLINK],
  [glance(-4)],
  [BLINK],
  [glance(4), wobble(1100)],
  [moves('.body', 2400, 'scale(1.02, 0.97)'), BLINK],
]
