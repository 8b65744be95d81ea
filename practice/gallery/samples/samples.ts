import { ANSWERS } from './answers.ts'
import { PANELS } from './panels.tsx'
import { QUESTIONS } from './questions.ts'
import type { Sample } from './sample.ts'
import { STRIPS } from './strips.ts'

export const SAMPLES: Record<string, Sample> = { ...STRIPS, ...PANELS, ...QUESTIONS, ...ANSWERS }
