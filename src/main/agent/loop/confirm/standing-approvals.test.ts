/*
 * Tests the store of standing approvals through real files in a temporary folder, opening a second
 * store on the same path to see what was actually saved. Each case starts from one valid proposal
 * and varies it.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { StandingApprovalsStore } from './standing-approvals.ts'

const proposal = { classId: 'loop:service:ann', effect: 'send', destination: 'ann@a.test', maxRung: 3 }

function storeFile(content?: string): string {
  const path = join(tempFolder(), 'standing-approvals.json')
  if (content !== undefined) writeFileSync(path, content)
  return path
}

test('a repeated grant updates the first, and a revoked one leaves nothing of its person', () => {
  const storagePath = storeFile()
  const store = new StandingApprovalsStore({ storagePath })
  const first = store.grant(proposal)
  // The id and the grant time stay those of the first grant; only `maxRung` changes.
  expect(store.grant({ ...proposal, maxRung: 4 })).toEqual({ ...first, maxRung: 4 })
  expect([store.revoke(first.id), store.revoke(first.id)]).toEqual([true, false])
  // Reads the raw file, since both the class id and the destination contain the name.
  expect(readFileSync(storagePath, 'utf8')).not.toContain('ann')
  const second = store.grant(proposal)
  expect(new StandingApprovalsStore({ storagePath }).listActive()).toEqual([second])
})

// Each change is laid over the valid proposal, so it alone causes the refusal.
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

test('loads a bare list and drops grants that cross the floor or were revoked', () => {
  const stored = { ...proposal, id: 'a', grantedAt: '2026-01-01' }
  // Only the first entry survives: the second fails the safety floor, the third was revoked, and
  // null is no grant.
  const storagePath = storeFile(
    JSON.stringify([stored, { ...stored, effect: 'money' }, { ...stored, revokedAt: '2026-01-02' }, null]),
  )
  expect(new StandingApprovalsStore({ storagePath }).listActive()).toEqual([stored])
})

test('moves a damaged file aside before the next grant', () => {
  const storagePath = storeFile('{"grants": [')
  const log = vi.fn()
  const grant = new StandingApprovalsStore({ storagePath, log }).grant(proposal)
  const [[line]] = log.mock.calls as [[string]]
  // The number in the new name varies, so the name is taken from the logged line.
  const kept = /standing-approvals\.json\.invalid-\d+/.exec(line)?.[0] ?? ''
  expect(readFileSync(join(dirname(storagePath), kept), 'utf8')).toBe('{"grants": [')
  expect(new StandingApprovalsStore({ storagePath }).listActive()).toEqual([grant])
})
