/*
 * Pins down what grounding changes, what it must leave alone and how it rates the result. The
 * cases share one context, whose apps and people are close in sound or spelling to the words
 * heard. Typed typos, the gloss for intents and the search for people are tested directly, without
 * that context.
 */
import { expect, it } from 'vitest'
import type { TranscriptContext } from './context.ts'
import { groundTranscript } from './ground.ts'
import { glossForIntent } from './intent-gloss.ts'
import { minePeople } from './people.ts'
import { fixTypedTypos } from './typed-typos.ts'

const context: TranscriptContext = {
  installedApps: [
    'Safari',
    'Calculator',
    'Calendar',
    'Figma',
    'Bear',
    'Boar',
    'Notes',
    'Chess',
    'Books',
    'Microsoft Word',
  ],
  destinations: ['Work'],
  openApps: [],
  knownNames: [],
  people: ['Karl', 'John', 'Tom', 'Daniel', 'Steven', 'Mira', 'Rich', 'Zack', 'Lidia'],
}

// Compares only the text and the raw transcript, so a wrong reason or confidence would pass here.
it.each([
  ['OPEN SAFARI AND FIND THE API FOR MY iPhone', 'Open Safari and find the API for my iPhone'],
  ['up a new document', 'Open up a new document'],
  ['up the sound settings', 'Open up the sound settings'],
  ['open the and check mail', 'open and check mail'],
  ['euh, find my notes, alors, from today', 'find my notes, from today'],
  ['¿Cuánto es dos más 3,5?', '2 + 3.5'],
  ['Öffne Rechner.', 'open Calculator.'],
  ['Öffne die letzte Mail', 'Öffne die letzte Mail'],
  ['Öffne den Kalender, bitte.', 'open Calendar.'],
  ['Please open sofari app and read the news.', 'Please open Safari and read the news.'],
  ['send it to Carl', 'send it to Karl'],
  ['send it to Zach and Lydia', 'send it to Zack and Lidia'],
])('grounds "%s"', (heard, text) => {
  expect(groundTranscript(heard, context)).toMatchObject({ text, heard })
})

// Near misses of the rules above: names with another sound, asks that are complete as they stand,
// and objects that are no app or already a right name. The empty corrections show that no pass
// touched them.
it.each([
  'pick option A or B',
  'what is the difference between a and an?',
  'up the volume',
  'up the volume 10%',
  'up a notch',
  'up the budget to 500',
  'open calendly',
  'open notes',
  'open the sofari',
  'open sofari reading list',
  'open cursor',
  'open chase',
  'open box',
  'open word',
  'send it to Joan',
  'send it to Thomas, Danielle, Stephanie, Johnny and Mila',
  'send it to Rick and Myra',
  'not Karl but Carl',
])('leaves "%s" as heard', (heard) => {
  const { text, corrections, didYouMean } = groundTranscript(heard, context)
  expect([text, corrections, didYouMean]).toEqual([heard, [], undefined])
})

// "Biar" is one edit from both Bear and Boar, and both are merely installed, so score and rank
// tie. Opening Boar gives it a lower rank, which settles the tie.
it('offers the first of two apps that fit equally well, and takes the one that is open', () => {
  expect(groundTranscript('launch biar', context)).toMatchObject({
    text: 'launch biar',
    didYouMean: 'launch Bear',
    confidence: 0.45,
  })
  expect(groundTranscript('launch biar', { ...context, openApps: ['Boar'] }).text).toBe('launch Boar')
})

// Four words at 0.1 give 0.4 + 0.05 = 0.45 and an offer. Three words are too few to rate and stay
// at 1, and the correction of "figmah" lifts 0.45 to 0.8.
it.each([
  ['what is on today', 0.1, 0.45, 'What is on today'],
  ['what time now', 0.1, 1, undefined],
  ['open figmah for me', 0.1, 0.8, undefined],
  ['what is on today', 0.9, 1, undefined],
])('rates "%s" at a language probability of %f', (heard, languageProbability, confidence, didYouMean) => {
  const grounding = groundTranscript(heard, context, { languageProbability })
  expect([grounding.confidence, grounding.didYouMean]).toEqual([confidence, didYouMean])
})

// The last three are close to "create", "open" and "launch" but are words of their own, so they
// must survive.
it.each([
  ['Opne Safari', 'Open Safari'],
  ['please serch for cats', 'please search for cats'],
  ['closse this tab', 'close this tab'],
  ['created yesterday?', 'created yesterday?'],
  ['oven timer', 'oven timer'],
  ['lunch ideas', 'lunch ideas'],
])('reads the typed "%s" as "%s"', (typed, fixed) => {
  expect(fixTypedTypos(typed)).toBe(fixed)
})

// Only the opening is put into English; the rest stays in Spanish.
it('glosses a how-to question of another language', () => {
  expect(glossForIntent('¿Cómo puedo exportar esto?')).toBe('how do I exportar esto?')
})

it('finds people by their relation and by what is done with them', () => {
  // "The" and "Friday" also fit the pattern for a name after a preposition, so their absence shows
  // that ask words are filtered out.
  const texts = [
    'My cofounder Maya likes tea',
    'Lunch with Tom tomorrow',
    'Ines is our designer',
    'Went to The.',
    'Moved from Friday, sadly',
  ]
  expect(minePeople(texts)).toEqual(['Maya', 'Tom', 'Ines'])
})
