/*
 * Feeds small ini texts to `firefoxUserProfile` and compares the exact path, or undefined where no
 * profile may be chosen. Nothing is read from disk, so the folder need not exist.
 */
import { expect, it } from 'vitest'
import { firefoxUserProfile } from './firefox-profile.ts'

const FOLDER = '/Users/ada/Library/Application Support/Firefox'
/**
 * The last newline lets sections be joined with `+`: without it, the next header would land on the
 * line of the last key.
 */
const profile = (n: number, lines: string) => `[Profile${n}]\nName=p${n}\n${lines}\n`

// In the first row no profile section has the path `Profiles/a.main`, so it counts as relative for
// not being absolute, and it wins over `Profiles/b` despite that one's `Default=1`.
it.each<[string, string, string | undefined]>([
  [
    'that of the installation',
    `[Install4F]\nDefault=Profiles/a.main\n${profile(0, 'Path=Profiles/b\nDefault=1')}`,
    `${FOLDER}/Profiles/a.main`,
  ],
  [
    'an absolute one',
    `[Install4F]\nDefault=/Volumes/x/p\n${profile(0, 'IsRelative=0\nPath=/Volumes/x/p')}`,
    '/Volumes/x/p',
  ],
  [
    'the default of several',
    profile(0, 'Path=Profiles/a') + profile(1, 'IsRelative=1\nPath=Profiles/b\nDefault=1'),
    `${FOLDER}/Profiles/b`,
  ],
  ['the only one', `; a comment\r\n${profile(0, 'IsRelative=1\nPath=Profiles/a')}`, `${FOLDER}/Profiles/a`],
  [
    'none of several without a default',
    profile(0, 'Path=Profiles/a') + profile(1, 'Path=Profiles/b'),
    undefined,
  ],
  ['none outside the folder', profile(0, 'Path=../../Documents'), undefined],
  ['none in an empty file', '', undefined],
])('opens %s', (_, ini, expected) => expect(firefoxUserProfile(ini, FOLDER)).toBe(expected))
