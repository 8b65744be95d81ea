/*
 * Names the computer-use members and picks the points out of a call's input. `memberPoints`
 * filters with `isPoint`, so a malformed coordinate is dropped without an error.
 */
import type { JsonObject } from '../../../../shared/util/json.ts'

export const COMPUTER_MEMBERS: readonly string[] = [
  'screenshot',
  'zoom',
  'cursor_position',
  'left_click',
  'right_click',
  'middle_click',
  'double_click',
  'triple_click',
  'mouse_move',
  'left_mouse_down',
  'left_mouse_up',
  'left_click_drag',
  'scroll',
  'type',
  'key',
  'hold_key',
  'wait',
]

/** The members that send no input. */
export const OBSERVE_MEMBERS: readonly string[] = ['screenshot', 'zoom', 'cursor_position', 'wait']

export type Point = [x: number, y: number]

/**
 * `Number.isFinite` converts nothing, so the string "5" fails, as NaN does.
 */
export const isNumberList = (value: unknown, length: number): value is number[] =>
  Array.isArray(value) && value.length === length && value.every(Number.isFinite)

export const isPoint = (value: unknown): value is Point => isNumberList(value, 2)

/** The screenshot points that a call acts at. */
export function memberPoints(member: string, input: JsonObject): Point[] {
  // A drag gives its start before its end. For other members the first entry is `false`, which the
  // filter removes.
  return [member === 'left_click_drag' && input.start_coordinate, input.coordinate].filter(isPoint)
}
