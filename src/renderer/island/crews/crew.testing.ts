/*
 * Makes complete workers and crews for the tests, with any field replaced by the caller.
 */
import type { CrewRun, CrewWorker } from '../../../shared/crews/crew.ts'

/**
 * The ids follow from the label: "Build" gives the id `build` and the task `task-build`, which
 * tests rely on.
 */
export const sampleWorker = (label: string, fields: Partial<CrewWorker> = {}): CrewWorker => ({
  id: label.toLowerCase(),
  label,
  role: 'build',
  surfaces: ['terminal'],
  state: 'running',
  taskId: `task-${label.toLowerCase()}`,
  costUsd: 0.1,
  artifacts: [],
  skipped: [],
  ...fields,
})

/**
 * `updatedAt` is the present, so that an ended crew is not too old for its card.
 */
export const sampleCrew = (fields: Partial<CrewRun> = {}): CrewRun => ({
  id: 'crew',
  goal: 'Compare these three frameworks and build a prototype with the best',
  projectPath: '/Users/ada/code/shop',
  projectName: 'shop',
  status: 'running',
  createdAt: '2026-03-02T11:55:00.000Z',
  updatedAt: new Date().toISOString(),
  source: 'phrase',
  workers: [sampleWorker('Research'), sampleWorker('Build')],
  costUsd: 0.4,
  budgetUsd: 5,
  ...fields,
})
