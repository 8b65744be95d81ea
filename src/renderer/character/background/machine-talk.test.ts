/*
 * Runs `forgetMachines` against a stubbed bridge that holds two grants, and checks both the
 * returned line and which hosts were forgotten, in order.
 */
import { expect, it } from 'vitest'
import { forgetMachines } from './machine-talk.ts'

it.each([
  ['build machine', ['build-box'], 'Done. I will ask again before looking around on build-box.'],
  [
    'all machines',
    ['build-box', 'nas'],
    'Done. I will ask again before looking around on build-box and nas.',
  ],
  [
    'office server',
    [],
    'There is no standing yes for office server, so I already ask before looking around there.',
  ],
])('takes back the yes for %j', async (named, forgotten, line) => {
  const asked: string[] = []
  const said = await forgetMachines(
    {
      getBackgroundHostGrants: async () =>
        ['build-box', 'nas'].map((host) => ({ host, scope: 'read-only', at: '' })),
      // `push` returns the new length, so this records the host and resolves to true in one
      // expression.
      forgetBackgroundHostGrant: async (host) => asked.push(host) > 0,
    },
    named,
  )
  expect([said, asked]).toEqual([line, forgotten])
})
