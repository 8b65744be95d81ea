/*
 * Checks which names are protected and which count as environment files, with variants in case,
 * templates and near misses.
 */
import { expect, it } from 'vitest'
import { isEnvironmentFile, isProtectedName } from './protected-names.ts'

it.each([
  '.env',
  '.ENV.local',
  '.env.production.local',
  '.env::$DATA',
  '.git',
  'id_ed25519',
  'server.Key',
  'secrets.yml',
  'terraform.tfstate.backup',
])('protects %s', (name) => {
  expect(isProtectedName(name)).toBe(true)
})

it.each([
  '.env.example',
  '.env.local.sample',
  '.gitignore',
  '.github',
  'environment.ts',
  'secret.md',
  'secrets.ts',
  'tokens.json',
  'credentials',
  'keyboard.ts',
  '..',
  '',
])('leaves "%s" readable', (name) => {
  // Dots at the end are cut before matching, which would leave ".." empty, so the full name is
  // tested instead.
  expect(isProtectedName(name)).toBe(false)
})

it('knows environment files from their templates', () => {
  expect(['.env', '.env.test', '.envrc', '.env.example'].map(isEnvironmentFile)).toEqual([
    true,
    true,
    false,
    false,
  ])
})
