import { expect, test } from 'vitest'
import { asReminder, needsScreen } from './screen-task.ts'

test.each([
  ['open Slack', true],
  ['switch to the second desktop', true],
  ['join the stand-up', true],
  ['open a ticket in Linear', false],
  ['close the stale issues', false],
  ['open my mail and summarize what is new', false],
  ['summarize my unread email', false],
])('"%s" needs the screen: %s', (task, needs) => expect(needsScreen(task)).toBe(needs))

test.each([
  ['Hey Jarn, in 90 minutes, open Slack', 'remind me in 90 minutes to open Slack'],
  ['open Slack every weekday at 9', 'remind me every weekday at 9 to open Slack'],
  ['do it later', undefined],
])('turns "%s" into "%s"', (said, reminder) => expect(asReminder(said, 'open Slack')).toBe(reminder))
