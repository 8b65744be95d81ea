import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { installProjectPlans } from './install.ts'

it('gives the goals of the plans to the user model as those of the signed-in account', async () => {
  const userData = tempFolder()
  const goal = { id: 'g', text: 'Launch', source: 'stated', status: 'open', createdAt: 1, updatedAt: 1 }
  const plan = { projectId: 'name:shop', projectName: 'shop', actions: [], goals: [goal], updatedAt: 1 }
  writeFileSync(join(userData, 'project-plans.json'), JSON.stringify([plan]))
  const starts: (() => unknown)[] = []
  const onPlans = vi.fn(async () => {})
  const plans = installProjectPlans({
    platform: {
      messages: createMessageLink().messages,
    } as never,
    lifecycle: {
      keep: () => join(userData, 'project-plans.json'),
      onStart: (_name: string, start: () => unknown) => starts.push(start),
      onAccountChange() {},
    } as never,
    account: async () => 'ada',
    windows: () => [],
    onPlans,
    // Announcing plans doesn't read the user model; only the list handler does.
    userModel: () => Promise.reject(new Error('not read')),
  })
  // The start callback reads the account and loads the file, so it has to finish before the
  // announcement; until then the store is empty.
  for (const start of starts) await start()
  plans.announcePlans()
  expect(onPlans).toHaveBeenCalledWith([
    expect.objectContaining({ goals: [expect.objectContaining({ text: 'Launch', ownerScope: 'ada' })] }),
  ])
})
