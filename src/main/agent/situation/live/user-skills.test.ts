/*
 * Holds both fetches open by hand, so that a change can arrive while the first is still under way.
 */
import { expect, test } from 'vitest'
import { createUserSkillsCache } from './user-skills.ts'

test('drops the skills when they change, also those that a fetch has on its way', async () => {
  let changed = () => {}
  const fetches = [Promise.withResolvers<string[]>(), Promise.withResolvers<string[]>()]
  let count = 0
  const skillsNow = createUserSkillsCache({
    userSkills: () => fetches[count++]!.promise,
    onUserSkillsChange: (listener) => {
      changed = listener
    },
  })
  const asked = skillsNow()
  // This empties the rows and makes the second fetch the pending one, so the first one's result is
  // discarded.
  changed()
  fetches[0]!.resolve(['switched off'])
  expect(await asked).toEqual([])
  fetches[1]!.resolve(['new'])
  await fetches[1]!.promise
  expect(await skillsNow()).toEqual(['new'])
  expect(count).toBe(2)
})
