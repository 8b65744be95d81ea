/*
 * Lists the read and write rules for work tools such as trackers, documents, mail and chat. The
 * read rules accept several ways of naming a service, while the write rules need a creating verb
 * at the start and a thing to create. Several products share one service id, as Jira and
 * Confluence do, so only the display name tells them apart.
 */
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { MINE, NOUN, readRule, USUAL_NAMINGS, writeRule } from './rules.ts'

/**
 * With MINE added, "my dropbox" is enough without any noun. Rules that leave this out, such as
 * Sentry and Canva, need a preposition, a noun or a search phrase.
 */
const namings = [...USUAL_NAMINGS, MINE]
/** "In teams" alone can be about any group of people. */
const TEAMS_TALK = phrase`\b(?:says?|said|writes?|wrote|new|unread|posted|messaged?|messages?|chats?|replied)\b`
/**
 * Kept as text because anyOf splits it at a comma followed by a space, which lets Dropbox append
 * its own entry.
 */
const FILES = 'file+, folder+, doc+, document+, deck+, photo+, pdf+, spreadsheet+'

/**
 * "+" only allows a final "s", so irregular plurals such as "stories" and "entries" are spelled
 * out. Linear's lookahead keeps "in linear order" from counting as the service. Bare "teams"
 * counts only before a word like "chat" or after "in" or "on", and "in teams of five" is excluded.
 * Even then a noun or a word of talk is required: "what did mara say in teams" matches through
 * "say".
 */
export const WORK_READ = [
  readRule('linear', 'Linear', {
    word: 'linear(?! (?:order|time|algebra|regression|scale|equation|function|motion))',
    nouns: 'issue+, ticket+, bug+, task+, project+, cycle+, backlog, triage',
    namings,
  }),
  readRule('notion', 'Notion', { nouns: 'page+, doc+, document+, note+, database+, task+, wiki', namings }),
  readRule('atlassian', 'Jira', {
    nouns: 'ticket+, issue+, bug+, task+, sprint+, epic+, board+, project+, backlog, stories, story',
    namings,
  }),
  readRule('atlassian', 'Confluence', { nouns: 'page+, doc+, document+, space+, wiki, article+', namings }),
  readRule('dropbox', 'Dropbox', { nouns: `${FILES}, shared link+`, namings }),
  readRule('clickup', 'ClickUp', {
    nouns: 'task+, list+, space+, doc+, folder+, sprint+, goal+, board',
    namings,
  }),
  readRule('airtable', 'Airtable', {
    nouns: 'base+, table+, record+, row+, view+, field+, entries',
    namings,
  }),
  readRule('todoist', 'Todoist', {
    nouns: 'task+, project+, todo+, to-do+, inbox, label+, filter+, list',
    namings,
  }),
  readRule('sentry', 'Sentry', {
    nouns: 'issue+, error+, event+, alert+, project+, crashes, exception+, release+',
  }),
  readRule('supabase', 'Supabase', {
    nouns:
      'table+, project+, database+, db, schema+, migration+, edge function+, function+, branches, extension+, advisor+',
    namings,
  }),
  readRule('canva', 'Canva', {
    nouns: 'design+, presentation+, deck+, template+, folder+, brand kit+, post+',
  }),
  readRule('paypal', 'PayPal', {
    nouns: 'balance, payment+, transaction+, invoice+, payout+, dispute+, account, sales, activity',
    namings,
  }),
  readRule('github', 'GitHub', {
    nouns:
      'issue+, pr+, pull request+, repo+, repositories, notifications, commit+, branches, workflow+, gist+, release+',
    namings,
  }),
  readRule('discord', 'Discord', { nouns: 'message+, server+, channel+, dm+, mention+, thread+, friend+' }),
  readRule('hubspot', 'HubSpot', {
    nouns: 'deal+, contact+, companies, company, ticket+, pipeline+, lead+, crm, note+, task+',
    namings,
  }),
  readRule('microsoft', 'Outlook', {
    nouns: 'mail, email+, e-mail+, inbox, message+, draft+, folder+',
    namings: [...USUAL_NAMINGS, () => /^check (?:my )?outlook$/],
  }),
  readRule('microsoft', 'OneDrive', { nouns: FILES, namings }),
  readRule('microsoft', 'Teams', {
    word: String.raw`(?:microsoft|ms) teams|teams(?= (?:chat|message|channel|thread)s?\b)|(?<=\b(?:in|on) )teams(?! of\b)`,
    nouns: 'chat+, message+, channel+, thread+',
    namings: [NOUN, (word) => phrase`${TEAMS_TALK}.* (?:in|on) ${word}`],
  }),
  readRule('google', 'Google Docs', {
    word: 'google',
    nouns: 'doc+, document+, sheet+, spreadsheet+, drive',
    namings: [NOUN, () => /\bdocs\.google\.com\/(?:document|spreadsheets)\//],
  }),
]

/**
 * Either order works: "add a row to our airtable", or the service first with up to two words
 * before the noun, as in "create a notion meeting notes page". These nouns are things one can
 * create, so the lists are shorter than those for reading.
 */
export const WORK_WRITE = [
  writeRule('linear', 'Linear', { nouns: 'issue+, ticket+, bug+, task+' }),
  writeRule('notion', 'Notion', { nouns: 'page+, doc+, document+, note+' }),
  writeRule('atlassian', 'Jira', { nouns: 'ticket+, issue+, bug+, task+, stories, story, epic+' }),
  writeRule('clickup', 'ClickUp', { nouns: 'task+, list+, doc+, subtask+' }),
  writeRule('airtable', 'Airtable', { nouns: 'record+, row+, entries, entry' }),
  writeRule('canva', 'Canva', {
    nouns: 'design+, presentation+, deck+, post+, poster+, flyer+, logo+, stories, story, video+, graphic+',
  }),
  writeRule('microsoft', 'Outlook', { nouns: 'draft+, email+, e-mail+' }),
  writeRule('google', 'Google Docs', { word: 'google', nouns: 'doc+, document+' }),
]
