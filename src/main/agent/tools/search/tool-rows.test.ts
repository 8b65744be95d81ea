/*
 * Checks which rows the tools search gives the planner, and in what order, by comparing only the
 * start of each row.
 */
import { expect, it } from 'vitest'
import { toolSearchRows } from './tool-rows.ts'

/**
 * Tracker and Calendar have no write tool, so a change there gets an explanatory row. Mail has one
 * and gets none.
 */
const tools = [
  {
    name: 'list_issues',
    service: 'Tracker',
    write: false,
    description: 'Lists issues.',
    shape: '{q: string}',
  },
  {
    name: 'list_events',
    service: 'Calendar',
    write: false,
    changesOff: ['create_event'],
    description: 'Lists events.',
    shape: '',
  },
  { name: 'send_mail', service: 'Mail', write: true, description: 'Sends.', shape: '' },
]

// "gone" is not among the tools, so its row is the bare name.
it.each([
  ['post a comment in tracker', [], ['Tracker is connected READ-ONLY', 'files (built in)']],
  [
    'create an event in Calendar',
    [],
    [
      'Calendar can make changes, but they are off until the user turns them on in Connections. They are only create_event: promise the user no other change.',
    ],
  ],
  ['open issues', ['list_issues'], ['list_issues (Tracker): Lists issues.\n  input: {q: string}']],
  ['send a mail', ['send_mail', 'gone'], ['send_mail (Mail, write): Sends.', 'gone']],
])('orders the rows for "%s"', (query, names, starts) => {
  // Rows after the listed starts are not checked.
  const rows = toolSearchRows(query, { tools, names, cards: [] })
  expect(starts.map((start, at) => rows[at]!.slice(0, start.length))).toEqual(starts)
})
