/*
 * Pins down which asks count as a plain read or write of one service, which are refused, and which
 * name more than one service. The tables work as pairs of near misses, so a pattern widened for a
 * row in one table tends to break a row in another.
 */
import { expect, test } from 'vitest'
import { detectConnectorAsk, namesSeveralServices } from './detect.ts'

// "This week" and "this month" pass the screen check because a period follows, and "this sheet"
// passes because the ask holds an address. The address rows expect "Google Docs", the fixed name
// of the last fallback, while a created document carries the catalog's longer name.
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
  ['show me how we did in Stripe this month', 'read Stripe'],
  ['any new Teams messages?', 'read Teams'],
  ['what did Mara say in Teams', 'read Teams'],
  ['draft an Outlook email to Ben', 'write Outlook'],
  ['where is the contract in my OneDrive', 'read OneDrive'],
  ['where is the pricing page in Notion', 'read Notion'],
  ['what is in this sheet: https://docs.google.com/spreadsheets/d/1a2b/edit', 'read Google Docs'],
  ['summarize https://docs.google.com/document/d/1a2b/edit', 'read Google Docs'],
  ['write a Google Doc about the offsite', 'write Google Docs and Sheets'],
  ['how many page views did the shop get on Vercel', 'read Vercel'],
])('%j is a %s', (ask, expected) => {
  const match = detectConnectorAsk(ask)
  // A null match becomes "undefined undefined", so a missed ask fails as a readable comparison
  // instead of throwing.
  expect(`${match?.verb} ${match?.name}`).toBe(expected)
})

// Refusals come from different checks: "and email" is a chain, "pay" moves money, "for this error"
// needs the screen, and "issue a" is an order to change something.
test.each([
  'what are jira epics',
  'how do I export jira tickets',
  'show me how I hook my Bolt project up to GitHub',
  'delete my jira tickets',
  'show my jira tickets and email them to Ben',
  'pay my xero invoices',
  'issue a stripe refund to Ben',
  'assign ENG-42 to Tom in Linear',
  'resolve the Sentry error',
  'complete the milk task in Todoist',
  'should I create a Jira ticket',
  'create a Linear issue for this error',
  'make a Jira ticket from the email I have open',
  'summarize the Notion doc on my screen',
  'show my tasks in linear order',
  'in wise words',
  'check the errors in our Stripe integration',
  'what did people say in teams of five',
  'how are the teams doing in the league',
  'what is the outlook for tomorrow',
  'where is the settings page in Notion',
  'where do I find the API keys in Stripe?',
  'where do I turn on notifications in Todoist',
  'meet me on square one',
  'in my square footage',
  'in my paddle board order',
  'what lives in polar regions',
  'top app store downloads',
])('%j is no connector ask', (ask) => {
  expect(detectConnectorAsk(ask)).toBeNull()
})

// Distinct names count, not mentions, so Linear named twice is one service. GitHub as a source of
// visitors is not counted, yet Mixpanel and PostHog still make two.
test.each([
  ['Which is better, Linear or Jira?', true],
  ['show my Linear issues and my Asana tasks', true],
  ['Show my Linear issues in Linear', false],
  ['how many visitors from GitHub did we get in Mixpanel', false],
  ['how many visitors from GitHub are in Mixpanel and PostHog', true],
])('%j names several services: %s', (ask, expected) => {
  expect(namesSeveralServices(ask)).toBe(expected)
})
