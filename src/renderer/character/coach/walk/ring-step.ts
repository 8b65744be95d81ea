import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { ComputerObservation } from '../../../../shared/ipc/computer-acts.ts'
import { anchorOfElement } from '../../../../shared/overlay/highlight/anchors.ts'
import { visibleBounds } from '../../../../shared/overlay/highlight/rects.ts'
import { namedControl } from '../named-control.ts'
import { ringNamed, ringRect } from '../ring.ts'
import type { CoachRun } from '../run.ts'
import type { CoachStep } from '../steps/step.ts'
import {
  coachTextTarget,
  coveredByOther,
  findMatchingElement,
  resolveTargetRect,
  snapsToControl,
} from '../steps/target.ts'

/** The screen may have moved while the backend wrote the step. */
async function ringElement(run: CoachRun, seen: GuideElement): Promise<boolean> {
  const fresh = await run.jarn.axDigest().catch(() => null)
  const element = (fresh?.ok && findMatchingElement(seen, fresh.elements)) || seen
  const rect = visibleBounds(element)
  return rect !== null && ringRect(run, rect, anchorOfElement(element))
}

/** A model miscounts at times. When the label names another control than the index, the label decides. */
function elementOf({ targetIndex, targetLabel = '' }: CoachStep, elements: readonly GuideElement[] = []) {
  const element = elements.find(({ index }) => index === targetIndex)
  const isOther = element && coveredByOther(targetLabel, element.label)
  return (isOther && namedControl({ text: targetLabel }, elements)) || element
}

/** Rings the step's element, else its region, else its text. Resolves to whether a ring is up. */
export async function ringStep(
  run: CoachRun,
  step: CoachStep,
  screen: ComputerObservation,
): Promise<boolean> {
  const element = elementOf(step, screen.elements)
  const rect = resolveTargetRect(step, screen)
  if (rect && element) {
    if (await ringElement(run, element)) return true
  } else if (rect) {
    const label = step.targetLabel ?? ''
    const { hitRect, hitLabel = '' } = (await run.jarn.verifyTarget(rect, label).catch(() => null)) ?? {}
    const control = hitRect && snapsToControl(rect, hitRect) ? hitRect : null
    // A region is a guess. When another control lies there, the text is the better lead.
    if (!(control && coveredByOther(label, hitLabel)) && (await ringRect(run, control ?? rect))) return true
  }
  const isAimed = step.targetLabel || step.action === 'click' || step.action === 'point'
  const text = isAimed ? coachTextTarget(step) : null
  return text !== null && ringNamed(run, { text })
}
