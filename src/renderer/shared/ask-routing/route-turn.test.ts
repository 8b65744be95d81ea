import { expect, test } from 'vitest'
import { type KnownNamesDeps, routeKnownProjects, routeSavedNames, routeTurnOf } from './route-turn.ts'

const turns = {
  isVoiceEnvelope: (ask: string) => ask.includes(' / '),
  userTurnsOfAsk: (ask: string) => ask.split(' / '),
  unfoldUnfinished(ask: string) {
    const [goal = '', doneSoFar, newWords] = ask.split(' > ')
    return doneSoFar === undefined ? null : { goal, doneSoFar, newWords }
  },
}

test.each([
  [' open Notes ', 'open Notes', ''],
  ['book a flight / to Rome / on Monday', 'on Monday', 'User: book a flight\nUser: to Rome'],
  [
    'tidy / my desk > the pens > no / yes',
    'yes',
    'User: tidy\nTask: my desk\nDone so far: the pens\nUser: no',
  ],
  ['tidy up > the pens', 'tidy up', 'Task: tidy up\nDone so far: the pens'],
])('extracts the words to route and the earlier turns: %s', (ask, words, thread) => {
  expect(routeTurnOf(ask, turns)).toEqual({ ask: words, thread })
})

const late = () => new Promise<never>(() => {})
const names: KnownNamesDeps = {
  knownProjects: () => ['Alpha', 'alpha', 'x/y', ...Array.from({ length: 50 }, (_, index) => `P${index}`)],
  getAgentSessions: late,
  workspacesList: late,
  peekUserSavedUrls: () => undefined,
}

test('lists the saved names that are available at once', async () => {
  const projects = await routeKnownProjects(names, 0)
  expect([projects.length, projects[0], projects[1]]).toEqual([40, 'Alpha', 'P0'])
  const broken = () => {
    throw new Error('no memory')
  }
  const getAgentSessions = async () => [{ projectName: 'Beta' }]
  expect(await routeKnownProjects({ ...names, knownProjects: broken, getAgentSessions })).toEqual(['Beta'])
  expect(await routeSavedNames(names, 10)).toBeUndefined()
})
