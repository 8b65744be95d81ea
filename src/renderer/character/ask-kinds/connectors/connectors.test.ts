import { expect, test } from 'vitest'
import { detectConnectorAsk, normalizeConnectorAsk } from './detect.ts'
import {
  containerServiceOf,
  firstServiceClause,
  namesSeveralServices,
  remoteServiceWords,
} from './service-words.ts'

test.each([
  ['Hey Jarn, could you please show my Jira tickets?', 'read Jira'],
  ['please create a Jira ticket for the login bug', 'write Jira'],
  ['insert a record into our airtable', 'write Airtable'],
  ['our two newest wise payments', 'read Wise'],
  ['which Linear issues are due this week', 'read Linear'],
  ['refunds through square yesterday', 'read Square'],
  ['polar.sh revenue', 'read Polar'],
  ['paddle mrr', 'read Paddle'],
  ['create an invoice in xero', 'write Xero'],
  ['what did my app make on the app store', 'read App Store Connect'],
  ['how many signups in posthog today', 'read PostHog'],
])('%j is a %s', (ask, expected) => {
  const match = detectConnectorAsk(ask)
  expect(`${match?.verb} ${match?.name}`).toBe(expected)
})

test.each([
  'what are jira epics',
  'how do I export jira tickets',
  'delete my jira tickets',
  'show my jira tickets and email them to Ben',
  'pay my xero invoices',
  'create a Linear issue for this error',
  'make a Jira ticket from the email I have open',
  'summarize the Notion doc on my screen',
  'show my tasks in linear order',
  'in wise words',
  'meet me on square one',
  'in my square footage',
  'in my paddle board order',
  'what lives in polar regions',
  'top app store downloads',
])('%j is no connector ask', (ask) => {
  expect(detectConnectorAsk(ask)).toBeNull()
})

test('normalising removes request words in at most four passes', () => {
  expect(normalizeConnectorAsk('So, okay, please show my Todoist inbox please')).toBe('show my todoist inbox')
  expect(normalizeConnectorAsk('so so so so so show my inbox')).toBe('so show my inbox')
})

test('finds the service that holds the data, and the first of several services', () => {
  expect(namesSeveralServices('Which is better, Linear or Jira?')).toBe(true)
  expect(namesSeveralServices('Show my Linear issues in Linear')).toBe(false)
  expect(containerServiceOf('visitors from github in mixpanel')).toBe('mixpanel')
  expect(containerServiceOf('events in sentry and in posthog', 'posthog')).toBe('posthog')
  expect(firstServiceClause('show my stripe revenue and my shopify orders')).toBe('show my stripe revenue')
  expect(firstServiceClause('jira bugs and jira epics')).toBe('jira bugs and jira epics')
})

test('remote service words leave out local sources, short parts and everyday words', () => {
  const catalog = [
    { id: 'notes', name: 'Apple Notes', local: true },
    { id: 'gdrive', name: 'My Google Drive' },
    { id: 'wise', name: 'Wise' },
  ]
  const builtIn = remoteServiceWords([])
  expect(remoteServiceWords(catalog).filter((word) => !builtIn.includes(word))).toEqual(['gdrive', 'google'])
})
