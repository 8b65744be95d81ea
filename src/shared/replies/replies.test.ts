/*
 * Pins down how short replies are read: which choice a reply names, how choices shrink to labels,
 * which file names pass, and which lines merely interrupt or make small talk. The tests call the
 * functions with plain values and share no state. All but the last are tables in which similar
 * rows get different results, and so mark where a rule ends.
 */
import { expect, test } from 'vitest'
import { choiceIndexOf, choiceLabels, choiceNamed, shortChoiceLabel } from './choices.ts'
import { safeFileName } from './file-name.ts'
import { isInterruptWord } from './short-lines.ts'
import { matchIn, phraseTable, SMALL_TALK_PHRASES } from './small-talk.ts'

// The index counts from 0 and -1 means that no choice is named. With three choices, "option 3"
// gives 2, while "4", "0" and "10" are out of range.
test.each([
  ['The second one.', 1],
  ['option 3', 2],
  ['one', 0],
  ['4', -1],
  ['0', -1],
  ['10', -1],
  ['second please', -1],
  ['', -1],
])('among three choices, %j names index %i', (reply, index) => {
  expect(choiceIndexOf(reply, 3)).toBe(index)
})

// A number that is a choice's own text or start wins over its position: "3" among 2, 3 and 4 picks
// "3", not the third choice. "the third one" can only mean the position and picks "4".
test.each([
  ['3', ['2', '3', '4'], '3'],
  ['Three.', ['2', '3', '4'], '3'],
  ['1', ['2', '3', '4'], undefined],
  ['the third one', ['2', '3', '4'], '4'],
  ['2', ['5 minutes', '10 minutes'], '10 minutes'],
  ['4', ['3 pm', '4 pm', '5 pm', '6 pm'], '4 pm'],
  ['2', ['2026', '2027'], '2027'],
  ['10 Minutes', ['5 minutes', '10 minutes'], '10 minutes'],
  ['the second one, please', ['Anna Berg', 'Anna Lind'], 'Anna Lind'],
  ['No thanks', ['No', 'No thanks'], 'No thanks'],
  ['1', ['Yes', 'No'], 'Yes'],
  ['the first one', ['Yes', 'No'], undefined],
])('the reply %j to the choices %j picks %j', (reply, choices, picked) => {
  expect(choiceNamed(reply, choices)).toBe(picked)
})

// A path shrinks to its last part. Fifty letters without a break are cut to 35 plus the ellipsis.
test.each([
  ['2. Open /Users/me/projects/app in the editor', 'Open app in the editor'],
  ['Show ~/Documents/reports/2025/summary.pdf, please', 'Show summary.pdf, please'],
  ['Send the quarterly report, to a colleague', 'Send the quarterly report…'],
  ['x'.repeat(50), `${'x'.repeat(35)}…`],
])('shortChoiceLabel(%j) is %j', (label, short) => {
  expect(shortChoiceLabel(label)).toBe(short)
})

// Words shared at the start and the end are dropped, but the short last pair stays whole although
// both begin with "Keep the".
test.each([
  [
    ['Move the quarterly report to the folder Sales', 'Move the quarterly report to the folder Archive'],
    ['Sales', 'Archive'],
  ],
  [
    ['Send the signed contract to Anna Berg by mail', 'Send the signed contract to Tomas by mail'],
    ['Anna Berg', 'Tomas'],
  ],
  [
    ['Keep the file', 'Keep the folder'],
    ['Keep the file', 'Keep the folder'],
  ],
])('labels the choices %j as %j', (choices, labels) => {
  expect(choiceLabels(choices)).toEqual(labels)
})

// An empty result means refusal: "a/b" is not repaired to "ab".
test.each([
  ['Café notes.txt, please', 'Café notes.txt'],
  ...['in my documents', 'notes..txt', '.', 'a/b', 'a\\b', '-rf', '$(id)', 'a\nb'].map((name) => [name, '']),
])('safeFileName(%j) is %j', (raw, name) => {
  expect(safeFileName(raw)).toBe(name)
})

// The whole line must be an interruption, so "stop talking" counts and "stop the music" does not.
// "no" counts only beside another stop word.
test.each([
  ['Stop!', true],
  ['yes, stop', true],
  ['Wait, no, stop it.', true],
  ['wait, no!', true],
  ['you have to wait a second', false],
  ['I want you to stop', true],
  ['okay, that’s enough', true],
  ['stop for a second', true],
  ['no', false],
  ['that’s enough milk', false],
  ['actually, never mind', true],
  ['can you stop that please?', true],
  ['stop it now, Jarn', true],
  ['never mind, thanks', true],
  ['cancel the task', true],
  ["ok, stop what you're doing", true],
  ["stop everything you're doing", true],
  ['Hör auf damit!', true],
  ['Hör bitte auf', true],
  ['Arrête-toi', true],
  ['Arrête ça', true],
  ['forget about it', true],
  ['forget about the dentist', false],
  ['wait a second', true],
  ['stop talking', true],
  ['actually, make it blue', false],
  ['stop the music', false],
  ["never mind, I'll do it and you open Notes", false],
])('%j only interrupts: %s', (line, interrupts) => {
  expect(isInterruptWord(line)).toBe(interrupts)
})

// "yes" is no filler word, so "yes, thanks" stays unmatched where "All right, thanks" matches.
test.each([
  ["Hey Jarn, how's it going today?", 'how-are-you'],
  ['Are you there?', 'presence'],
  ['oh hey there', 'greeting'],
  ['okay then', undefined],
  ['thanks, now open Mail', undefined],
  ['All right, thanks', 'thanks'],
  ['yes, thanks', undefined],
])('small talk %j is %j', (ask, id) => {
  expect(matchIn(ask, SMALL_TALK_PHRASES)?.id).toBe(id)
})

test('a bare greeting matches no other table', () => {
  expect(matchIn('oh hey there', phraseTable({ help: ['help'] }))).toBeUndefined()
})
