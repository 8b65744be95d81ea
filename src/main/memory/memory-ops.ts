/*
 * Registers the handlers through which pages load, write and delete memory, read and set the
 * user's name, and use the user model. Each one names the group of pages that may call it, tidies
 * the loosely typed arguments and hands the work to the runtime or to a function of the caller.
 * Several turn a failure into an ordinary reply, so that the page gets a value it can handle.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../platform/messages.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import {
  type InstallIdentity,
  type KeptDeletion,
  MEMORY_IPC,
  USER_MODEL_IPC,
  type UserName,
} from '../../shared/ipc/memory.ts'
import { MEMORY_LOCAL_SCOPE } from '../../shared/memory/scope.ts'
import { asObject, numberOr, textOr } from '../../shared/util/json.ts'
import { messageOf } from '../../shared/util/message-of.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { TASK_PAGES, USER_PAGES } from '../ipc/own-pages.ts'
import { isId } from './documents/memory-doc.ts'
import type { MemoryRuntime } from './runtime/memory-runtime.ts'

const USER_NAME_MAX = 80
const fromTask = { callers: TASK_PAGES }

interface MemoryOpsDeps {
  messages: MessageEndpoint
  memory: MemoryRuntime
  installIdentity(): Promise<InstallIdentity>
  userName(): Promise<UserName | null>
  saveUserName(name: string): Promise<void>
  deleteKept(deletion: KeptDeletion): Promise<string[]>
}

const DELETION = z.discriminatedUnion('of', [
  z.object({ of: z.literal('session'), session: z.object({ id: z.string(), askIds: z.array(z.string()) }) }),
  z.object({ of: z.literal('history') }),
  z.object({ of: z.literal('memory') }),
])
/**
 * The same answer serves an invalid id and a failed lookup: nothing is claimed about the slot.
 */
const UNKNOWN_SLOT = { forgotten: false, reconciled: false }

export function registerMemoryOps({ messages, memory, ...deps }: MemoryOpsDeps): void {
  const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.memory)

  handle(MEMORY_IPC.load, fromTask, (_event, enabled) => {
    // Loading just offers the page's switch, which counts if none was set before.
    // MEMORY_IPC.setEnabled replaces it in any case. A value that isn't boolean is ignored by
    // both.
    if (typeof enabled === 'boolean') memory.offerEnabled(enabled)
    return memory.snapshot().catch((error) => {
      console.warn(`[jarn-memory] load failed: ${messageOf(error)}`)
      // `legacyImported` keeps the window from importing into a store that it could not load.
      return { items: [], revision: 0, scope: MEMORY_LOCAL_SCOPE, legacyImported: true }
    })
  })
  handle(MEMORY_IPC.setEnabled, fromTask, (_event, enabled) => {
    if (typeof enabled === 'boolean') memory.setEnabled(enabled)
  })
  // The sender goes along as the writer, so that the announcement of this change can leave its
  // window out.
  handle(MEMORY_IPC.write, fromTask, ({ sender }, input) => memory.write(asObject(input) ?? {}, sender))
  handle(MEMORY_IPC.installIdentity, fromTask, deps.installIdentity)
  // The id is checked before the runtime is asked, as slotState takes a string and the page may
  // send anything.
  handle(MEMORY_IPC.slotState, fromTask, (_event, id) =>
    isId(id) ? memory.slotState(id).catch(() => UNKNOWN_SLOT) : UNKNOWN_SLOT,
  )
  handle('jarn:kept:delete', { ...fromTask, args: [DELETION] }, (_event, deletion) =>
    deps.deleteKept(deletion),
  )
  handle('jarn:userName', { callers: USER_PAGES }, deps.userName)
  handle(
    'jarn:userName:set',
    { callers: USER_PAGES, args: [z.string().max(USER_NAME_MAX)] },
    (_event, name) => deps.saveUserName(name),
  )

  handle(USER_MODEL_IPC.get, fromTask, memory.userModel.get)
  handle(USER_MODEL_IPC.apply, fromTask, (_event, ops, guard) => {
    const { scope, wipedAt } = asObject(guard) ?? {}
    // A missing guard leaves both expectations undefined, so the operations are then not bound to
    // a scope or a wipe.
    const expectation = { expectScope: textOr(scope, undefined), expectWipedAt: numberOr(wipedAt, undefined) }
    return memory.userModel.apply(ops, expectation)
  })
  handle(USER_MODEL_IPC.reflect, fromTask, (_event, body, binding) => {
    const { account, wipedAt } = asObject(binding) ?? {}
    // Unlike in apply, missing fields become an empty account and wipe time 0 here, so the runtime
    // always has something to compare. A rejection reaches the page as a refusal.
    return memory
      .reflect(body, { account: textOr(account, ''), wipedAt: numberOr(wipedAt, 0) })
      .catch(() => ({ status: 'refused' }) as const)
  })
}
