/*
 * Checks how the sharing choice is read: unset means on, while a stored `false` or a failing read
 * means off. `onStart` does nothing here, so no handlers are registered.
 */
import { expect, it } from 'vitest'
import { installSharing } from './install.ts'

it.each([
  ['was never made', 'on', () => undefined],
  ['is off', 'off', () => false],
  [
    'cannot be read',
    'off',
    () => {
      throw new Error('EACCES')
    },
  ],
])('when the choice %s, sharing is %s', (_state, expected, get) => {
  const { sharingEnabled } = installSharing({
    storage: { settings: { get, mayHaveLost: () => false } },
    lifecycle: { onStart() {} },
  } as unknown as Parameters<typeof installSharing>[0])
  expect(sharingEnabled() ? 'on' : 'off').toBe(expected)
})
