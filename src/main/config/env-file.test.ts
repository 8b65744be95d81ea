/*
 * Checks the parser on a plain object and the loader on real files in a temporary folder. Each
 * test has its own folder and silenced console, so the number of warnings belongs to that test
 * alone.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Environment } from './configuration.ts'
import { loadDotenv, parseAndApply } from './env-file.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-env-'))
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

it('parses plain lines and keeps variables that are already set', () => {
  // An empty string counts as set, so the file's `TAKEN=2` must not replace it.
  const environment: Environment = { TAKEN: '' }
  const lines = [
    'PLAIN = a value # all of it ',
    '  # COMMENT=1',
    'QUOTED="in ner"',
    "SINGLE='x'",
    `MIXED="x'`,
    'TAKEN=2',
    '=nameless',
    'nothing',
    'EQUALS=a=b',
  ]
  // Windows line breaks must not end up in the values.
  parseAndApply(lines.join('\r\n'), environment)
  expect(environment).toEqual({
    PLAIN: 'a value # all of it',
    QUOTED: 'in ner',
    SINGLE: 'x',
    MIXED: `"x'`,
    TAKEN: '',
    EQUALS: 'a=b',
  })
})

it('loads the first file that can be read, and none into a packaged build', () => {
  const [cwd, appPath] = [join(folder, 'work'), join(folder, 'source', 'app')]
  // A folder called `.env` exists but can't be read as a file, so the loader has to warn and go on
  // to the next place.
  mkdirSync(join(cwd, '.env'), { recursive: true })
  mkdirSync(appPath, { recursive: true })
  writeFileSync(join(appPath, '.env'), 'FROM=app')
  // `OTHER` must stay unset, which shows that loading stops after the first file that was read.
  writeFileSync(join(folder, 'source', '.env'), 'FROM=parent\nOTHER=1')
  const environment: Environment = {}
  const searched = [cwd, appPath, join(folder, 'source')].map((place) => join(place, '.env'))
  expect(loadDotenv({ packaged: false, appPath, cwd, environment })).toEqual({ path: searched[1], searched })
  expect(environment).toEqual({ FROM: 'app' })
  expect(console.warn).toHaveBeenCalledTimes(1)
  expect(loadDotenv({ packaged: true, appPath, cwd, environment: {} })).toEqual({ searched: [] })
})
