/*
 * Connects four settings channels to the phone companion, for the caller `island` only. Each of
 * them answers with the companion's status, so the page can redraw from the reply.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../platform/messages.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import '../../shared/ipc/phone.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import type { PhoneCompanion } from './phone-companion.ts'

/** Lets the settings page show and change the link to the phones. */
export function registerPhoneIpc(messages: MessageEndpoint, companion: PhoneCompanion): void {
  const ipc = createDomainIpcShim(messages, IPC_DOMAIN.settings)
  const callers = ['island'] as const
  // The companion's methods don't use `this`, so they can be passed on as they are.
  ipc.handle('jarn:phone:get', { callers }, companion.phoneCompanionStatus)
  ipc.handle('jarn:phone:setEnabled', { callers, args: [z.boolean()] }, (_event, on) =>
    companion.setPhoneCompanionEnabled(on),
  )
  ipc.handle('jarn:phone:newCode', { callers }, companion.newPhoneCompanionCode)
  ipc.handle('jarn:phone:remove', { callers, args: [z.string()] }, (_event, id) => companion.removePhone(id))
}
