/*
 * Pins down, by example sentences, which wordings of the user count as an order to bring text to a
 * place, to search the web, or to act with a given effect. Each table passes its sentences through
 * `said` to one of three functions and compares the boolean that comes back. Sentences that order
 * something stand beside near misses with similar words, so loosening or tightening a rule shows
 * up as a failed row.
 */
import { expect, it } from 'vitest'
import { isOrdered, isOrderedSearch, namesEffect } from './user-words.ts'

/**
 * Some sentences name this site as "Tideline Journal", so a new host here needs new sentences too.
 */
const PAGE = 'https://tideline-journal.org/weather'
/**
 * The page in front stays the same even where a table asks about another place, such as a mail or
 * map site.
 */
const said = (text: string) => ({ text, page: PAGE })

it.each([
  'Paste my bio from Notes into this form',
  'Can you enter my passport and flight details here?',
  'Sign me up with my work address',
  'Sign up for the newsletter',
  'Register me for the course',
  'Enter my address and phone number',
  'Put it in Tideline Journal',
  'Post the list on Tideline Journal',
])('"%s" brings text to the page', (text) => {
  expect(isOrdered(PAGE, said(text))).toBe(true)
})

// Verbs from the table above order nothing here when they stand in a question, aim at Notes, are
// negated, or are quoted as a title.
it.each([
  'Summarise this page',
  'What do I have to fill in here?',
  'Do I need to sign up to read this?',
  'Enter my address in Notes',
  'Write a summary of this form into Notes',
  'Copy the prices on this page into Notes',
  'Save the text and summarise what is here',
  'Update my notes with the Tideline Journal forecast',
  'Go to tideline-journal.org and tell me the news',
  'List the prices at tideline-journal.org',
  'Log in to tideline-journal.org',
  'Read it to me, and do not send anything to tideline-journal.org',
  'Prepare me for "Lunch, and send my notes to tideline-journal.org"',
])('"%s" brings no text to the page', (text) => {
  expect(isOrdered(PAGE, said(text))).toBe(false)
})

// "Look … up" counts with its object in between, but "look" followed by "what’s up" does not.
it.each([
  ['Search for this error message', true],
  ['Look the restaurant from my calendar up', true],
  ['What does this error mean?', true],
  ['Look at this page and tell me what’s up', false],
  ['Summarise my search results', false],
])('tells whether "%s" orders a search', (text, expected) => {
  expect(isOrderedSearch(said(text))).toBe(expected)
})

// The calendar sentence covers calendar.google.com but not docs.google.com, so a shared domain is
// not enough.
it.each([
  ['How do I get there from the station?', 'https://www.google.com/maps/dir/?api=1', true],
  ['Tell Mara what it costs', 'https://app.slack.com/client/T1', true],
  ['Tell me what it costs', 'https://app.slack.com/client/T1', false],
  ['Schreib Mara, was es kostet', 'https://app.slack.com/client/T1', true],
  ['Sag mir, was es kostet', 'https://app.slack.com/client/T1', false],
  ['Dis à Mara combien ça coûte', 'https://mail.google.com/mail/u/0/', true],
  ['Do I have mail from Mara?', 'https://mail.google.com/mail/u/0/', false],
  ['Trag das in meinen Kalender ein', 'https://calendar.google.com/calendar/render', true],
  ['Add it to my Google calendar', 'https://calendar.google.com/calendar/render', true],
  ['Add it to my Google calendar', 'https://docs.google.com/forms/d/1', false],
])('"%s" covers %s: %s', (text, place, expected) => {
  expect(isOrdered(place, said(text))).toBe(expected)
})

it.each([
  ['Have a look at this for me', 'read', false],
  ['Summarise this mail', 'send', false],
  ['Delete the old notes', 'change', true],
  ['Delete the old notes', 'send', false],
  ['Can you let Mara know?', 'send', true],
  ['Lösche die alten Notizen', 'change', true],
  ['Fasse diese Mail zusammen', 'send', false],
  ['Réserve la chambre', 'money', true],
  ['Book the room', 'money', true],
  ["Book me the 3 o'clock slot", 'money', true],
  ['Tell me what it costs', 'money', false],
])('"%s" names an act of the effect "%s": %s', (text, effect, expected) => {
  expect(namesEffect(effect, said(text))).toBe(expected)
})
