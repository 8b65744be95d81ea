import { expect, test } from 'vitest'
import { type ConnectorToolFacts, callWrites, untrustedServerToolReads, writesData } from './writes-data.ts'

test.each<[ConnectorToolFacts, boolean]>([
  [{ name: 'list_issues' }, true],
  [{ name: 'list_issues', readOnlyHint: true }, false],
  [{ name: 'list_issues', readOnlyHint: true, destructiveHint: true }, true],
  [{ name: 'list_issues', readCall: { methodArg: 'method' }, destructiveHint: true }, false],
  [{ name: 'list_issues', readCall: { methodArg: 'method' }, write: true }, true],
  [{ name: 'issues', mcpName: 'deleteIssue', readOnlyHint: true }, true],
  [{ name: 'post_message', service: 'slack', readOnlyHint: true }, true],
  [{ name: 'get_post', service: 'blog', readOnlyHint: true }, false],
  [{ name: 'notion-move-pages', readOnlyHint: true }, true],
  [{ name: 'cancel_subscriptions', readOnlyHint: true }, true],
  [{ name: 'list_subscriptions', readOnlyHint: true }, false],
])('%j is a write: %s', (tool, write) => {
  expect(writesData(tool)).toBe(write)
})

test.each([
  ['getUser', true],
  ['list_files', true],
  ['searchDocs', true],
  ['getOrCreateUser', false],
  ['list_and_delete', false],
  ['updateItem', false],
  ['get_upLoad', false],
  ['echo', false],
  ['jira_get_issue', true],
  ['API-get-user', true],
  ['notion-search', true],
  ['jira_delete_issue', false],
  ['mail_mark_as_read', false],
  ['jira_reset_view', false],
  ['close_search', false],
  ['archive_list', false],
  ['clear_search_history', false],
])('the name %s alone marks a read: %s', (name, reads) => {
  expect(untrustedServerToolReads(name)).toBe(reads)
})

test.each([
  ['listOrders', false],
  ['orderList', true],
  ['batchRetrieve', false],
  ['bulk_get_items', false],
  ['batch', true],
  ['getAndDelete', true],
  ['payOrder', true],
  ['list orders', true],
  [undefined, true],
])('a call with the method %s writes: %s', (method, writes) => {
  const tool = { name: 'square_make_api_request', readCall: { methodArg: 'method' } }
  expect(callWrites(tool, { method })).toBe(writes)
  expect(callWrites({ name: 'square_delete_order', readOnlyHint: true }, { method })).toBe(true)
})
