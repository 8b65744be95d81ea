import { expect, test } from 'vitest'
import { createLoopSkills } from './skills.ts'

test('offers the skills of applications that run or are named, and no others', () => {
  const skills = createLoopSkills(() => ({}))
  const ids = (said: string, ...running: string[]) =>
    skills
      .rows(
        said,
        running.map((name) => ({ name })),
      )
      ?.map(({ id }) => id)
  expect(ids('export it', 'Notes')).toEqual([])
  expect(skills.search('search the issues in Linear')).toEqual([])
  expect(ids('cut the clip in Premiere', 'Adobe Photoshop 2026')).toEqual(['photoshop', 'premiere'])
  expect(skills.search('undo')).toEqual([expect.stringContaining('skill card photoshop')])

  for (const ok of [false, false]) skills.forSteps.record('photoshop/undo', { ok })
  expect(skills.search('undo')[0]).toContain('undo, change, suspect: it failed lately')
})
