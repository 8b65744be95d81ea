/*
 * Checks that AskClaims goes by its table and not by the order of registration, with claimants
 * that note their name and decline.
 */
import { expect, it } from 'vitest'
import { AskClaims } from './ask-claims.ts'

it('offers an ask in the order of the table, whatever the order of the registrations', async () => {
  const claims = new AskClaims()
  const offered: string[] = []
  function decline(name: string) {
    offered.push(name)
    return false
  }
  claims.register('home-city', { asTask: async () => decline('home-city') })
  claims.register('timers', {
    besideTask: () => decline('timers, beside a task'),
    asTask: async () => decline('timers'),
  })
  claims.register('memory', {
    besideTask: () => decline('memory, beside a task'),
    asTask: async () => decline('memory'),
  })
  const release = claims.register('explanation-card', { besideTask: (ask) => ask === 'next' })

  // The card stands first in the table and takes "next", so no later area is asked and `offered`
  // is still empty.
  expect([claims.offerBesideTask('next', 'typed'), offered]).toEqual([true, []])
  expect(claims.offerBesideTask('open Notes', 'typed')).toBe(false)
  for (const answer of claims.answersAsTask()) await answer(1)
  // "home-city" registers no `besideTask`, so it turns up only in the second round.
  expect(offered).toEqual([
    ...['memory, beside a task', 'timers, beside a task'],
    ...['memory', 'timers', 'home-city'],
  ])

  release()
  expect(claims.offerBesideTask('next', 'typed')).toBe(false)
})
