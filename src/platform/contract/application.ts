/*
 * Checks the process list, the Dock icon and the single-instance lock on a real platform. The
 * lock's check starts this same program again with an extra argument, and `isSecondInstance` takes
 * over in that process.
 */
import { deepEqual, equal, ok } from 'node:assert/strict'
import { once } from 'node:events'
import type { Platform } from '../platform.ts'
import { type Check, event, until } from './check.ts'

const SECOND = '--second-instance'

/** Runs in the second process of the instance lock's check, in place of the suite. */
export function isSecondInstance({ application }: Platform): boolean {
  if (!process.argv.includes(SECOND)) return false
  // Exit code 0 means that the lock was refused, as the check expects; 1 means that it was wrongly
  // granted.
  application.exit(application.requestSingleInstanceLock({ name: 'second', list: [1] }) ? 1 : 0)
  return true
}

export const applicationChecks: Check[] = [
  {
    name: 'the main process is listed with its CPU and memory use',
    async run({ platform: { application } }) {
      const main = application.processUse().find(({ pid }) => pid === process.pid)
      ok(main && main.cpuPercent >= 0 && main.workingSetKb > 10_000, JSON.stringify(main))
    },
  },
  {
    name: 'the application is in the Dock only while it asks for it',
    async run({ platform: { application } }) {
      const { dockIcon } = application
      if (!dockIcon) return 'this system has no Dock'
      equal(dockIcon.isVisible(), false)
      await dockIcon.show()
      equal(dockIcon.isVisible(), true)
      dockIcon.hide()
      // `hide` returns nothing to await, so the check polls until the icon is gone.
      await until('the icon has left the Dock', async () => !dockIcon.isVisible())
      return undefined
    },
  },
  {
    name: 'a second instance is refused and heard of',
    async run({ platform: { application, os } }) {
      equal(application.requestSingleInstanceLock({ name: 'first' }), true)
      // Subscribed before the second process starts, so that its event can't be missed.
      const refused = event('the second instance is refused', (listener: (...args: unknown[]) => void) =>
        application.on('second-instance', listener),
      )
      // Repeats this process's Node options, script and arguments, then adds the marker.
      const command = [...process.execArgv, ...process.argv.slice(1), SECOND]
      const second = os.spawn(process.execPath, command, { stdio: 'inherit' })
      deepEqual(await once(second, 'exit'), [0, null])
      const [argv, identity] = await refused
      equal((argv as string[]).includes(SECOND), true)
      deepEqual(identity, { name: 'second', list: [1] })
    },
  },
]
