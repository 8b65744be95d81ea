/*
 * Checks that one failing listener leaves the others and the emitter undisturbed, and that a
 * listener may unsubscribe while it is being called.
 */
import { expect, test, vi } from 'vitest'
import { createListeners } from './listeners.ts'

test('calls each listener until it unsubscribes, even when another throws', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const doors = createListeners<[door: string]>('[test] doors')
  const heard: string[] = []
  doors.add(() => {
    throw new Error('deaf')
  })
  const leave = doors.add((door) => {
    heard.push(door)
    // Leaving in the middle of an emit must not make the next listener miss "front".
    leave()
  })
  doors.add((door) => heard.push(`also ${door}`))
  doors.emit('front')
  doors.emit('back')
  expect(heard).toEqual(['front', 'also front', 'also back'])
  // Errors are logged in a microtask, so none shows before the await; then there are two, one for
  // each emit.
  expect(logged).not.toHaveBeenCalled()
  await Promise.resolve()
  expect(logged).toHaveBeenCalledTimes(2)
  logged.mockRestore()
})
