import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { MAX_GRANTS, StandingApprovalsStore } from './standing-approvals.ts'

const proposal = { classId: 'loop:service:ann', effect: 'send', destination: 'ann@a.test', maxRung: 3 }

function storeFile(content?: string): string {
  const path = join(tempFolder(), 'standing-approvals.json')
  if (content !== undefined) writeFileSync(path, content)
  return path
}

test('a repeated grant updates the first, a grant after a revoke is new, and both survive a restart', () => {
  const storagePath = storeFile()
  const store = new StandingApprovalsStore({ storagePath })
  const first = store.grant(proposal)
  expect(store.grant({ ...proposal, maxRung: 4 })).toEqual({ ...first, maxRung: 4 })
  expect([store.revoke(first.id), store.revoke(first.id)]).toEqual([true, false])
  const second = store.grant(proposal)

  const restarted = new StandingApprovalsStore({ storagePath })
  expect(restarted.listAll().map(({ id }) => id)).toEqual([first.id, second.id])
  expect(restarted.listActive()).toEqual([second])
})

test.each([
  [{ classId: ' ' }, 'requires a class id'],
  [{ effect: 'delete' }, 'safety floor'],
  [{ effect: 'money' }, 'safety floor'],
  [{ destinationFrom: 'read' }, 'safety floor'],
  [{ maxRung: 5 }, 'safety floor'],
  [{ channel: 'email' }, 'valid channel'],
])('refuses a proposal with %j', (change, message) => {
  expect(() => new StandingApprovalsStore().grant({ ...proposal, ...change })).toThrow(message)
})

test('loads a bare list and drops grants that cross the floor', () => {
  const stored = { ...proposal, id: 'a', grantedAt: '2026-01-01' }
  const storagePath = storeFile(JSON.stringify([stored, { ...stored, effect: 'money' }, null]))
  expect(new StandingApprovalsStore({ storagePath }).listAll()).toEqual([stored])
})

test('moves an unreadable file aside before the next grant', () => {
  const storagePath = storeFile('{"grants": [')
  const log = vi.fn()
  const grant = new StandingApprovalsStore({ storagePath, log, now: () => 7 }).grant(proposal)
  expect(log.mock.calls).toEqual([[expect.stringContaining('could not read standing-approvals.json')]])
  expect(readFileSync(`${storagePath}.invalid-7`, 'utf8')).toBe('{"grants": [')
  expect(new StandingApprovalsStore({ storagePath }).listAll()).toEqual([grant])
})

test('a full store drops a revoked grant before an older active one', () => {
  const store = new StandingApprovalsStore()
  const ids = Array.from(
    { length: MAX_GRANTS },
    (_, index) => store.grant({ ...proposal, classId: `c${index}` }).id,
  )
  store.revoke(ids[5])
  const newest = store.grant(proposal)
  expect(store.listAll().map(({ id }) => id)).toEqual([...ids.toSpliced(5, 1), newest.id])
})
