/*
 * Fixes how asks are shortened into task titles. One table covers the plain title, one the title
 * after a correction, and one the ellipsis that marks a cut within a clause. Envelopes built by
 * writeEnvelope stand in for conversations of several turns.
 */
import { expect, it } from 'vitest'
import { correctedTaskTitle, shownTaskTitle, TITLE_FALLBACK, taskDisplayTitle } from './display-title.ts'
import { writeEnvelope } from './envelope.ts'

// The status report row first keeps eight words, "send the long weekly status report to the", then
// drops "the" and "to" because a title must not end on them. An address goes together with its
// preposition, unless only one word would remain: then its host is shown. In the envelope rows a
// later turn takes over the title only if it is a complete ask by itself.
it.each([
  ['hey jarn, can you open my notes', 'Open my notes'],
  ["find out what i'm missing. Then tell me", "Find out what I'm missing."],
  ['send the long weekly status report to the New York office', 'Send the long weekly status report'],
  ['open https://www.example.com/a?b=1', 'Open example.com'],
  ['read the news on https://example.com/today', 'Read the news'],
  [writeEnvelope(['delete the red files', 'no, the blue ones']), 'Delete the red files'],
  [writeEnvelope(['delete the red files', 'just the PDFs']), 'Delete the red files'],
  [writeEnvelope(['delete the red files', 'open my calendar now']), 'Open my calendar now'],
  [
    'my nephew says you can see in the terminal how much space is left on the disk. how much have I got?',
    'How much have I got?',
  ],
  [
    'Tell me the difference between a crocodile and an alligator. Keep it short.',
    'Tell me the difference between a crocodile',
  ],
  ['How long do I boil eggs for a large family of teenagers? I like them soft.', 'How long do I boil eggs'],
  [
    "I'd like a quiet hotel in Lisbon for the second week of May. Find a cheap one.",
    "I'd like a quiet hotel in Lisbon",
  ],
  [
    'My phone is full of old photos from the last three trips. It is a mess. Help me clean up.',
    'Help me clean up.',
  ],
  [
    'make a note called Packing with socks... actually no, not a note, make it a text file on my desktop',
    'Make it a text file on my desktop',
  ],
  ['put the meeting on Monday, no wait, Tuesday', 'Put the meeting on Monday, no wait, Tuesday'],
  ['order a pizza, no wait, a burger, and pay with PayPal', 'Order a pizza, no wait, a burger'],
  ["text Ana I can't come, sorry, no time today, start without me", "Text Ana I can't come, sorry, no time"],
  ["tell Mara in Chat I'm coming at 7, no wait, at 8", "Tell Mara in Chat I'm coming"],
  ['delete the note about the dentist, no sorry, I mean the one about the car', 'Delete the note'],
  ['put the blanket in the cart... no forget it, just tell me what it costs', 'Just tell me what it costs'],
  [
    'rename a.txt to b.txt, hm, leave the name, put it into Documents',
    'Leave the name, put it into Documents',
  ],
  ['email Ben - actually, no wait, text him that I am late', 'Text him that I am late'],
  ['tell Ben: no, wait, call me first', 'Tell Ben: no, wait, call me first'],
  ['find the invoice from Deutsche Telekom and send it to me', 'Find the invoice from Deutsche Telekom'],
  ['see why there is no actually open shop', 'See why there is no actually open shop'],
  ['mail the plan to Dr. Smith today', 'Mail the plan to Dr. Smith today'],
  ['delete the note "Plan B"', 'Delete the note "Plan B"'],
  ['“open my notes”', 'Open my notes'],
  ['would you mind closing these tabs', 'Closing these tabs'],
  ['can you mind the step', 'Mind the step'],
  ['what did i send to Mara?', 'What did I send to Mara?'],
  ['find the note i wrote', 'Find the note I wrote'],
  ['am i free tomorrow', 'Am I free tomorrow'],
  ['lancia i test', 'Lancia i test'],
  ['hai trovato i test?', 'Hai trovato i test?'],
  [' ', TITLE_FALLBACK],
])('titles %j as "%s"', (ask, title) => {
  // Where a correction is cut off, the detail it replaced must go too: "at 7, no wait, at 8" loses
  // "at 7", since the title would otherwise state the wrong time. "Monday, no wait, Tuesday" fits
  // in eight words and stays whole.
  expect(taskDisplayTitle(ask)).toBe(title)
})

// A correction becomes the title only when it says what to do or take instead. "That's the wrong
// folder" names no replacement and "and then open Notes" merely adds a step, so both keep the
// first message.
it.each([
  ["tell Tomas I'm late", 'no, tell Mara instead', 'Tell Mara instead'],
  ['delete the red files', 'no, the blue ones', 'The blue ones'],
  ['write that we meet on Monday', 'Tuesday, not Monday', 'Tuesday, not Monday'],
  ['sum up the report', "that's the wrong folder", 'Sum up the report'],
  ['delete the red files', 'and then open Notes', 'Delete the red files'],
])('titles the report of "%s" after the later message "%s" as "%s"', (first, later, title) => {
  expect(correctedTaskTitle(writeEnvelope([first, later]))).toBe(title)
})

// No ellipsis appears when the cut falls at a clause end, such as the comma after "landlord", or
// when a lone verb is dropped: "Set the volume to 30% and then pause" loses "and then pause".
// After "and", "order" counts as a noun, so that title stays cut within its clause.
it.each([
  ["nice, put one in the basket but don't buy it yet", 'Nice, put one in the basket…'],
  ["throw away the letter to my landlord, I don't need it", 'Throw away the letter to my landlord'],
  ['put one in the basket. Thanks!', 'Put one in the basket.'],
  ['read the story on The Tideline and put the points in a note', 'Read the story on The Tideline'],
  ['work out 87.60 plus a 10% tip, split between 4 people', 'Work out 87.60 plus a 10% tip'],
  ['set the volume to 30% and then pause the video', 'Set the volume to 30%'],
  [
    'find a shop for hiking, climbing and running shoes in Berlin',
    'Find a shop for hiking, climbing and running…',
  ],
  ['show me the three biggest sales and order figures of May', 'Show me the three biggest sales and order…'],
])('marks a title that is cut within a clause: %s', (ask, title) => {
  expect(shownTaskTitle(ask)).toBe(title)
  // A finished title passed in again must come back unchanged, without further cuts or a second
  // ellipsis.
  expect(shownTaskTitle(title)).toBe(title)
})
