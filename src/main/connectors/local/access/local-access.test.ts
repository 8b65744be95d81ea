/*
 * Runs LocalAccess against fakes for the helper, the settings page and the return to the app. One
 * variable in setUp holds the current access; a request or turnOn changes it, and the tests
 * compare the answer of allow with the grants announced through send.
 */
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { LocalAccess, type LocalAccessDeps } from './local-access.ts'

/**
 * Without afterPrompt a request changes nothing, so setUp('denied') stays denied until turnOn.
 */
function setUp(access: string, afterPrompt = access) {
  let word = access
  let comeBack = () => {}
  const send = vi.fn()
  const openSettings = vi.fn(async () => true)
  const deps: LocalAccessDeps = {
    send,
    openSettings,
    async helper(op) {
      if (op === 'request') word = afterPrompt
      return { ok: true, calendar: word, contacts: word }
    },
    watchPrompt: (_name, request) => request,
    messagesRead: () => ({ enabled: false }),
    setMessagesRead: async (on) => ({ enabled: on }),
    // Keeps the callback so that turnOn can play the user coming back to the app; before it is
    // registered, comeBack does nothing.
    onAppActive(callback) {
      comeBack = callback
      return () => {}
    },
  }
  const turnOn = () => {
    word = 'granted'
    comeBack()
  }
  return { access: new LocalAccess(deps), send, openSettings, turnOn }
}

it.each([
  ['granted', 'granted', { ok: true, state: 'granted' }],
  ['not-determined', 'granted', { ok: true, state: 'granted' }],
  ['not-determined', 'denied', { ok: false, state: 'denied', error: 'Calendar access stayed off.' }],
])('with access %s and then %s, answers %o', async (before, after, expected) => {
  const { access, send, openSettings } = setUp(before, after)
  expect(await access.allow('calendar')).toEqual(expected)
  // A grant is announced once and a refusal not at all. Even after a no to the prompt, settings
  // stay closed.
  expect(send.mock.calls).toEqual(expected.ok ? [[{ source: 'calendar' }]] : [])
  expect(openSettings).not.toHaveBeenCalled()
})

it('opens the pane of a refused access, and goes on once its switch is on', async () => {
  const { access, send, openSettings, turnOn } = setUp('denied')
  // Here ok means that the settings page opened, not that access was given: the state is still
  // denied and nothing is sent yet.
  expect(await access.allow('contacts')).toEqual({ ok: true, state: 'denied', openedSettings: true })
  expect(openSettings).toHaveBeenCalledWith(expect.stringContaining('Privacy_Contacts'))
  expect([send.mock.calls.length, access.watching('contacts')]).toEqual([0, true])
  turnOn()
  // The announcement follows turnOn asynchronously, so the test waits for it before it checks that
  // the watch has ended.
  await soon(() => send.mock.calls).toEqual([[{ source: 'contacts' }]])
  expect(access.watching('contacts')).toBe(false)
})

it('turns on the reading of messages, and refuses what is no source', async () => {
  const { access, send } = setUp('denied')
  expect(await access.allow('messages_read')).toEqual({ ok: true, state: 'granted' })
  expect(await access.allow('photos')).toMatchObject({ ok: false, error: expect.stringContaining('closed') })
  // The one call belongs to messages_read; the unknown source announces nothing.
  expect(send).toHaveBeenCalledTimes(1)
})
