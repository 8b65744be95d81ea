/*
 * Runs whole captions through one corrector, so the cases cover the brand, vocabulary, learned and
 * symbol steps together and in their real order. The first table lists captions that must change,
 * with the exact result. The second lists near misses that must come back untouched, which guards
 * against a rule that grows too eager. A change to one step can therefore break a case that seems
 * to belong to another.
 */
import { expect, it } from 'vitest'
import { createCorrector } from './corrector.ts'

/**
 * Several terms are bait for the second table. KubeCtl and CubeKtl stand together so that
 * "KubeKtl" resembles two terms and stays, and GPT-4 must not swallow "GPT-5".
 */
const vocabulary = [
  ...['PostHog', 'OmniFocus', 'Flickr', 'KubeCtl', 'CubeKtl', 'GPT-4', 'Marisol', 'iTerm2'],
  ...[
    'Sarah Johnston',
    'Elizabeth Martinez',
    'Christine',
    'McDonnell',
    'Grace',
    'Zhang',
    'iMovie',
    'McMillan',
    'OneDrive',
    'TextEdit',
  ],
]
/**
 * One learned result, "Niamh", is itself a heard phrase. "Neve's" must become "Niamh's" and not
 * "Nia's", which proves that corrections do not chain.
 */
const correct = createCorrector({
  voiceVocabularySnapshot: () => vocabulary,
  learnedCorrectionsSnapshot: () => [
    { heard: 'neve', meant: 'Niamh' },
    { heard: 'Niamh', meant: 'Nia' },
    { heard: 'super bass', meant: 'Supabase' },
  ],
  // One short ending and one long: "john phone app" is joined, but "yarn web" is left because
  // "web" is under the length that a misheard first word needs.
  liveProjectNames: () => ['jarn-web', 'jarn-phone-app'],
})

// The case ending in "app dot test.ts" pins a limit: "test" is no listed extension, so the inner
// "dot" stays a word.
it.each([
  ['Could you please launch slot please.', 'Could you please launch Slack please.'],
  ['Yarn, open notes', 'Jarn, open notes'],
  ["what is jahrn's version", "what is Jarn's version"],
  ['open john phone app and jarn web', 'open jarn-phone-app and jarn-web'],
  ['ask cloud code', 'ask Claude Code'],
  ["call Neve's office about super bass", "call Niamh's office about Supabase"],
  ['open (Post Hog) and Omni Focus.', 'open (PostHog) and OmniFocus.'],
  ["look at PostHogg's page", "look at PostHog's page"],
  ['git push dash dash dry dash run', 'git push --dry-run'],
  ['open Docs dot Example dot com', 'open docs.example.com'],
  ["go to Lowe's dot com", 'go to lowes.com'],
  ["go to lowe's dot com", 'go to lowes.com'],
  ['Go to Docs Dot Google Dot Com', 'Go to docs.google.com'],
  ['Go to Home Depot dot com.', 'Go to homedepot.com.'],
  ['Visit Bank of America dot com and log in', 'Visit bankofamerica.com and log in'],
  ['open AT&T dot com', 'open att.com'],
  ['Open Gmail and Amazon dot com', 'Open Gmail and amazon.com'],
  ['Open Safari amazon dot com', 'Open Safari amazon.com'],
  ['Tell Sarah Amazon dot com is down', 'Tell Sarah amazon.com is down'],
  ['Open One Drive', 'Open OneDrive'],
  ['Save it in On Drive', 'Save it in OneDrive'],
  ['Open Mail and visit Best Buy dot com', 'Open Mail and visit bestbuy.com'],
  ['the dot example dot com', 'the dot example.com'],
  ['Email Anna dot Schmidt at example dot com', 'Email anna.schmidt@example.com'],
  ['my email is Ben at example dot com', 'my email is ben@example.com'],
  ['add Ben at gmail.com to the list', 'add ben@gmail.com to the list'],
  ['edit src slash main slash app dot test dot ts', 'edit src/main/app dot test.ts'],
  ['cd to slash tmp', 'cd to /tmp'],
  ['ls slash tmp', 'ls /tmp'],
  ['open the dot env file', 'open the .env file'],
  ['rename max underscore retry underscore count', 'rename max_retry_count'],
  ['dunder init', '__init__'],
  ['localhost, 3000 and db colon 5432', 'localhost:3000 and db:5432'],
  ['const x fat arrow y arrow z', 'const x => y -> z'],
])('corrects "%s"', (heard, corrected) => {
  expect(correct(heard)).toBe(corrected)
})

// Many of these differ from a case above by one detail, such as "Open Drive." beside "Open One
// Drive".
it.each([
  'open slot machine',
  'Open Drive.',
  "Text Eddie that I'm late",
  'the early dot com boom',
  'look at gmail.com and email me at example.com',
  'Ben works at example.com',
  'run yarn install and buy some yarn',
  'run yarn web',
  'open POSTHOG and posthog',
  'use KubeKtl',
  'see docs/PostHogg and PostHogg.com and neve@example.com',
  'never call Mary Sole',
  'I like GPT-5',
  'email Sarah Johnson and Elizabeth Martin',
  'email Kristen and McDonald',
  'email Krause, Zheng and McMullen',
  'play I Love Lucy for the PostHogs',
  'press the right arrow key in the terminal',
  'write an arrow function',
  'the red arrow points to cats slash dogs',
])('leaves "%s" as heard', (heard) => {
  expect(correct(heard)).toBe(heard)
})
