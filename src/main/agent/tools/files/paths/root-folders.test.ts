/*
 * Checks which wordings of an ask let a new file go directly into Documents. Each row pairs an ask
 * with whether unaskedRootFile should raise no objection, so true stands for a null result.
 */
import { expect, it } from 'vitest'
import { homeOf } from './home.ts'
import { unaskedRootFile } from './root-folders.ts'

it.each([
  ['put these numbers into a spreadsheet', true],
  ['turn this into a spreadsheet I can sort', true],
  ['Rent 900\nFood 300\nput these numbers into a spreadsheet', true],
  ['export the table to csv', true],
  ['make me a new text file with this', true],
  ['put this in a Word doc', true],
  ['What did I miss? Put it into a file.', true],
  ['write a letter to my landlord and save it', true],
  ['mach daraus eine Tabelle', true],
  ['make a presentation about boats', true],
  ['turn my notes into slides', true],
  ['save the summary', true],
  ['keep this short', false],
  ['Speichere die Zusammenfassung als Datei in Dokumente', true],
  ['did I write a document about taxes?', false],
  ['where did you save the report?', false],
  ['what does it say in this document?', false],
  ['explain to me what these files are', false],
  ['write to Ana about the spreadsheet', false],
])('a new file in Documents for "%s": %j', (asked, isWanted) => {
  // No ask contains the word "prices", so the rule that accepts a file named in the ask can't
  // decide a row.
  const path = '/Users/ada/Documents/prices.xlsx'
  expect(unaskedRootFile(path, homeOf('/Users/ada'), asked, undefined) === null).toBe(isWanted)
  // With wantsFile set, even the rows marked false must pass.
  expect(unaskedRootFile(path, homeOf('/Users/ada'), asked, undefined, true)).toBeNull()
})
