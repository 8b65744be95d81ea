/*
 * Gives tests a real memory runtime on a temporary folder, with fixed answers in place of the
 * account, the backend and the idle time. What the runtime announces and logs is collected in
 * arrays that the test can read or empty. The returned object adds shortcuts for common steps to
 * the runtime's own methods.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import type { MemorySnapshot } from '../../shared/ipc/memory.ts'
import { memoryItem } from '../../shared/memory/item.testing.ts'
import { createMemoryRuntime, type MemoryRuntimeDeps } from './runtime/memory-runtime.ts'
import { ScopeFolder } from './store/scope-folder.ts'

/** The text of every file below the folder. */
export const allTextIn = (dir: string): string =>
  new ScopeFolder(dir, () => {})
    .files()
    .map(({ name }) => readFileSync(join(dir, name), 'utf8'))
    .join('\n')

/** A memory runtime on a folder of its own, without a backend unless the test gives one. */
export function testMachine(deps: Partial<MemoryRuntimeDeps> = {}, user?: string) {
  // A test that passes the root of an earlier machine gets a second runtime on the same files, as
  // after a restart.
  const root = deps.root ?? tempFolder()
  const announced: { snapshot: MemorySnapshot; writer: unknown }[] = []
  const log: string[] = []
  const memory = createMemoryRuntime({
    root,
    signedInUserId: async () => user,
    accessTokenOf: async (id) => (id === user ? 'token' : null),
    clientFor: () => null,
    power: { idleSeconds: () => 0 },
    reflectFetch: async () => ({ status: 200, body: {} }),
    getDeviceId: async () => 'device',
    announceMemory: (snapshot, writer) => announced.push({ snapshot, writer }),
    announceUserModel() {},
    log: (line) => log.push(line),
    ...deps,
  })
  // Vitest accepts this just while a test is running, so the function can't be called at the top
  // level of a test file.
  onTestFinished(memory.stop)
  return {
    ...memory,
    root,
    announced,
    log,
    signIn(id: string | undefined) {
      // The functions above read this variable on each call, so it has to change before the
      // runtime is told: onAuthChanged opens the scope of whoever is signed in then.
      user = id
      return memory.onAuthChanged(id !== undefined)
    },
    save: (...texts: string[]) => memory.write({ items: texts.map((text) => memoryItem(text)) }),
    texts: async () => (await memory.snapshot()).items.map(({ text }) => text).sort(),
    goals: async () => (await memory.userModel.get()).goals.map(({ text }) => text),
    addGoal: (text: string, fields = {}) =>
      memory.userModel.apply([{ op: 'add', kind: 'goal', source: 'stated', text, ...fields }]),
  }
}
