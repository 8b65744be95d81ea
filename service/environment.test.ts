/*
 * Checks how the model settings are merged from a file and an environment, and which variables are
 * withheld from the application. The first test writes a file of its own. The others use the
 * example file, so a new variable there must also match the service's pattern.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { parseEnv } from 'node:util'
import { expect, it, onTestFinished } from 'vitest'
import { readModelSettings, withoutServiceVariables } from './environment.ts'

const EXAMPLE = join(import.meta.dirname, '.env.example')

it('reads the file, and lets the environment override it', () => {
  const folder = mkdtempSync(join(tmpdir(), 'service-env-'))
  // Registered before the file is written, so that the folder goes even when an expectation fails.
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, '.env')
  writeFileSync(file, 'JARN_MODEL_KEY="from-file"\nJARN_MODEL=a\nJARN_MODEL_TOOLSET=off\n')
  expect(readModelSettings({ JARN_MODEL: 'b' }, file)).toEqual({
    key: 'from-file',
    url: 'https://api.anthropic.com',
    name: 'b',
    toolset: false,
  })
})

it('has no model with the example file, accepts an address alone, and refuses a malformed one', () => {
  expect(readModelSettings({}, EXAMPLE)).toBeUndefined()
  expect(readModelSettings({ JARN_MODEL_URL: 'http://127.0.0.1:8080' }, EXAMPLE)).toMatchObject({
    url: 'http://127.0.0.1:8080',
  })
  // `localhost:8080` does parse, with `localhost:` as its protocol, so it is the protocol check
  // that refuses it.
  expect(() => readModelSettings({ JARN_MODEL_URL: 'localhost:8080' }, EXAMPLE)).toThrow('JARN_MODEL_URL')
})

it("removes every variable of the example file from the application's environment", () => {
  const environment = { ...parseEnv(readFileSync(EXAMPLE, 'utf8')), PATH: '/bin', JARN_DEBUG: '1' }
  expect(withoutServiceVariables(environment)).toEqual({ PATH: '/bin', JARN_DEBUG: '1' })
})
