/*
 * Tests the instance lock with real processes, because its holder is recognised by process id. One
 * test lets this process hold the lock while others launch, one lets a child take it and exit, and
 * the last plants stale locks.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readlinkSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { type Launch, takeInstanceLock } from './single-instance.ts'

function newFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-instance-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

/** Launches a second process, which exits at once. */
function launchBeside(folder: string, argument: string) {
  // The exit code carries the result: 7 when the child took the lock, 8 when it was refused.
  const script = `import { takeInstanceLock } from '${import.meta.dirname}/single-instance.ts'
    const launch = { argv: ['${argument}'], identity: { version: '2' } }
    process.exit(takeInstanceLock('${folder}', launch, () => {}) ? 7 : 8)`
  // This blocks the event loop until the child has ended, so the holder's watcher can't report a
  // launch in the meantime.
  return spawnSync(process.execPath, ['--input-type=module-typescript', '-e', script]).status
}

it('refuses further launches and reports each to the holder', async () => {
  const folder = newFolder()
  const refused: Launch[] = []
  expect(takeInstanceLock(folder, { argv: [], identity: {} }, (launch) => refused.push(launch))).toBe(true)
  expect(readlinkSync(join(folder, 'SingletonLock'))).toMatch(new RegExp(`-${process.pid}$`))
  expect([launchBeside(folder, 'a'), launchBeside(folder, 'b')]).toEqual([8, 8])
  await soon(() => refused).toHaveLength(2)
  // Launches that are read together come in any order.
  expect(refused).toEqual(
    expect.arrayContaining(['a', 'b'].map((argument) => ({ argv: [argument], identity: { version: '2' } }))),
  )
})

it('releases the lock on exit', () => {
  const folder = newFolder()
  // Nobody holds the lock here, so the child takes it, and its exit handler removes the link.
  expect(launchBeside(folder, 'a')).toBe(7)
  expect(existsSync(join(folder, 'SingletonLock'))).toBe(false)
})

// The first id belongs to a program that has already ended. The target "host-" has no id: the
// empty text becomes 0, which never counts as alive.
it.each([
  ['a process that has gone', `host-${spawnSync('true').pid}`],
  ['an earlier process with our own id', `host-${process.pid}`],
  ['nobody', 'host-'],
])('takes over the lock of %s', (_whose, target) => {
  const folder = newFolder()
  symlinkSync(target, join(folder, 'SingletonLock'))
  expect(takeInstanceLock(folder, { argv: [], identity: {} }, () => {})).toBe(true)
})
