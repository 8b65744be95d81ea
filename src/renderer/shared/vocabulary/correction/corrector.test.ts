import { expect, it } from 'vitest'
import { createCorrector } from './corrector.ts'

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
  ],
]
const correct = createCorrector({
  voiceVocabularySnapshot: () => vocabulary,
  learnedCorrectionsSnapshot: () => [
    { heard: 'neve', meant: 'Niamh' },
    { heard: 'Niamh', meant: 'Nia' },
    { heard: 'super bass', meant: 'Supabase' },
  ],
  liveProjectNames: () => ['jarn-web', 'jarn-phone-app'],
})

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
  ['the dot example dot com', 'the dot example.com'],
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

it.each([
  'open slot machine',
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
