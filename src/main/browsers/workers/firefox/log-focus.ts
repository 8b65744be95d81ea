import { asObject, textOr } from '../../../../shared/util/json.ts'
import type { BrowserWindow } from '../contract.ts'
import { errorOf, type FirefoxCommand, type FirefoxReply } from './helper.ts'

/** Says in the log when a command has brought Firefox to the front, and which window had its keys when one was refused. */
export function logFocus(
  workerId: string,
  command: FirefoxCommand,
  reply: FirefoxReply,
  { pid, windowId }: Pick<BrowserWindow, 'pid' | 'windowId'>,
): void {
  const [before, after] = [asObject(reply.focusBefore), asObject(reply.focusAfter)]
  const what = `[jarn-user-browser] ${workerId}'s Firefox ${command}`
  if (before && after && before.frontPid !== after.frontPid && after.frontPid === pid)
    console.log(`${what} brought Firefox in front of "${textOr(before.frontName, '')}"`)
  if (!reply.ok && errorOf(reply) === 'keyboard-unproven') {
    const focused = after?.firefoxFocusedWindow
    const seen = focused ? (focused === windowId ? 'this one' : `${focused}, not this one`) : 'none'
    console.log(`${what} refused: Firefox's focused window was ${seen}`)
  }
}
