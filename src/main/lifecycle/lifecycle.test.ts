/*
 * Checks that registered areas start and follow account changes in a set order, and that a failing
 * one doesn't hold up the rest. Areas register callbacks first, and nothing runs until the test
 * calls the runner. The data folder need not exist, because these cases never touch the disk.
 */
import { expect, it, vi } from 'vitest'
import { reportError } from '../logging/error-reports.ts'
import { createLifecycle } from './lifecycle.ts'

vi.mock('../logging/error-reports.ts', () => ({ reportError: vi.fn() }))

it('starts the areas one at a time, and reports a failed start without skipping the others', async () => {
  const lifecycle = createLifecycle('/nowhere')
  const started: string[] = []
  lifecycle.onStart('slow', () => new Promise(setImmediate).then(() => started.push('slow')))
  lifecycle.onStart('throws', () => {
    throw new Error('no disk')
  })
  lifecycle.onStart('rejects', () => Promise.reject(new Error('no network')))
  lifecycle.onStart('last', () => started.push('last'))
  expect(started).toEqual([])

  await lifecycle.startAreas()
  // 'slow' finishes a turn later but still comes first, so its promise was awaited before the next
  // start. A thrown error and a rejected promise are reported alike.
  expect(started).toEqual(['slow', 'last'])
  expect(vi.mocked(reportError).mock.calls).toMatchObject([
    [{ message: 'no disk' }, { data: { installer: 'throws' } }],
    [{ message: 'no network' }, { data: { installer: 'rejects' } }],
  ])
})

it('follows an account change in the fixed order, even when a step fails', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const lifecycle = createLifecycle('/nowhere')
  const steps: string[] = []
  lifecycle.onAccountChange('menus', (signedIn) => steps.push(`menus ${signedIn}`))
  lifecycle.onAccountChange('memory', () => {
    throw new Error('no disk')
  })
  lifecycle.onAccountChange('agent', (signedIn) => steps.push(`agent ${signedIn}`))
  lifecycle.changeAccount(false)
  // 'agent' registered last but runs first, because the fixed table decides. 'memory' fails
  // between the two, and 'menus' still gets its turn.
  expect(steps).toEqual(['agent false', 'menus false'])
  warn.mockRestore()
})

it('refuses a second owner of an account step, and says what to do', () => {
  const lifecycle = createLifecycle('/nowhere')
  lifecycle.onAccountChange('memory', () => {})
  expect(() => lifecycle.onAccountChange('memory', () => {})).toThrow(
    'Two areas follow an account change as "memory". Give each its own row in ACCOUNT_CHANGE_ORDER',
  )
})
