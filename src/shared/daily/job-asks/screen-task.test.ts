/*
 * Checks that mayNeedScreen goes by the opening verb, so "open Gmail and summarize unread" counts
 * despite its second half.
 */
import { expect, test } from 'vitest'
import { mayNeedScreen } from './screen-task.ts'

test.each([
  ['open Slack', true],
  ['open Gmail and summarize unread', true],
  ['close Slack and pause the music', true],
  ['summarize my unread email', false],
])('"%s" may need the screen: %s', (task, needs) => expect(mayNeedScreen(task)).toBe(needs))
