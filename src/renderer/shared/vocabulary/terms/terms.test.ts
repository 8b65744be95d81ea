/*
 * Pins down how vocabulary terms are cleaned, mined, corrected and ranked. The expectations
 * compare whole arrays, so order counts as much as membership. The tests share no data; only the
 * last one moves the clock, and it keeps its storage in a plain map.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { boundKeyterms } from '../../../../shared/voice/vocabulary-term.ts'
import { buildVoiceVocabulary, vocabularyForHold } from './build.ts'
import { readLearnedVocabulary } from './learned.ts'
import { mineEntities } from './mine-entities.ts'
import { looksNonDictionary } from './non-dictionary.ts'
import { createSaidTerms } from './said-terms.ts'

// Also runs after a failed test, so a faked clock can't leak into the next one.
afterEach(() => void vi.useRealTimers())

it('tells names from dictionary words', () => {
  const names = ['GitHub', 'iPhone', 'mp3', 'foo_bar', 'my-app', 'Nguyen', 'Flickr']
  const words = ['1.2.3', 'hmm', 'x', 'street', 'Calendar', 'Through']
  // Filtering both lists together catches a missed name as well as an accepted word.
  expect([...names, ...words].filter(looksNonDictionary)).toEqual(names)
})

it('keeps the first spelling of each clean term, and no address or secret', () => {
  const refused = ['a b c d e f', '{x}y', 'Zürich', '42', 'ada@example.com', `ghp_${'a1B2'.repeat(9)}`, 7]
  // The repeated "deep work" and the refused entries use up no place, so Figma is the second term
  // and "cut" falls beyond the maximum of 2.
  expect(boundKeyterms([' Deep   Work ', ...refused, 'deep work', 'Figma', 'cut'], { max: 2 })).toEqual([
    'Deep Work',
    'Figma',
  ])
})

it('ranks the sources, and takes only unusual names from the installed apps', () => {
  const vocabulary = buildVoiceVocabulary({
    installedApps: ['Calculator', 'iterm2', 'OmniFocus', 'Notes'],
    locale: 'de-CH',
    workspaceNames: ['Writing'],
    learnedTerms: ['Niamh'],
    contextApps: ['iTerm2'],
  })
  // The context app's spelling iTerm2 wins over the installed iterm2. Calculator and Notes are
  // plain words, so OmniFocus is all that the installed apps add.
  expect(vocabulary).toEqual(['iTerm2', 'Rechner', 'Notizen', 'Niamh', 'Writing', 'OmniFocus'])
})

it('sends recently mentioned terms before the apps in use', () => {
  const options = { recent: ['ask NIAMH'], contextApps: ['figma', 'Notes'], max: 4 }
  // Matching ignores case and yields the vocabulary's spelling. Notes gets in without being in the
  // vocabulary, and Beta is cut by the maximum of 4.
  expect(vocabularyForHold(['Alpha', 'Beta', 'Figma', 'Niamh'], options)).toEqual([
    'Niamh',
    'Figma',
    'Notes',
    'Alpha',
  ])
})

it('mines names by weight, without the first word of a sentence', () => {
  const texts = ['Lunch is with Ada Lovelace, Bob. Deploy to GitHub', 'The code is on GitHub']
  expect(mineEntities(texts)).toEqual(['GitHub', 'Ada Lovelace', 'Ada', 'Bob', 'Lovelace'])
})

it('takes the verb of an ask for no part of the name after it', () => {
  // Pay is an ask word too, so it stays inside Apple Pay but isn't listed alone.
  expect(mineEntities(['Check Gmail', 'We use Apple Pay'])).toEqual(['Apple Pay', 'Gmail', 'Apple'])
})

it('reads the newest current correction of each phrase', () => {
  const row = (heard: string, meant: string, more = {}) => ({
    kind: 'vocab' as const,
    text: '-',
    heard,
    meant,
    ...more,
  })
  const rows = [
    row('neve', 'Neave', { createdAt: 1 }),
    row('Neve', 'Niamh', { createdAt: 2 }),
    row('sigma', 'Figma', { validTo: 3 }),
    row('code', 'Claude Code'),
  ]
  // The two spellings of "neve" count as one phrase, and the newer row wins. The Figma row has
  // ended.
  expect(readLearnedVocabulary(rows)).toEqual([{ heard: 'Neve', meant: 'Niamh' }])
})

it('ranks a spoken term once it recurs, drops it when it is corrected, and lets terms fade', () => {
  vi.useFakeTimers()
  const stored = new Map<string, string>()
  const said = createSaidTerms({
    getItem: (key) => stored.get(key) ?? null,
    setItem: (key, value) => stored.set(key, value),
  })
  said.noteSaidText('open GitHob', 'voice', 'ada')
  expect(said.saidTermsRanked('ada')).toEqual([])
  said.noteSaidText('close GitHob', 'voice', 'ada')
  expect([said.saidTermsRanked('ada'), said.saidTermsRanked('bob')]).toEqual([['GitHob'], []])
  said.noteCorrectedTerm('githob', 'GitHub', 'ada')
  // The correction ranks at once, without having to recur.
  expect(said.saidTermsRanked('ada')).toEqual(['GitHub'])
  vi.advanceTimersByTime(90 * 24 * 3_600_000)
  expect(said.saidTermsRanked('ada')).toEqual([])
})
