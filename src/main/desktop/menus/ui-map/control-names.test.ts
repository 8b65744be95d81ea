/*
 * Pins down which labels count as names, which controls still need one, and what word stands for a
 * group. The functions build on one another: nameVerdict asks looksLikeContent, and
 * isUnnamedChrome asks nameVerdict, so a failure in the first table can explain failures further
 * down.
 */
import { expect, test } from 'vitest'
import { groupKind, isUnnamedChrome, looksLikeContent, nameVerdict } from './control-names.ts'

// Digits of all scripts are weighed against letters: "٣٤" has two against none and is content,
// "Ärger 2" has one against five and isn't.
test.each([
  ['17.2', true],
  ['3', true],
  ['report.pages', true],
  ['Mara@work', true],
  ['Documents/Letters', true],
  ['Ärger 2', false],
  ['٣٤', true],
  ['Search…', false],
  ['Search...', false],
])('distinguishes content from names: %s', (label, expected) => {
  expect(looksLikeContent(label)).toBe(expected)
})

// The window's title is compared in whole words and in both directions, so "Books" is part of
// "Books to read" but "Book" isn't. The label of eight words is one over the limit.
test.each([
  ['New  Note', 'title', 'name'],
  ['', 'title', 'unnamed'],
  ['New Note', 'none', 'unnamed'],
  ['New Note', 'value', 'value'],
  ['one two three four five six seven eight', 'title', 'long'],
  ['Makes a new note here.', 'tooltip', 'sentence'],
  ['Notes.txt', 'title', 'content-shape'],
  ['Books', 'title', 'window-title'],
  ['Books to read – Notes', 'title', 'window-title'],
  ['Book', 'title', 'name'],
] as const)('judges a label by where it comes from: %s (%s)', (label, source, verdict) => {
  expect(nameVerdict(label, source, 'Books to read')).toBe(verdict)
})

/**
 * Without a label and outside the content, this button needs a name, so a row below changes just
 * the fields that decide its case.
 */
const button = {
  role: 'AXButton',
  label: '',
  labelSource: 'none',
  inContent: false,
  inToolbar: false,
} as const

test.each([
  [button, true],
  [{ ...button, inContent: true }, false],
  [{ ...button, role: 'AXStaticText' }, false],
  [{ ...button, role: 'AXTextField' }, false],
  [{ ...button, role: 'AXTextField', inToolbar: true }, true],
  [{ ...button, label: 'Makes a new note here.', labelSource: 'title' }, true],
  [{ ...button, label: 'Notes.txt', labelSource: 'title' }, false],
  [{ ...button, label: 'Save', labelSource: 'title' }, false],
] as const)('finds controls that need a name: %o', (control, expected) => {
  expect(isUnnamedChrome(control)).toBe(expected)
})

// A role description wins over the role unless it exceeds 24 characters, as the third one does.
test.each([
  [{ role: 'AXTabGroup', label: '' }, 'tab group'],
  [{ role: 'AXGroup', label: '', roleDescription: ' Toolbar ' }, 'toolbar'],
  [{ role: 'AXToolbar', label: '', roleDescription: 'a description that goes on and on' }, 'toolbar'],
  [{ role: '', label: '' }, 'group'],
])('names the kind of a group: %o', (group, kind) => {
  expect(groupKind(group)).toBe(kind)
})
