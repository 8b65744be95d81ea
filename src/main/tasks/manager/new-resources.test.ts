import { expect, it } from 'vitest'
import type { TaskResource } from '../../../shared/tasks/task.ts'
import { newResources } from './new-resources.ts'

const START = Date.parse('2026-01-01T10:00:00Z')
const row = (fields: Partial<TaskResource> = {}): TaskResource => ({
  id: 'p1',
  kind: 'process',
  title: 'make',
  status: 'running',
  output: 'Part 1',
  ...fields,
})
const redact = (text: string) => text.replaceAll('hunter22', '***')

it.each([
  ['more output right after a change', [row({ output: 'Part 2' })], 100, false],
  ['more output after ten seconds', [row({ output: 'Part 2' })], 10_000, true],
  ['no change after ten seconds', [row()], 10_000, false],
  ['the end of a process', [row({ status: 'stopped', exitCode: 0 })], 100, true],
  ['a second process', [row(), row({ id: 'p2' })], 100, true],
])('decides whether to publish %s', (_, all, afterMs, isPublished) => {
  const task = { status: 'running' as const, resources: [row()], updatedAt: new Date(START).toISOString() }
  expect(newResources(task, all, redact, START + afterMs)).toEqual(isPublished ? all : undefined)
})

it('publishes the end of a server that a finished task has left running, but not what it prints', () => {
  const task = { status: 'completed' as const, resources: [row()], updatedAt: new Date(START).toISOString() }
  expect(newResources(task, [row({ output: 'Part 2' })], redact, START + 60_000)).toBeUndefined()
  const ended = [row({ status: 'stopped' })]
  expect(newResources(task, ended, redact, START + 60_000)).toEqual(ended)
})

it('lists the running processes and the last eight others, with short titles and without secrets', () => {
  const ended = Array.from({ length: 20 }, (_, n) => row({ id: `e${n}`, status: 'stopped' }))
  const search = row({ id: 'rg', title: `rg hunter22 ${'--iglob !.env '.repeat(100)}` })
  const updatedAt = new Date(START).toISOString()
  const [first, ...others] =
    newResources({ status: 'running', updatedAt }, [search, ...ended], redact, START) ?? []
  expect(first?.title).toMatch(/^rg \*{3} (--iglob !.env )+.*…$/)
  expect(first?.title).toHaveLength(300)
  expect(others.map(({ id }) => id)).toEqual(ended.slice(-8).map(({ id }) => id))
})
