/*
 * Checks that an 'error' event from a forked script ends as one warning and not as an exception.
 */
import { EventEmitter } from 'node:events'
import { expect, it, onTestFinished, vi } from 'vitest'

const fork = () => new EventEmitter()
vi.mock('electron', () => ({ app: {}, shell: {}, utilityProcess: { fork } }))

it('does not throw when a script crashes', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValueOnce()
  // Plain Node lacks this method of Electron's, and `createOperatingSystem` calls it at once.
  Object.assign(process, { getSystemVersion: () => '' })
  onTestFinished(() => void Reflect.deleteProperty(process, 'getSystemVersion'))
  const { startScript } = (await import('./operating-system.ts')).createOperatingSystem()
  const script = startScript('service', {}) as unknown as EventEmitter
  script.emit('error', 'FatalError', 'v8')
  expect(warn).toHaveBeenCalledOnce()
})
