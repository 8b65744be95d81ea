import type { MemoryItem } from '../memory/item.ts'
import type { SyncHealth } from '../memory/sync-health.ts'
import type { UserModel } from '../user-model/fold.ts'
import type { UserModelOp } from '../user-model/ops.ts'

export const MEMORY_IPC = {
  load: 'jarn:memory:load',
  write: 'jarn:memory:write',
  changed: 'jarn:memory:changed',
  setEnabled: 'jarn:memory:setEnabled',
  installIdentity: 'jarn:memory:installIdentity',
  slotState: 'jarn:memory:slotState',
} as const

export const USER_MODEL_IPC = {
  get: 'jarn:userModel:get',
  apply: 'jarn:userModel:apply',
  changed: 'jarn:userModel:changed',
  reflect: 'jarn:userModel:reflect',
} as const

export interface MemorySnapshot {
  /** As stored: only their ids have been checked. */
  items: MemoryItem[]
  /** Grows with every change within one scope. */
  revision: number
  scope: string
  /** Whether the memory that older versions kept in page storage has been imported. */
  legacyImported: boolean
  /** The time of the last wipe on any machine; absent when there was none. */
  wipedAt?: number
  /** Absent while signed out. */
  sync?: SyncHealth
}

export interface MemoryWriteInput {
  /** Stored items that are not listed stay. */
  items?: MemoryItem[]
  forgotten?: string[]
  /** By item id. Only the listed fields of such an item are written. */
  changedFields?: Record<string, string[]>
  /** The write is refused when the current scope is another one. */
  scope?: string
  /** Wipes the scope's memory. */
  purge?: boolean
  /** The items come from page storage. */
  legacy?: boolean
}

export interface MemoryWriteReply {
  /** True once the write is on disk. */
  ok: boolean
  revision: number
  /** The store's whole list, when it differs from the one that was sent. */
  items?: MemoryItem[]
}

/** A member is "" when it is unknown. */
export interface InstallIdentity {
  deviceId: string
  homeDir: string
}

export interface SlotState {
  forgotten: boolean
  /** A sync pass has completed, so a forget on another machine would be known. */
  reconciled: boolean
}

export interface UserModelView extends UserModel {
  scope: string
}

/** What the ops were decided under. They are refused when either has changed. */
export interface UserModelGuard {
  scope?: string
  wipedAt?: number
}

export interface ReflectionBinding {
  account: string
  wipedAt: number
}

export type ReflectionReply = { status: 'refused' } | { status: 'sent'; httpStatus: number; body: unknown }

/** One session of the history, which the user deletes. */
export interface DeletedSession {
  id: string
  askIds: string[]
}

export interface ForgottenNote {
  id: string
  text: string
}

/** What the user deletes by a button. */
export type KeptDeletion = { of: 'session'; session: DeletedSession } | { of: 'history' } | { of: 'memory' }

/** What the user has had deleted. The pages follow in their own stores. */
export type PageDeletion = KeptDeletion | { of: 'notes'; notes: ForgottenNote[] }

export interface UserName {
  name: string
  userId: string
  source: 'typed' | 'sign-in'
}

declare module './ipc.ts' {
  interface MemoryOps {
    /** The first window's memory switch becomes the main process's. */
    [MEMORY_IPC.load]: (enabled: boolean) => MemorySnapshot
    [MEMORY_IPC.write]: (input: MemoryWriteInput) => MemoryWriteReply
    [MEMORY_IPC.setEnabled]: (enabled: boolean) => void
    [MEMORY_IPC.installIdentity]: () => InstallIdentity
    [MEMORY_IPC.slotState]: (id: string) => SlotState
    [USER_MODEL_IPC.get]: () => UserModelView
    [USER_MODEL_IPC.apply]: (ops: UserModelOp[], guard?: UserModelGuard) => UserModelView
    /** Every turn of the body's `thread` needs its time in `at`. */
    [USER_MODEL_IPC.reflect]: (body: object, binding: ReflectionBinding) => ReflectionReply
    /** Deletes it from every store but the memory itself. Returns what could not be deleted, in the user's words. */
    'jarn:kept:delete': (deletion: KeptDeletion) => string[]
    /** Null when signed out or when no name is known. */
    'jarn:userName': () => UserName | null
    /** Saves the name that the user goes by, which replaces that of the sign-in. */
    'jarn:userName:set': (name: string) => void
    /** The names of the user's projects, sites and apps, the most used first. */
    'jarn:world:names': () => string[]
    /** The folders of the user's projects, the most used first. */
    'jarn:world:projects': () => { projectName: string; projectPath: string }[]
  }
  interface MemoryEvents {
    [MEMORY_IPC.changed]: (snapshot: MemorySnapshot) => void
    [USER_MODEL_IPC.changed]: (view: UserModelView) => void
    'jarn:kept:deleted': (deletion: PageDeletion) => void
  }
}
