/*
 * Forwards three groups of calls under the `memory` domain: the saved memory, the deletion of kept
 * things, and the user model. Each group has its own event, so a page can act on changes without
 * asking again. Nothing is cached here, and the page holds the snapshot or view it last received.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import {
  type KeptDeletion,
  MEMORY_IPC,
  type MemorySnapshot,
  type MemoryWriteInput,
  type PageDeletion,
  type ReflectionBinding,
  USER_MODEL_IPC,
  type UserModelGuard,
  type UserModelView,
} from '../shared/ipc/memory.ts'
import type { UserModelOp } from '../shared/user-model/ops.ts'
import type { IpcClient } from './client.ts'

/** The saved memory and the user model of the current account. */
export function createJarnMemory({ invokeOp, onDomainEvent }: IpcClient) {
  const { memory } = IPC_DOMAIN
  return {
    // The caller supplies the enabled flag with the load itself, so it has to know that flag
    // before it asks for the memory.
    load: (enabled: boolean) => invokeOp(memory, MEMORY_IPC.load, enabled),
    write: (input: MemoryWriteInput) => invokeOp(memory, MEMORY_IPC.write, input),
    setEnabled: (enabled: boolean) => invokeOp(memory, MEMORY_IPC.setEnabled, enabled),
    installIdentity: () => invokeOp(memory, MEMORY_IPC.installIdentity),
    slotState: (id: string) => invokeOp(memory, MEMORY_IPC.slotState, id),
    /** Does not emit for this page's own writes. */
    onChanged: (callback: (snapshot: MemorySnapshot) => void) =>
      onDomainEvent(memory, MEMORY_IPC.changed, callback),

    // What a page sends is a `KeptDeletion`, while `onKeptDeleted` delivers a `PageDeletion`. The
    // two types are not interchangeable.
    deleteKept: (deletion: KeptDeletion) => invokeOp(memory, 'jarn:kept:delete', deletion),
    onKeptDeleted: (callback: (deletion: PageDeletion) => void) =>
      onDomainEvent(memory, 'jarn:kept:deleted', callback),

    userModelGet: () => invokeOp(memory, USER_MODEL_IPC.get),
    // The operations travel as one array in a single call. The guard is optional here, whereas
    // `userModelReflect` requires its binding.
    userModelApply: (ops: UserModelOp[], guard?: UserModelGuard) =>
      invokeOp(memory, USER_MODEL_IPC.apply, ops, guard),
    userModelReflect: (body: object, binding: ReflectionBinding) =>
      invokeOp(memory, USER_MODEL_IPC.reflect, body, binding),
    onUserModelChanged: (callback: (view: UserModelView) => void) =>
      onDomainEvent(memory, USER_MODEL_IPC.changed, callback),
  }
}
