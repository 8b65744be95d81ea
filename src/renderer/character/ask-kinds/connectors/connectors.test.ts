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
  ['check my Outlook', 'read Outlook'],
  ['any new Teams messages?', 'read Teams'],
  ['what did Mara say in Teams', 'read Teams'],
  ['draft an Outlook email to Ben', 'write Outlook'],
  ['where is the contract in my OneDrive', 'read OneDrive'],
  ['what is in this sheet: https://docs.google.com/spreadsheets/d/1a2b/edit', 'read Google Docs'],
  ['summarize https://docs.google.com/document/d/1a2b/edit', 'read Google Docs'],
  ['write a Google Doc about the offsite', 'write Google Docs'],
  ['how many page views did the shop get on Vercel', 'read Vercel'],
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
  'issue a stripe refund to Ben',
  'assign ENG-42 to Tom in Linear',
  'resolve the Sentry error',
  'create a Linear issue for this error',
  'make a Jira ticket from the email I have open',
  'summarize the Notion doc on my screen',
  'show my tasks in linear order',
  'in wise words',
  'what did people say in teams of five',
  'how are the teams doing in the league',
  'what is the outlook for tomorrow',
  'where is the settings page in Notion',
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
