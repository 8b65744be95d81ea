/*
 * Checks which backend addresses get an endpoint, with null for a refusal, and which function
 * serves the loop's paths.
 */
import { expect, it } from 'vitest'
import { edgeEndpoint, resolveEdgeFn } from './function-address.ts'

// `tts` is no loop path, so a setting in the process's own environment can't change these
// addresses.
it.each([
  ['http://127.0.0.1:47810', 'http://127.0.0.1:47810/functions/v1/tts'],
  ['http://[::1]:8000/', 'http://[::1]:8000/functions/v1/tts'],
  ['https://abcdefgh.supabase.co', 'https://abcdefgh.supabase.co/functions/v1/tts'],
  ['https://localhost', null],
  ['http://abcdefgh.supabase.co', null],
  ['https://abcdefgh.supabase.co:8443', null],
  ['https://abcdefgh.supabase.co.example.com', null],
  ['http://192.168.1.5:47810', null],
  ['http://user@127.0.0.1', null],
  ['http://127.0.0.1/path', null],
  ['http://127.0.0.1/?query', null],
  ['http://127.0.0.1/#part', null],
  ['', null],
])('sends a token to %j only when it is an allowed backend', (supabaseUrl, address) => {
  expect(edgeEndpoint(supabaseUrl, 'tts')).toBe(address)
})

// Only the one known setting, after trimming, selects the other function. 'another' falls back to
// `desktop-loop`, and a name without a path stays as it is.
it.each([
  ['desktop-loop/learn', ' desktop-intent-next ', 'desktop-intent-next/learn'],
  ['desktop-intent-next/loop', undefined, 'desktop-loop/loop'],
  ['desktop-intent-next/loop', 'another', 'desktop-loop/loop'],
  ['desktop-intent-next', 'desktop-intent-next', 'desktop-intent-next'],
])('calls %s with the setting %j at %s', (fn, setting, called) => {
  expect(resolveEdgeFn(fn, { JARN_LOOP_FN: setting })).toBe(called)
})
