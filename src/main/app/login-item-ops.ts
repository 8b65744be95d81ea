/*
 * Lets the island page read and change the start-at-login setting, and keeps the tray's copy of
 * the switch in step.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../platform/messages.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import type { LoginItem } from './login-item.ts'

interface LoginItemOpsDeps {
  messages: MessageEndpoint
  loginItem: Pick<LoginItem, 'available' | 'getOpenAtLogin' | 'setOpenAtLogin'>
  /** The tray's menu has the same switch. */
  redrawTray(): void
}

export function registerLoginItemOps({ messages, loginItem, redrawTray }: LoginItemOpsDeps): void {
  const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.settings)
  const state = () => ({ openAtLogin: loginItem.getOpenAtLogin(), available: loginItem.available() })

  handle('jarn:loginItem:get', { callers: ['island'] }, state)
  handle('jarn:loginItem:set', { callers: ['island'], args: [z.boolean()] }, (_event, on) => {
    // Set first, then redraw: the tray row takes its check mark from the stored value when it is
    // built. The answer is read back afterwards, not echoed from the request.
    loginItem.setOpenAtLogin(on)
    redrawTray()
    return state()
  })
}
