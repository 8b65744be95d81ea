/*
 * Builds a completed task record for tests; `more` is spread last, so its fields replace the
 * defaults derived from the id.
 */
import type { BackgroundTask } from '../../../shared/tasks/task.ts'

export const taskRecord = (id: string, more: Partial<BackgroundTask> = {}): BackgroundTask => ({
  id,
  kind: 'agent-task',
  provider: 'jarn',
  projectPath: `/projects/${id}`,
  projectName: id,
  title: id,
  goal: `Do ${id}`,
  status: 'completed',
  summary: '',
  steps: [],
  createdAt: '2026-01-01T00:00:00.000Z',
  updatedAt: '2026-01-01T00:00:00.000Z',
  ...more,
})
