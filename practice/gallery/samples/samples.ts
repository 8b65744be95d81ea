/*
 * Merges the tables of samples into one record, keyed by the name of the sample. A name that
 * occurs in two tables keeps the value of the later one, without an error, so names have to be
 * unique across all of them.
 */
import { ANSWERS } from './answers.ts'
import { CREWS } from './crews.ts'
import { HISTORY } from './history.ts'
import { PAGES } from './pages.ts'
import { PANELS } from './panels.tsx'
import { QUESTIONS } from './questions.ts'
import { RICH_ANSWERS } from './rich/answers.ts'
import { ROADMAP } from './roadmap.ts'
import type { Sample } from './sample.ts'
import { SKILLS } from './skills.ts'
import { STRIPS } from './strips.ts'
import { TASKS } from './tasks.ts'
import { TODAY } from './today.ts'
import { USAGE } from './usage.ts'
import { WORKSPACES } from './workspaces.ts'

export const SAMPLES: Record<string, Sample> = {
  ...STRIPS,
  ...PANELS,
  ...PAGES,
  ...TODAY,
  ...HISTORY,
  ...WORKSPACES,
  ...SKILLS,
  ...ROADMAP,
  ...USAGE,
  ...TASKS,
  ...CREWS,
  ...QUESTIONS,
  ...ANSWERS,
  ...RICH_ANSWERS,
}
