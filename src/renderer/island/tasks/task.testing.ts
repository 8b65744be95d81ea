/*
 * Builds tasks and steps for the tests from fixed defaults; the given fields are spread last and
 * win over them, so a test names just what matters to it.
 */
import type { BackgroundTask, BackgroundTaskStep } from '../../../shared/tasks/task.ts'

/** A running task of Jarn's own worker. */
export const sampleTask = (fields: Partial<BackgroundTask> = {}): BackgroundTask => ({
  id: 'task',
  kind: 'agent-task',
  provider: 'jarn',
  projectPath: '/Users/ada/code/shop',
  projectName: 'shop',
  title: 'Fix the failing test',
  goal: 'Fix the failing test',
  status: 'running',
  summary: 'Starting',
  steps: [],
  createdAt: '2026-03-02T11:55:00.000Z',
  updatedAt: '2026-03-02T11:59:00.000Z',
  ...fields,
})

export const sampleStep = (
  label: string,
  command: string,
  fields: Partial<BackgroundTaskStep> = {},
): BackgroundTaskStep => ({ label, command, status: 'completed', output: '', exitCode: null, ...fields })
