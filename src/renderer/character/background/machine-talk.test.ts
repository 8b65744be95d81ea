import { expect, it } from 'vitest'
import { forgetMachineAsk, forgetMachines } from './machine-talk.ts'

it.each([
  ['Forget the build machine.', 'build machine'],
  ['please ask me again before you look around on my office server', 'office server'],
  ['Stop looking at the build box without asking', 'build box'],
  ['revoke the access to all machines over ssh', 'all machines'],
  ['Forget the meeting', null],
  ['Forget that my computer is called Otto', null],
  ['Restart the build machine', null],
])('reads in %j the machine %j', (ask, machine) => {
  expect(forgetMachineAsk(ask)).toBe(machine)
})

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
      forgetBackgroundHostGrant: async (host) => asked.push(host) > 0,
    },
    named,
  )
  expect([said, asked]).toEqual([line, forgotten])
})
