import { expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { lookupInstallAttribution, sanitizeAttribution, storedAttributionId } from './attribution.ts'
import { configOf, createTestStorage } from './client.testing.ts'

const service = serviceForTests()

it.each([
  [['poster'], undefined],
  [{ utm_source: '  ', utm_term: 5, ph_did: 'a b', other: 'x' }, undefined],
  [
    { utm_source: ' poster ', ph_did: 'visitor-1' },
    { utm_source: 'poster', ph_did: 'visitor-1' },
  ],
  [{ utm_source: 'x'.repeat(1000) }, { utm_source: 'x'.repeat(200) }],
])('keeps only the known fields of %j', (input, kept) => {
  expect(sanitizeAttribution(input)).toEqual(kept)
})

it('retries until it gets an answer, and never asks again after that', async () => {
  await service.call('/site?utm_source=poster&ph_did=visitor-1')
  const deps = {
    config: configOf(service.port),
    storage: createTestStorage(),
    signedIn: async () => false,
    setAttribution: vi.fn(),
    setWebDistinctId: vi.fn(),
  }
  await service.control.begin({ path: '/functions/v1/desktop-install-attribution', answer: 500, times: 1 })
  expect(await lookupInstallAttribution(deps)).toBe('failed')
  expect(await lookupInstallAttribution(deps)).toBe('found')
  expect(await lookupInstallAttribution(deps)).toBe('already_done')
  expect(deps.setAttribution.mock.calls).toEqual([[{ utm_source: 'poster' }]])
  expect(deps.setWebDistinctId.mock.calls).toEqual([['visitor-1']])
  expect(await storedAttributionId(deps.storage)).toMatch(/^[\da-f-]{36}$/)

  const next = { ...deps, storage: createTestStorage() }
  expect(await lookupInstallAttribution(next)).toBe('none')
  const signedIn = { ...deps, storage: createTestStorage(), signedIn: () => Promise.reject(new Error()) }
  expect(await lookupInstallAttribution(signedIn)).toBe('signed_in')
  expect(await lookupInstallAttribution({ ...signedIn, signedIn: async () => false })).toBe('already_done')
  expect(await service.control.requests()).toHaveLength(4)
})
