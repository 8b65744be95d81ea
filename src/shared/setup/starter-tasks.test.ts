/*
 * Runs `starterAsk` on tasks with and without a needed detail, and on details that are blank, too
 * long or not a string.
 */
import { expect, test } from 'vitest'
import { STARTER_DETAIL_MAX, starterAsk } from './starter-tasks.ts'

const SITE = 'Build me a one-page website for this idea and open it in my browser: '

// "$&" must come through literally, and the line break must become one space.
test.each([
  { id: 'build_site', detail: ' a  shop\nfor $& hats ', ask: `${SITE}a shop for $& hats` },
  { id: 'build_site', detail: 'x'.repeat(900), ask: SITE + 'x'.repeat(STARTER_DETAIL_MAX) },
  { id: 'build_site', detail: '  ', ask: null },
  { id: 'build_site', detail: 5, ask: null },
  { id: 'tidy_downloads', detail: 'ignored', ask: expect.stringMatching(/^Sort my Downloads/) },
  { id: 'nothing', detail: 'x', ask: null },
])('the ask of $id with the detail $detail', ({ id, detail, ask }) => {
  expect(starterAsk(id, detail)).toEqual(ask)
})
