import { ATLAS_CAPS } from '../../../../shared/atlas/caps.ts'

/** The longest texts and lists that are taken from a page. The validators of the atlas allow no more. */
export const CAPS = {
  summary: 300,
  invoke: 500,
  label: 60,
  labels: 12,
  step: ATLAS_CAPS.topicStep,
  steps: ATLAS_CAPS.topicSteps,
  goal: 80,
} as const
