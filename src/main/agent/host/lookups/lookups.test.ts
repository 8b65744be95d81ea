/*
 * Checks two separate lookups: the choice of a profile name and the ranking of skills for a goal.
 */
import { expect, it } from 'vitest'
import { relevantSkills } from '../../../../shared/ranking/relevant-skills.ts'
import { profileOf } from '../../../account/profile.ts'

it('takes the first real name for the profile', () => {
  const user = { id: 'u', user_metadata: { full_name: 'ada@a.test', given_name: 'Ada' } }
  // The full name is an email address, so the given name is taken. A name passed in wins over
  // both.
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
  // "Billing" is named in the goal. "two" matches two words and "one" a single word. "three" ties
  // with "one" and falls outside the limit, while the blank and draft skills drop out although the
  // goal names them.
  expect(relevantSkills('do the monthly billing invoice', skills).map(({ name }) => name)).toEqual([
    'Billing',
    'two',
    'one',
  ])
})
