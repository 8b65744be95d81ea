/*
 * Runs the real bundled cards through the skill index, the goal search and the ledger, on macOS
 * and on Windows. In the first test the order of calls matters, since each call of rows replaces
 * the set of open applications that later searches use.
 */
import { expect, test } from 'vitest'
import { createLoopSkills } from './skills.ts'

test('offers the skills of applications that run or are named, and no others', () => {
  const skills = createLoopSkills({ name: 'darwin' }, () => ({}))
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
  // "undo" names no application, so this card is found because the call before left Photoshop
  // open.
  expect(skills.search('undo')).toEqual([expect.stringContaining('skill card photoshop')])

  for (const ok of [false, false]) skills.forSteps.record('photoshop/undo', { ok })
  expect(skills.search('undo')[0]).toContain('undo, change, suspect: it failed lately')
})

test('presses the documented chords on Windows', () => {
  const { forSteps } = createLoopSkills({ name: 'win32' }, () => ({}))
  const photoshop = forSteps.cards().find(({ id }) => id === 'photoshop')
  // As a Mac chord it would be replaced by "ctrl+j", which copies the selection.
  expect(photoshop?.verbs.cut_to_layer?.rungs).toEqual([{ channel: 'keys', do: [{ key: 'ctrl+shift+j' }] }])
})
