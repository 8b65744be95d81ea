/*
 * Checks that `show` resolves to true or false according to the event that a faked notification
 * emits, first 'show' and then 'failed'.
 */
import { EventEmitter } from 'node:events'
import { expect, it, vi } from 'vitest'

let answer = 'show'
class Notification extends EventEmitter {
  static isSupported = () => true
  show = () => setImmediate(() => this.emit(answer, {}, 'not allowed'))
}
vi.mock('electron', () => ({ Notification }))

it('reports whether the system took the notification', async () => {
  // Keeps the refusal's log line out of the test's output.
  vi.spyOn(console, 'log').mockReturnValueOnce()
  const { show } = (await import('./notifications.ts')).createNotifications()
  const notice = { title: 'Timer', body: 'Done.', onClick() {} }
  expect(await show(notice)).toBe(true)
  answer = 'failed'
  expect(await show(notice)).toBe(false)
})
