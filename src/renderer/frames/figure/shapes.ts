import type { EXPRESSION } from '../../shared/character/messages.ts'

/**
 * An eye or a mouth: two curves between the same two corners. The upper one bulges by `up` and the lower one by
 * `down`; a negative value bends a curve the other way. All shapes have the same commands, so the browser can
 * morph one into another.
 */
type Shape = readonly [halfWidth: number, up: number, down: number, tiltDegrees?: number]

interface FaceShapes {
  eye: Shape
  /** For a face whose eyes differ. */
  rightEye?: Shape
  mouth: Shape
}

export type FaceName = keyof typeof EXPRESSION | 'asleep' | 'hungry'

export const FACES: Readonly<Record<FaceName, FaceShapes>> = {
  neutral: { eye: [3.3, 7.4, 7.4], mouth: [4.6, -3.4, 4.2] },
  listening: { eye: [4.4, 8.8, 8.8], mouth: [1.8, 1.2, 2.6] },
  thinking: { eye: [3.3, 6.6, 6.6], rightEye: [3.6, 3.4, 5], mouth: [3, 0, 0.2, -12] },
  working: { eye: [3.9, 3.4, 7.6, 7], mouth: [3.8, -2.4, 3] },
  asking: { eye: [3.2, 6.2, 6.2], rightEye: [4.2, 8.8, 8.4], mouth: [2, 2.6, 3] },
  happy: { eye: [5, 7.6, -5.6], mouth: [6, 0.4, 8.4] },
  sad: { eye: [4.2, 1, 7.4, -20], mouth: [4.4, 3.2, -2.6] },
  asleep: { eye: [4.6, -3.6, 4.2], mouth: [1.5, 0.6, 2.2] },
  hungry: { eye: [4.2, 8, 6], mouth: [8, 4.5, 9] },
}

/** Rest, "ah", "eh", "ee", "oh", "oo", closed lips, "f". */
export const VISEMES: readonly Shape[] = [
  [4.2, -1, 3],
  [4.8, 2.6, 8.4],
  [5.6, 1, 5.6],
  [6.8, 0, 3.2],
  [3.4, 4, 6.6],
  [2, 2.2, 3.6],
  [4.4, 0, 0.2],
  [4.8, 1.8, 1],
]

export const CHEWING: readonly Shape[] = [
  FACES.hungry.mouth,
  [5, 0, 1],
  [4, 2, 5],
  [5, 0, 1],
  [4, 2, 5],
  [5, -2, 3],
]

export const styleOf = ([width, up, down, tilt = 0]: Shape) => ({
  d: `path("M${-width} 0C${-width} ${-up} ${width} ${-up} ${width} 0C${width} ${down} ${-width} ${down} ${-width} 0Z")`,
  rotate: `${tilt}deg`,
})
