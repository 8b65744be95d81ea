/*
 * Builds the memory runtime and connects it to the rest of the app: sessions and tokens from the
 * account, settings from storage, announcements to the windows, and start, account change and
 * clean-up from the lifecycle. The runtime and the feeder exist as soon as the function returns,
 * but message handlers and the periodic sweep begin with the lifecycle's start. Deletions run both
 * ways: the runtime reports forgotten notes to the other stores, and a page's request is passed on
 * to every store that registered with the lifecycle.
 */
import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { MEMORY_IPC, type PageDeletion, USER_MODEL_IPC, type UserName } from '../../shared/ipc/memory.ts'
import { asObject, textOr } from '../../shared/util/json.ts'
import { createListeners } from '../../shared/util/listeners.ts'
import { oneLine } from '../../shared/util/one-line.ts'
import { createReflectFetch } from '../account/auth-broadcast.ts'
import type { Account } from '../account/install.ts'
import { profileOf } from '../account/profile.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { emitToWindows } from '../ipc/domain-events.ts'
import type { LifecycleRunner } from '../lifecycle/lifecycle.ts'
import { eraseLog } from '../logging/log.ts'
import type { Storage } from '../storage/install.ts'
import { getDeviceId } from '../telemetry/analytics/device-id.ts'
import { UserModelFeeder } from './feeder/feeder.ts'
import { registerMemoryOps } from './memory-ops.ts'
import { createMemoryRuntime } from './runtime/memory-runtime.ts'
import { createSavedScripts } from './saved-scripts.ts'
import { createSupabaseStorageClient } from './sync/storage-client.ts'

/**
 * 6 × 3,600,000 ms, which is six hours.
 */
const STALE_SWEEP_INTERVAL_MS = 6 * 3_600_000

interface MemoryDeps {
  platform: Platform
  lifecycle: LifecycleRunner
  config: DesktopConfig
  storage: Storage
  account: Account
  /** By the app's bundle id; empty when it isn't known. */
  appVersion(bundleId: string): Promise<string>
}

export type Memory = ReturnType<typeof installMemory>

/** What Jarn remembers for each account, its sync with the backend's bucket, and the user model. */
export function installMemory({
  platform,
  lifecycle,
  config,
  storage,
  account: { auth },
  appVersion,
}: MemoryDeps) {
  const { messages, os, power, windows } = platform
  const { supabaseUrl, supabaseAnonKey: anonKey } = config
  // A failure to get the id becomes an empty string, which the runtime takes as unknown.
  const deviceId = () => getDeviceId(storage.sealed).catch(() => '')

  async function accessTokenOf(userId: string): Promise<string | null> {
    const session = await auth.getCurrentSession()
    // The session can change while a request for an earlier account is still under way. That
    // request then gets null instead of the other account's token.
    return session?.user.id === userId ? session.access_token : null
  }

  /** A name that was typed before the sign-in belongs to the account that signs in next. */
  function typedName(userId: string): string {
    const names = asObject(storage.settings.get('userNames')) ?? {}
    const unclaimed = storage.settings.get('userName')
    // Reading has a side effect: an unclaimed name is moved to this account on the first call.
    // Later calls find it under the user id.
    if (unclaimed === undefined) return oneLine(textOr(names[userId], ''))
    // The name is stored under the account before the unclaimed one is deleted, so there is no
    // moment at which it is in neither place.
    storage.settings.set('userNames', { ...names, [userId]: unclaimed })
    storage.settings.delete('userName')
    return oneLine(textOr(unclaimed, ''))
  }

  async function saveUserName(name: string): Promise<void> {
    storage.settings.set('userName', oneLine(name))
    // Reading the name right away claims it for the account that is signed in now. When nobody is
    // signed in, it stays unclaimed.
    await userName()
  }

  async function userName(): Promise<UserName | null> {
    const user = (await auth.sessions.read())?.user
    const typed = user ? typedName(user.id) : ''
    // An empty typed name counts as none, so saving an empty one brings back the name from the
    // profile.
    const name = typed || profileOf(user)?.name
    return user && name ? { name, userId: user.id, source: typed ? 'typed' : 'sign-in' } : null
  }

  const wipes = createListeners<[scope: string, wipedAt: number]>('[jarn-memory] a wipe')
  const deleteInPages = (deletion: PageDeletion) =>
    void emitToWindows(windows.all(), IPC_DOMAIN.memory, 'jarn:kept:deleted', deletion)
  lifecycle.keep('log', { facts: eraseLog, asks: eraseLog, memory: eraseLog })
  const memory = createMemoryRuntime({
    root: lifecycle.keep('memory', {
      // Runs later than this assignment, so it can refer to memory. Given particular asks, it does
      // nothing here; without a list, the user model forgets what has ended.
      asks: (askIds) => (askIds ? undefined : memory.userModel.forgetEnded()),
    }),
    signedInUserId: async () => (await auth.sessions.read())?.user.id,
    accessTokenOf,
    // Null without a configured backend. Otherwise the client is tied to one user id, and it asks
    // for a token through accessTokenOf, which refuses once another account is signed in.
    clientFor: (userId) =>
      supabaseUrl && anonKey
        ? createSupabaseStorageClient({ supabaseUrl, anonKey, getAccessToken: () => accessTokenOf(userId) })
        : null,
    power,
    reflectFetch: createReflectFetch(config),
    getDeviceId: deviceId,
    announceMemory(snapshot, writer) {
      // The writing window is left out, because it gets the new state as the reply to its write.
      // Destroyed windows can't be sent anything.
      const others = windows.all().filter((window) => !window.isDestroyed() && window.page !== writer)
      emitToWindows(others, IPC_DOMAIN.memory, MEMORY_IPC.changed, snapshot)
    },
    announceUserModel(view) {
      // Any view that carries a wipe time triggers this, so listeners must cope with hearing of
      // the same wipe more than once.
      if (view.wipedAt) wipes.emit(view.scope, view.wipedAt)
      emitToWindows(windows.all(), IPC_DOMAIN.memory, USER_MODEL_IPC.changed, view)
    },
    async onForgotten(notes) {
      const facts = notes.map(({ text }) => text)
      // The other stores delete the facts first. If that rejects, the pages aren't told.
      await lifecycle.deleteKept('facts', facts)
      deleteInPages({ of: 'notes', notes })
    },
    log: (line) => console.log(line),
  })
  const feeder = new UserModelFeeder({ model: memory.userModel })
  let sweeps: NodeJS.Timeout | undefined

  lifecycle.onStart('memory', () => {
    const installIdentity = async () => ({ deviceId: await deviceId(), homeDir: os.homeFolder })
    registerMemoryOps({
      messages,
      memory,
      installIdentity,
      userName,
      saveUserName,
      async deleteKept(deletion) {
        // Ask ids exist for a session alone. For the history they stay undefined, which asks each
        // store to delete all its asks.
        const askIds = deletion.of === 'session' ? deletion.session.askIds : undefined
        const failed = await (deletion.of === 'memory'
          ? lifecycle.deleteKept('memory')
          : lifecycle.deleteKept('asks', askIds))
        // The pages are told even when some stores failed; the caller learns of those from the
        // returned list.
        deleteInPages(deletion)
        return failed
      },
    })
    void feeder.sweep()
    // The first sweep runs at once, since the interval waits six hours before its own first call.
    // Unref keeps the timer from holding the process open.
    sweeps = setInterval(() => feeder.sweep(), STALE_SWEEP_INTERVAL_MS).unref()
  })
  lifecycle.onAccountChange('memory', memory.onAuthChanged)
  lifecycle.onCleanUp('finish', 'memory', () => {
    // If the start never ran, sweeps is undefined and clearing it does nothing.
    clearInterval(sweeps)
    return memory.stop()
  })
  // The same wipe is reported again with every later change of the user model.
  const savedScripts = createSavedScripts({ memory, deviceId, appVersion })
  return { ...memory, feeder, savedScripts, onWiped: wipes.add }
}
