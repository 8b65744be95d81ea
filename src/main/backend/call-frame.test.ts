/*
 * Checks the headers for callers without a usable token (no getter, an empty token, a failing
 * getter) and for a signed-in one.
 */
import { expect, it } from 'vitest'
import { edgeAuthHeaders, setClientAppVersion } from './call-frame.ts'

it('sends the caller’s identity and version when they are known', async () => {
  const asNobody = { apikey: 'public', Authorization: 'Bearer public' }
  expect(await edgeAuthHeaders('public')).toEqual(asNobody)
  expect(await edgeAuthHeaders('public', async () => '')).toEqual(asNobody)
  expect(await edgeAuthHeaders('public', () => Promise.reject(new Error('EIO')))).toEqual(asNobody)
  // The version is module state and stays set, so the cases without it must come first.
  setClientAppVersion('1.2.3')
  expect(await edgeAuthHeaders('public', async () => 'token')).toEqual({
    apikey: 'public',
    Authorization: 'Bearer token',
    'x-jarn-client-version': '1.2.3',
  })
})
