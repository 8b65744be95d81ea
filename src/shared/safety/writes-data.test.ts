import { expect, test } from 'vitest'
import { type ConnectorToolFacts, writesData } from './writes-data.ts'

test.each<[ConnectorToolFacts, boolean]>([
  [{ name: 'list_issues' }, true],
  [{ name: 'list_issues', readOnlyHint: true }, false],
  [{ name: 'list_issues', readOnlyHint: true, destructiveHint: true }, true],
  [{ name: 'list_issues', readCall: {}, destructiveHint: true }, false],
  [{ name: 'list_issues', readCall: {}, write: true }, true],
  [{ name: 'issues', mcpName: 'deleteIssue', readOnlyHint: true }, true],
  [{ name: 'post_message', service: 'slack', readOnlyHint: true }, true],
  [{ name: 'get_post', service: 'blog', readOnlyHint: true }, false],
  [{ name: 'notion-move-pages', readOnlyHint: true }, true],
  [{ name: 'cancel_subscriptions', readOnlyHint: true }, true],
  [{ name: 'list_subscriptions', readOnlyHint: true }, false],
])('%j is a write: %s', (tool, write) => {
  expect(writesData(tool)).toBe(write)
})
