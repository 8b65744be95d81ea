import { expect, it } from 'vitest'
import { meansPlace } from './ordered-places.ts'

const PAGE = 'https://tideline-journal.org/weather'

it.each([
  ['here', PAGE, true],
  ['here', 'https://www.tideline-journal.org/form', true],
  ['here', 'https://evil.example/', false],
  ['map', 'https://www.google.com/maps/dir/?api=1', true],
  ['map', 'https://www.google.com/search?q=1', false],
  ['calendar', 'https://calendar.google.com/calendar/render', true],
  ['Google calendar', 'https://docs.google.com/forms/d/1', false],
  ['Tideline Journal', PAGE, true],
  ['tideline-journal.org', PAGE, true],
  ['Tideline', PAGE, false],
  ['Notion', 'https://notion-notes.example/', false],
  ['GitHub', 'github', true],
  ['Claude', 'Claude Code', true],
  ['my Linear board', 'linear', true],
  ['Slack', 'linear', false],
])('tells whether "%s" means %s: %s', (word, place, expected) => {
  expect(meansPlace(word, place, PAGE)).toBe(expected)
})
