/*
 * Checks which asks get a web search at once and with what query, and how the coarse location is
 * fetched, cached and asked for again. The two tables go through queryOf, which runs
 * instantWebPlan with a fixed date and place and reads the query back out of the plan. The
 * location tests move a clock of their own by hand, so none of them waits for real time, and their
 * backend answers from a list of replies and records what was sent.
 */
import { describe, expect, it } from 'vitest'
import { backendWith } from '../../../backend/call-as-user.testing.ts'
import { desktop } from '../../situation/desktop.testing.ts'
import { matchPublicWebResearchAsk } from '../../situation/web-asks/research.ts'
import { COARSE_LOCATION_RETRY_MS, COARSE_LOCATION_TTL_MS, createCoarseLocation } from './coarse-location.ts'
import { instantWebPlan } from './search-plan.ts'

/**
 * Gives the query of the plan's only step, or undefined when there is no plan. The step carries
 * its input as a JSON string, so it is parsed first.
 */
async function queryOf(said: string, place: object | null = { city: 'Portland', region: 'Oregon' }) {
  // Months count from zero in Date.UTC, so 2 is March, the month that the expected queries end in.
  // A day in mid-month keeps it March in every time zone.
  const deps = { now: () => Date.UTC(2026, 2, 14), weatherPlace: async () => place }
  // Without 'service' among the tools, instantWebPlan returns nothing before it looks at the
  // words, and the whole table of refused asks would pass without testing them.
  const plan = await instantWebPlan(desktop(said, { tools: ['service', 'answer'] }), deps)
  return plan && JSON.parse(plan.steps[0]!.input).query
}

// Rates, prices and the weather are rewritten into a set phrase, while other searches keep the
// user's words. Most of those get the month and year: "latest news from Ukraine" gains "March
// 2026". "NBA standings" gains only the year, and the 2025 budget gains nothing, as it names a
// year already.
it.each([
  ['What’s the weather like today?', 'current weather in Portland, Oregon'],
  ["what's the weather in Rome in Celsius", 'current weather in rome in celsius'],
  ['hey Jarn, is it raining in São Paulo right now', 'current weather in são paulo'],
  ['eur to usd rate', 'current EUR to USD exchange rate'],
  ['How much is one bitcoin worth?', 'current Bitcoin price USD'],
  ['price of gold in eur today please', 'current gold price EUR'],
  ['what is bitcoin right now', 'current Bitcoin price USD'],
  ["what's gold at?", 'current gold price USD'],
  ["what's the aapl stock price", 'current AAPL stock price USD'],
  ['general motors stock', 'current general motors stock price USD'],
  ['Jarn, can you tell me the latest news on fusion, please?', 'latest news on fusion March 2026'],
  ['latest news on the 2025 budget', 'latest news on the 2025 budget'],
  ['NBA standings', 'NBA standings 2026'],
  ['Who won the US Open?', 'Who won the US Open'],
  ['how many people use Linux', 'how many people use Linux'],
  ['what is market share', 'what is market share'],
  ['latest news from Ukraine', 'latest news from Ukraine March 2026'],
  ["what's the latest version of Python", "what's the latest version of Python March 2026"],
  ["what's the newest iPhone", "what's the newest iPhone March 2026"],
  ['any news on the election?', 'any news on the election March 2026'],
  ['news from the White House', 'news from the White House March 2026'],
  ['news about Lockheed contracts', 'news about Lockheed contracts March 2026'],
  ['what happened in gaza today?', 'what happened in gaza today March 2026'],
  ['news from around the world', 'news from around the world March 2026'],
  ['latest news from the BBC', 'latest news from the BBC March 2026'],
  ['how much is the latest iPhone?', 'how much is the latest iPhone March 2026'],
  ['any news on the peace talks?', 'any news on the peace talks March 2026'],
  ['Any news from Ukraine?', 'Any news from Ukraine March 2026'],
  ['Any good news today?', 'Any good news today March 2026'],
  ['What did Apple announce today?', 'What did Apple announce today March 2026'],
  ["What's the latest on the war in Ukraine?", "What's the latest on the war in Ukraine March 2026"],
])('searches at once for %j', async (said, query) => {
  // The match is exact, letter case included: a city from the user's words comes out as "rome",
  // but the place from the deps keeps its capitals.
  expect(await queryOf(said)).toBe(query)
})

// Many of these are near misses of the asks above: "what is bitcoin right now" searches, "What is
// bitcoin?" doesn't. The weather asks still have Portland as their place, so they aren't refused
// for lack of one.
it.each([
  'usd to usd',
  'cat to dog',
  'sell apple stock',
  'how much is a coffee',
  'how much is my bitcoin worth',
  'What is bitcoin?',
  'what is a penny stock',
  'how is the stock',
  'weather in one two three four five',
  'weather in Rome at 5',
  'is it going to rain in an hour',
  "what's the weather tomorrow",
  'weather\nin Paris',
  'open the latest news',
  "what's my latest email?",
  "what's the latest commit?",
  "what's the latest on harbor?",
  "what's the latest on the roof repair?",
  'what happened in the standup today?',
  'What happened in Jira today?',
  'What did Anna announce today?',
  "what's the latest phone bill?",
  "What's the latest on the office in London?",
  'latest news on the contract with Henderson',
  'latest news from Anna',
  "any news on Ben's visa?",
  'News from the CEO',
  'any news from the London team?',
  'any news on the London flat?',
  'any news on the markets report?',
  'any news?',
  'good news, the build works',
  'Who won the argument?',
  'Who won the sales contest?',
  "the latest news on Sarah's pregnancy",
  'any news about Sarah?',
  "what's the latest from Anna?",
  "what's the latest with Anna?",
  'what happened with Ben yesterday?',
  'latest blood test results',
  'what is in stock',
  "what's the temperature in the server room",
  "what's the temperature in celsius",
  'tell Will the news',
  'which is the newest photo?',
  "what's the current price?",
  "what's the weather in May?",
  'what about the latest one?',
  'who won that?',
  'why is the news so slow?',
  'tell me the news every morning',
  "what's on today?",
  'How many people live in Lima?',
])('leaves %j to the planner', async (said) => {
  expect(await queryOf(said)).toBeUndefined()
})

it('does not guess the place of the weather, and never searches for an ask that follows or points', async () => {
  // With no place, the ask must also fail the research match, or it would be searched for without
  // saying where.
  expect(await queryOf("what's the weather", null)).toBeUndefined()
  // Each context holds a single field, so each one has to be enough by itself to refuse the ask.
  for (const context of [{ follows: 'a' }, { pointing: true }, { pendingConfirm: {} }])
    expect(matchPublicWebResearchAsk('latest news', context)).toBe(false)
})

describe('the coarse location', () => {
  // The clock starts at 0, as does the time of the next refresh, so the first call asks the
  // backend at once.
  function locationWith(...args: Parameters<typeof backendWith>) {
    const { callAsUser, sent } = backendWith(...args)
    let now = 0
    const { refreshCoarseLocationInBackground } = createCoarseLocation(callAsUser, () => now)
    // Moves the clock first and then refreshes, so each time is counted from the call before, not
    // from the start.
    function refreshIn(ms: number) {
      now += ms
      return refreshCoarseLocationInBackground()
    }
    return { refreshIn, sent }
  }

  it('is cleaned, shared by concurrent calls, and kept through a failure', async () => {
    // What is left after cleaning: the tab and line break become one space, the region "N/A"
    // counts as missing, and the two-letter country is put in capitals.
    const lima = { city: 'Lima Centro', country: 'PE' }
    const { refreshIn, sent } = locationWith([
      { location: { city: ' Lima\t\nCentro', region: 'N/A', country: 'pe' } },
      500,
    ])
    // Both calls start before the first reply arrives and share one request. A second request
    // would have used up the 500 that is meant for later.
    expect(await Promise.all([refreshIn(0), refreshIn(0)])).toEqual([lima, lima])
    // A location with a city holds for an hour, so a minute later nothing is sent.
    await refreshIn(COARSE_LOCATION_RETRY_MS)
    expect(sent).toEqual([{ mode: 'geo', surface: 'desktop' }])
    // The clock is now at 3,660,000, past the hour, so the second request goes out and fails. The
    // old city stays, and the next try has to wait a minute, so the call 1 ms later sends nothing.
    // The items are evaluated in order, so the count is read after both calls.
    expect([await refreshIn(COARSE_LOCATION_TTL_MS), await refreshIn(1), sent.length]).toEqual([
      lima,
      lima,
      2,
    ])
  })

  it('is asked for again sooner when it has no city, and never while signed out', async () => {
    const { refreshIn } = locationWith([
      { location: { country: 'xx' } },
      { location: { country: 'Peru' } },
      { location: { city: 'Lima' } },
    ])
    // "xx" is dropped as an unknown country, which leaves no location. The call at 1 ms must not
    // ask again, or it would already return Peru.
    expect([await refreshIn(0), await refreshIn(1)]).toEqual([null, null])
    // The clock stands at 60,001, past the retry time of 60,000. Peru isn't two letters long, so
    // it keeps its case, and without a city the short wait applies again.
    expect(await refreshIn(COARSE_LOCATION_RETRY_MS)).toEqual({ country: 'Peru' })
    expect(await refreshIn(COARSE_LOCATION_RETRY_MS)).toEqual({ city: 'Lima' })
    // Nothing may reach the backend when nobody is signed in, and the result is the cached value,
    // which is still null.
    const signedOut = locationWith([], { signedIn: false })
    expect([await signedOut.refreshIn(0), signedOut.sent]).toEqual([null, []])
  })
})
