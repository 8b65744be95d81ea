import { expect, it } from 'vitest'
import { relevantSkills } from '../../../../shared/ranking/relevant-skills.ts'
import { profileOf } from '../../../account/profile.ts'
import { delegatedResult } from './delegated-result.ts'
import { resolveProjectPath } from './project-path.ts'
import { underHome } from './under-home.ts'

it.each([
  [{ createdAt: 95_000 }, 'gist'],
  [{ createdAt: 94_000 }, undefined],
  [{ createdAt: 280_000 }, undefined],
  [{ crewId: 'crew' }, undefined],
  [{ status: 'failed', error: 'broke' }, 'broke'],
])("finds an ask's background task %j as %s", (task, gist) => {
  const tasks = [{ kind: 'agent-task', createdAt: 100_000, status: 'completed', ...task }]
  expect(delegatedResult(100_000, tasks, () => 'gist')?.gist).toBe(gist)
})

it.each([
  ['fix the Site-header', '/code/site/'],
  ['fix the website', null],
  ['build c++ now', '/code/c++'],
])('finds the project of %j', (goal, folder) => {
  expect(resolveProjectPath(goal, ['', '/code/site/', '/other/site', '/code/c++'])).toBe(folder)
})

it('takes the first real name for the profile', () => {
  const user = { id: 'u', user_metadata: { full_name: 'ada@a.test', given_name: 'Ada' } }
  expect([profileOf(user), profileOf(user, 'Countess')?.name, profileOf(undefined)]).toEqual([
    { id: 'u', name: 'Ada' },
    'Countess',
    null,
  ])
})

it('puts a named skill first, and keeps three active skills with content', () => {
  const skill = (name: string, description = '', more = {}) => ({
    name,
    description,
    status: 'active',
    content: 'text',
    ...more,
  })
  const skills = [
    skill('one', 'invoice'),
    skill('two', 'monthly invoice'),
    skill('three', 'invoice'),
    skill('Billing'),
    skill('monthly', '', { content: ' ' }),
    skill('invoice', '', { status: 'draft' }),
  ]
  expect(relevantSkills('do the monthly billing invoice', skills).map(({ name }) => name)).toEqual([
    'Billing',
    'two',
    'one',
  ])
})

it.each([
  ['/Users/ada/code', '/Users/ada/', true],
  ['/Users/ada/', '/Users/ada', false],
  ['/Users/adam', '/Users/ada', false],
  ['/Users/ada/../eve', '/Users/ada', false],
  ['C:\\Users\\Ada\\Code', 'c:/users/ada/', true],
])('%s lies under %s: %s', (folder, home, inside) => {
  expect(underHome(folder, home)).toBe(inside)
})
