import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { controlOfElement } from '../../../safety/gate/facts/observed.ts'
import { isPoint } from '../toolset/members.ts'
import { scaleModelInputToCapture } from './geometry.ts'
import type { Run } from './run.ts'
import { rowAt } from './sequence/aim.ts'
import { findAxElement } from './targets.ts'

export interface Act {
  name: string
  input: JsonObject
}

/** The row that a click hits in what the model was last shown. */
export function clickedRow({ shown }: Run, { name, input }: Act): GuideElement | null | undefined {
  if (!shown || !name.includes('click')) return undefined
  const { observation, frame } = shown
  const { coordinate } = scaleModelInputToCapture(input, frame)
  return isPoint(coordinate) ? rowAt(observation, coordinate) : findAxElement(observation.elements, input)
}

/** The label of the button, link or row that an act presses. A click into a field presses nothing. */
export function pressedLabel(run: Run, act: Act): string | undefined {
  if (!act.name.includes('click')) return undefined
  const row = clickedRow(run, act)
  return controlOfElement(row)?.in_field ? undefined : row?.label || trimmedText(act.input.label)
}
