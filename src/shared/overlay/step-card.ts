import { type Frame, grown, liesInside, type Point } from '../desktop/frame.ts'
import { clamp } from '../util/clamp.ts'
import { ellipsize, trimmedText } from '../util/cut-text.ts'
import { asObject, numberOr, textOr } from '../util/json.ts'

const INSET = 8
const GAP = 12

export const COACH_ACTIONS = ['back', 'next', 'close'] as const
export type CoachAction = (typeof COACH_ACTIONS)[number]

/** One step of a tour or a walkthrough, as the overlay shows it. */
export interface CoachStepCard {
  step: number
  total?: number
  title?: string
  mode?: 'tour' | 'walk'
  canBack?: true
  text: string
  /** The card is placed beside the ring of the step's target. */
  ring: boolean
}

const stepNumber = (value: number) => clamp(Math.round(value), 1, 99)

/** Returns null for anything but an object. */
export function cleanStepCard(state: unknown): CoachStepCard | null {
  const given = asObject(state)
  if (!given) return null
  const { mode } = given
  const total = numberOr(given.total, 0)
  const title = trimmedText(given.title, 80)
  return {
    step: stepNumber(Number(given.step) || 1),
    ...(total >= 1 && { total: stepNumber(total) }),
    ...(title && { title }),
    ...((mode === 'tour' || mode === 'walk') && { mode }),
    ...(given.canBack === true && { canBack: true }),
    text: ellipsize(textOr(given.text, ''), 320),
    ring: given.ring === true,
  }
}

/** Returns the card's top-left corner: right of the target, else left, below or above. Null when none fits. */
export function placeCardBeside(target: Frame, display: Frame, w = 260, h = 140, gap = GAP): Point | null {
  const room = grown(display, -INSET)
  const x = clamp(target.x, room.x, room.x + room.w - w)
  const y = clamp(target.y, room.y, room.y + room.h - h)
  const places = [
    { x: target.x + target.w + gap, y },
    { x: target.x - w - gap, y },
    { x, y: target.y + target.h + gap },
    { x, y: target.y - h - gap },
  ]
  return places.find((place) => liesInside({ ...place, w, h }, room)) ?? null
}
