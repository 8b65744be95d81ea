/*
 * Runs everyday asks through a set of independent recognisers and checks which of them respond.
 * Groups of sample asks name the kinds that must hold and those that may, and the groups are
 * flattened into one test per ask. A recogniser that responds without being named fails the test,
 * so the samples guard against false matches as much as against missed ones. The recognisers are
 * called directly, so nothing here shows which one would win when two respond.
 */
import { expect, it } from 'vitest'
import { parseJobAsk } from '../../shared/daily/job-asks/parse-job-ask.ts'
import { isBackgroundProjectAsk } from './ask-kinds/background/parse.ts'
import { detectConnectorAsk } from './ask-kinds/connectors/detect.ts'
import { isAboutOwnRecords } from './ask-kinds/own-records.ts'
import { classifyPersonalDataAsk } from './ask-kinds/personal-data.ts'
import { classifyGitReadAsk, commitQuestionGitText } from './ask-kinds/repos/git-read.ts'
import { classifyGhReadAsk } from './ask-kinds/repos/pull-request-read.ts'
import { isRepoQuestion } from './ask-kinds/repos/repo-question.ts'
import { wantsWebSearch } from './ask-kinds/web-search.ts'
import { arithmeticAsk } from './local-asks/arithmetic/ask.ts'
import { localKeyboardIntent } from './local-asks/keyboard.ts'
import { parseTimerAsk } from './local-asks/timers/ask.ts'

/**
 * Months count from zero, so this is nine in the morning on a Tuesday in March, local time. A
 * fixed clock gives "at 5pm" and "tomorrow at 9" the same meaning on each run: here 5pm is eight
 * hours ahead.
 */
const NOW = new Date(2026, 2, 10, 9, 0).getTime()

/**
 * Results differ in type and only their truthiness counts, so a recogniser must return something
 * falsy for an ask it does not take. `satisfies` checks the signatures but keeps the literal keys,
 * from which `Kind` is derived; a plain `Record<string, …>` annotation would widen `Kind` to any
 * string. The order of the keys is also the order in which matches are reported.
 */
const RECOGNISERS = {
  // The platform is fixed so that the outcome does not depend on the machine that runs the tests.
  shortcut: (ask) => localKeyboardIntent(ask, 'darwin'),
  timer: (ask) => parseTimerAsk(ask, NOW),
  job: (ask) => parseJobAsk(ask, { now: NOW }),
  arithmetic: arithmeticAsk,
  // Reading and writing are separate kinds, so a group can demand one and forbid the other. One
  // detection has one verb, so both cannot hold for the same result, and an ask without a
  // connector gives undefined, which equals neither.
  connectorRead: (ask) => detectConnectorAsk(ask)?.verb === 'read',
  connectorWrite: (ask) => detectConnectorAsk(ask)?.verb === 'write',
  // A question about commits is first turned into git text. When there is none, the ask itself is
  // classified.
  git: (ask) => classifyGitReadAsk(commitQuestionGitText(ask) ?? ask),
  pullRequest: classifyGhReadAsk,
  repo: isRepoQuestion,
  background: isBackgroundProjectAsk,
  personal: classifyPersonalDataAsk,
  web: wantsWebSearch,
  ownRecords: isAboutOwnRecords,
} satisfies Record<string, (ask: string) => unknown>

/**
 * Derived from the table, so a misspelt kind in a group fails the type check instead of silently
 * never matching.
 */
type Kind = keyof typeof RECOGNISERS

/** The kinds in `is` must hold and those in `may` are free. No other kind may hold. */
interface Group {
  /**
   * An empty list means that no kind outside `may` responds. With several kinds, list them in the
   * order of `RECOGNISERS`, because the comparison is between arrays.
   */
  is: Kind[]
  /**
   * These kinds are skipped before their recogniser runs, so the test says nothing about them. A
   * kind must not stand in both lists: it would be filtered out of the result and then missed in
   * `is`.
   */
  may?: Kind[]
  /**
   * Spellings such as "whats" and lead-ins such as "um" or "hey" are part of what is tested, so
   * tidying them up would weaken the samples.
   */
  asks: string[]
}

/**
 * Many asks have a close counterpart in another group. "select all" is a shortcut but "select all
 * the photos from june" is not, and "how many branches does bank-api have" is background work
 * while the same question about the military is general. When a recogniser is widened, the groups
 * with an empty `is` show what it now takes by mistake, so a new false match belongs there and a
 * new missed ask in the group of its kind.
 */
const GROUPS: Group[] = [
  {
    is: ['shortcut'],
    may: ['ownRecords'],
    asks: [
      'new tab',
      'open a new tab please',
      'hey jarn close this tab',
      'can you reopen the last closed tab',
      'um go to the next tab',
      'select all',
      'zoom in',
      'press escape',
      'hit command shift t',
      'ok press enter',
    ],
  },
  {
    is: ['timer'],
    may: ['ownRecords'],
    asks: [
      'set a timer for 10 minutes',
      'hey can you set a 5 min timer',
      'timer 25 minutes',
      'um set a timer for half an hour please',
      'start a timer for an hour and a half',
      'set a pasta timer for eight minutes',
      'remind me in 20 minutes to take the laundry out',
      'remind me to call mom at 5pm',
      'ok remind me tomorrow at 9 to send the invoice',
      'cancel the timer',
      'how much time is left on my timer',
      'hows my timer doing',
    ],
  },
  {
    is: ['job'],
    may: ['personal', 'ownRecords', 'web'],
    asks: [
      'every weekday at nine summarise my unread mail',
      'hey can you check the build every hour',
      'um every friday at 5 send ben a summary of the week',
      'remind me every day at 8 to take my pills',
      'remind me each monday to submit my timesheet',
      'in 20 minutes check if the deploy went through',
      'tomorrow at 9 send the invoice to robin',
      'when a pdf lands in downloads rename it by its title',
      'let me know when a file shows up on my desktop',
      'what jobs do i have',
      'pause the unread mail job',
      'do the rename',
    ],
  },
  {
    is: ['arithmetic'],
    asks: [
      'whats 12 times 14',
      'what is 15% of 80',
      'hey whats 144 divided by 12',
      '23*47',
      'um what is two plus two',
      'calculate 1,200 / 16',
      'how much is 350 minus 75',
      'whats the square root of 81',
    ],
  },
  {
    is: ['connectorRead'],
    may: ['personal', 'ownRecords'],
    asks: [
      'what jira tickets are assigned to me',
      'hey show me my open jira issues',
      'any new tickets in jira',
      'find the lease pdf in my dropbox',
      'whats in my dropbox',
      'whats my stripe balance',
      'how much did we make on stripe last month',
      'can you list the failed stripe payments',
      'how many shopify orders came in today',
      'um what were my square sales yesterday',
      'whats my wise balance',
      'any news on my jira tickets',
      'find the pricing deck in dropbox',
    ],
  },
  {
    is: ['connectorWrite'],
    may: ['ownRecords'],
    asks: [
      'create a jira ticket for the login bug',
      'hey can you file a bug in jira about the broken export',
    ],
  },
  {
    is: ['git'],
    may: ['repo', 'ownRecords'],
    asks: [
      'git status',
      'what branch am i on',
      'hey whats the last commit',
      'show me the last 5 commits',
      'do i have any uncommitted changes',
      'can you list my branches',
      'um what did i commit yesterday',
    ],
  },
  {
    is: ['pullRequest'],
    may: ['repo', 'ownRecords', 'personal', 'connectorRead'],
    asks: [
      'show my open prs',
      'any pull requests waiting for my review',
      'hey whats the status of pr 482',
      'are the checks passing on pr #91',
      'list the open pull requests',
    ],
  },
  {
    is: ['repo'],
    may: ['ownRecords'],
    asks: ['is ci green on main', 'hey did the fix get merged', 'are the tests passing on master'],
  },
  {
    is: ['background'],
    may: ['ownRecords', 'repo'],
    asks: [
      'fix the failing tests in the background',
      'in the background update the readme for the billing project',
      'hey can you refactor the parser in the background',
      'have codex fix the lint errors in the background',
      'how many branches does bank-api have',
    ],
  },
  {
    is: ['personal'],
    may: ['ownRecords', 'connectorRead'],
    asks: [
      'whats on my calendar today',
      'hey do i have any meetings tomorrow',
      'when is my next meeting',
      'am i free friday afternoon',
      'did i get any new emails',
      'did sarah email me back',
      'um do i have any unread messages',
      'what did tom text me',
      'when is my electric bill due',
      'how much was my last phone bill',
      'find my tax return pdf',
    ],
  },
  {
    is: ['web'],
    asks: [
      'who won the lakers game last night',
      'whats the price of bitcoin right now',
      'hey whats the latest news on the election',
      'what is the current mortgage rate',
      'how is nvidia stock doing today',
      'search the web for the best standing desk',
      'whats the latest version of python',
      'um any news about the rail strike',
      'whats the latest news on shopify',
      'what is the shopify stock price',
    ],
  },
  {
    is: ['ownRecords'],
    may: ['personal'],
    asks: [
      'what was i working on yesterday',
      'hey what did we talk about earlier',
      'do you remember my wifi network name',
      'whats my goal for this week',
    ],
  },
  // The user's own affairs, which a web search cannot answer however fresh they sound.
  {
    is: [],
    may: ['personal'],
    asks: [
      'when does my flight leave today',
      'whats the latest on my amazon order',
      'how much did i spend on groceries this month',
      'what is my current bank balance',
      'any new emails',
    ],
  },
  // Real work that no shortcut, connector rule or repository read covers.
  {
    is: [],
    asks: [
      'refresh the page',
      'pull up my latest shopify orders',
      'please add a comment to the jira ticket saying its fixed',
      'create a folder called taxes in dropbox',
      'where is the login handled in this repo',
      'how does auth work in our codebase',
      'hey what does this repo do',
    ],
  },
  // Near misses that belong to the planner.
  {
    is: [],
    may: ['ownRecords'],
    asks: [
      "don't close the tab",
      'dont press enter yet',
      'put it on my tab',
      'close the tab with the recipe in it',
      'open a new tab and go to the bank',
      'copy the address into the form',
      'zoom in on the second photo',
      'join the zoom',
      'press the blue button',
      'select all the photos from june',
      'refresh my memory',
      'how do I set a timer on my iphone',
      "don't set a timer",
      'remind me what we were talking about',
      'remind me how to make a pivot table',
      'add a countdown timer to the landing page',
      'that took me 10 minutes',
      'call 555-1234',
      '415-555-1234',
      '12/25/2026',
      'remove the red car in the background',
      'theres a dog barking in the background',
      'type 2+2',
      'we are open 24/7',
      'meet me on square one',
      'we are back to square one',
      'make the image square',
      'add a red stripe to the logo',
      'create a logo like the stripe one',
      'open dropbox',
      'dont create a jira ticket for this',
      'write a poem about jira',
      'send a wise quote to dad',
      'commit this to memory',
      'i cant commit to friday',
      'write a pr statement about the outage',
      'blur the background',
      'why is my app running in the background',
      'change my desktop background',
      'remove the people in the background',
      'play some jazz in the background',
      'whats that noise in the background',
      'make the logo in the background lighter',
      'write an email to sarah about the launch',
      'whats a good subject line for a sales email',
      'hey how are you today',
      'good morning',
      'thanks thats all for now',
      'whats on my screen right now',
    ],
  },
  // General questions: a search can answer them, and the user's own data can't.
  {
    is: [],
    may: ['web'],
    asks: [
      'what are jira epics',
      'how much does shopify cost',
      'what is stripe',
      'is dropbox better than icloud',
      'who founded shopify',
      'what are the fees on stripe payments',
      'how many square feet are in an acre',
      'is it wise to transfer money on a weekend',
      'how many branches of government are there',
      'which branch of the bank is open on sunday',
      'what does git status do',
      'what is a pull request',
      'whats the difference between a commit and a branch',
      'what is the repo rate',
      'what is the shortcut for a new tab',
      'what is 9/11',
      'how many branches does the military have',
      'how many days are in a calendar year',
      'who invented email',
      'when was the bill of rights signed',
      'how old is bill gates',
    ],
  },
]

/**
 * `Object.keys` is typed as returning plain strings. The cast holds because the table is a literal
 * with no other keys.
 */
const KINDS = Object.keys(RECOGNISERS) as Kind[]
/**
 * A group without `may` gets an empty list, so `includes` can be called on each row. `as const`
 * makes the row a tuple, which gives the three test parameters their own types.
 */
const ROWS = GROUPS.flatMap(({ asks, is, may = [] }) => asks.map((ask) => [ask, is, may] as const))

// The title uses the first two values of the row, for example: reads "zoom in" as ["shortcut"].
// `may` is passed but not shown.
it.each(ROWS)('reads "%s" as %j', (ask, is, may) => {
  // Comparing the whole list catches missing and surplus kinds at once. For "remind me every day
  // at 8 to take my pills" the personal, ownRecords and web kinds are skipped, and the rest must
  // give exactly ["job"]. If the timer recogniser also took it, because of "remind me", the list
  // would be ["timer", "job"] and the failure would name the intruder.
  expect(KINDS.filter((kind) => !may.includes(kind) && RECOGNISERS[kind](ask))).toEqual(is)
})
