/*
 * Checks the sentence spoken about a commit, and feeds `gitSnapshot` hand-made output in the
 * NUL-separated form that git prints.
 */
import { expect, it } from 'vitest'
import { gitSnapshot, spokenCommit } from './last-commit.ts'

/**
 * Changes nothing, so the expectations can show the texts as git gave them.
 */
const redact = (text: string) => text

it.each([
  ['feat(ui)!: add dark mode', 'The last commit was “add dark mode”.'],
  ['chore:', 'There is a commit, but it has no subject.'],
])('says the commit "%s"', (subject, line) => {
  expect(spokenCommit(subject)).toBe(line)
})

it('reads the record of a commit with a rename, a picture and many files', () => {
  const head = ['a'.repeat(40), 'Tidy up', 'Kim', '2026-01-01']
  const files = Array.from({ length: 9 }, (_, n) => `1\t0\tf${n}.ts`)
  const output = [
    ...head,
    '',
    '\n2\t1\ta.ts',
    '-\t-\tlogo.png',
    '0\t0\t',
    'old.ts',
    'new.ts',
    ...files,
    '',
  ].join('\0')
  const snapshot = gitSnapshot(output, 'main', redact)
  // Twelve files are `a.ts`, the picture, the rename and nine more. The additions are 2 + 9 = 11.
  expect(snapshot).toMatchObject({
    totalFiles: 12,
    additions: 11,
    deletions: 1,
    binaryFiles: 1,
    branch: 'main',
  })
  expect(snapshot.files).toHaveLength(8)
  expect(snapshot.files[2]).toEqual({ path: 'new.ts', previousPath: 'old.ts', additions: 0, deletions: 0 })
  expect(() => gitSnapshot('x\0y\0z\0d', 'main', redact)).toThrow('invalid commit metadata')
  // The rename ends after its old path, so the new one is missing.
  expect(() => gitSnapshot([...head, '0\t0\t', 'old.ts'].join('\0'), 'main', redact)).toThrow(
    'incomplete rename',
  )
})
