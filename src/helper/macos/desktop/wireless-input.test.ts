import { expect, test } from 'vitest'
import { createDesk } from '../stand-in/desk.testing.ts'
import { createAudioObjects } from './audio-objects.ts'
import { isInputWireless } from './wireless-input.ts'

test.each([
  ['blue', true],
  ['blea', true],
  ['usb ', false],
  ['', undefined],
])('a microphone with the connection "%s" is wireless: %s', (connection, expected) => {
  const { system, state } = createDesk([])
  state.microphoneConnection = connection
  expect(isInputWireless(createAudioObjects(system))).toBe(expected)
})
