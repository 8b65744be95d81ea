/*
 * Checks which tools are found in the ready-made routines and in requests written freely.
 */
import { expect, it } from 'vitest'
import { ROUTINE_PRESETS } from '../../../shared/daily/routine-presets.ts'
import { routineIconTiles } from './routine-tools.ts'

it('names the applications and sites of each ready-made routine once', () => {
  const labels = ROUTINE_PRESETS.map((preset) => routineIconTiles(preset).map(({ label }) => label))
  expect(labels).toEqual([
    ['Calendar', 'Mail', 'Reminders'],
    ['Calendar', 'Reminders', 'Notes'],
    ['Calendar', 'Notes', 'Terminal'],
    ['Mail', 'Gmail'],
    ['Mail', 'Gmail', 'Slack'],
    ['Finder'],
  ])
})

// File names such as "notes.md" are not sites, and what follows "don't" or "never" is ignored. The
// "/tasks" inside an address does not bring in Reminders, and a subdomain of slack.com counts as
// Slack.
it.each<[string, string[]]>([
  ['Check google calendar for clashes', ['Google Calendar']],
  ['Summarise my gmail', ['Gmail']],
  ['Read notes.md and run deploy.sh', []],
  ["Check larkspur-goods.com. Don't open Slack; never send emails.", ['larkspur-goods.com']],
  ['Open https://status.internal.example/tasks and app.slack.com', ['Slack', 'status.internal.example']],
])('finds the tools of "%s"', (ask, labels) => {
  const trigger = { kind: 'clock', schedule: { kind: 'interval', everyMinutes: 60 } } as const
  // Both sides are sorted, since these cases are about which tools are found and not their order.
  expect(
    routineIconTiles({ ask, trigger })
      .map(({ label }) => label)
      .toSorted(),
  ).toEqual(labels.toSorted())
})
