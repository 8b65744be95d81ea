import { expect, it, vi } from 'vitest'
import { reportError } from '../logging/error-reports.ts'
import { createLifecycle } from './lifecycle.ts'

vi.mock('../logging/error-reports.ts', () => ({ reportError: vi.fn() }))

it('starts the areas one at a time, and reports a failed start without skipping the others', async () => {
  const lifecycle = createLifecycle()
  const started: string[] = []
  lifecycle.onStart('slow', () => new Promise(setImmediate).then(() => started.push('slow')))
  lifecycle.onStart('throws', () => {
    throw new Error('no disk')
  })
  lifecycle.onStart('rejects', () => Promise.reject(new Error('no network')))
  lifecycle.onStart('last', () => started.push('last'))
  expect(started).toEqual([])

  await lifecycle.startAreas()
  expect(started).toEqual(['slow', 'last'])
  expect(vi.mocked(reportError).mock.calls).toMatchObject([
    [{ message: 'no disk' }, { data: { installer: 'throws' } }],
    [{ message: 'no network' }, { data: { installer: 'rejects' } }],
  ])
})
