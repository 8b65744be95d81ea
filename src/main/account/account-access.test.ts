import { expect, it, vi } from 'vitest'
import type { MessageBox } from '../../platform/dialogs.ts'
import { createConfirmSwitch, getAuth } from './account-access.ts'

it.each([
  [{ access_token: ' t ', user: { id: ' u ', email: 'ada@example.com' } }, 't', 'ada@example.com'],
  [{ access_token: 't', user: { id: 'u' } }, 't', undefined],
  [{ access_token: ' ', user: { id: 'u' } }, undefined, undefined],
  [{ access_token: 't', user: { id: '' } }, undefined, undefined],
  [null, undefined, undefined],
  [new Error('unreadable'), undefined, undefined],
])('grants access only for a complete session: %j', async (session, accessToken, email) => {
  const getCurrentSession = async () => {
    if (session instanceof Error) throw session
    return session as never
  }
  const access = await getAuth({ getCurrentSession })
  expect(access).toEqual(accessToken ? { accessToken, userId: 'u', ...(email && { email }) } : null)
})

it('names both accounts before a link switches the account', async () => {
  const showMessage = vi.fn(async ({ cancelButton }: MessageBox) => cancelButton!)
  const confirmSwitch = createConfirmSwitch({ dialogs: { showMessage }, siteUrl: 'https://jarn.example/' })
  const [ada, nameless] = [{ id: '1', email: 'ada@example.com' }, { id: '2' }]
  expect(await confirmSwitch(ada, nameless)).toBe(false)
  expect(showMessage).toHaveBeenCalledWith({
    type: 'warning',
    message: 'Sign Jarn in as another Jarn account?',
    detail:
      'Jarn is signed in as ada@example.com. A link from your browser asks to switch to another Jarn account. Only switch if you just signed in to that account on jarn.example yourself.',
    buttons: ['Switch to another Jarn account', 'Stay signed in as ada@example.com'],
    defaultButton: 1,
    cancelButton: 1,
  })
  showMessage.mockResolvedValue(0)
  expect(await confirmSwitch(null, ada)).toBe(true)
  expect(showMessage.mock.lastCall![0].buttons).toEqual(['Sign in as ada@example.com', 'Stay signed out'])
})
