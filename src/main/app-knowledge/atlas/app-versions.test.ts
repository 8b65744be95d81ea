/*
 * Tests the caching of versions with a hand-moved clock and fake system tools, so that an hour
 * passes at once.
 */
import { expect, test, vi } from 'vitest'
import type { ToolResult } from '../../../platform/operating-system.ts'
import { createAppVersions, MISS_TTL_MS, VERSION_TTL_MS } from './app-versions.ts'

const NOTES = 'com.example.notes'

/**
 * The tests change mac midway to stand for an update or for tools that stop answering.
 */
function setUp() {
  let now = 0
  const mac = { version: '1.0', answers: true }
  const run = vi.fn(async (tool: string, args: readonly string[]): Promise<ToolResult> => {
    if (!mac.answers) throw new Error('ETIMEDOUT')
    // Only the one known id is found, by its quoted form in the query.
    const found = args[0]?.includes(`"${NOTES}"`) ? '/Applications/Notes.app\n' : ''
    return { code: 0, stdout: tool.endsWith('mdfind') ? found : `${mac.version}\n`, stderr: '' }
  })
  const versions = createAppVersions({ name: 'darwin', run }, () => now)
  return { mac, run, ...versions, wait: (ms: number) => (now += ms) }
}

test('looks a version up once for all callers, and again after a while', async () => {
  const { mac, run, appVersion, cachedAppVersion, wait } = setUp()
  expect(cachedAppVersion(NOTES)).toBe('')
  expect(await Promise.all([appVersion(NOTES), appVersion(` ${NOTES} `)])).toEqual(['1.0', '1.0'])
  // One call for each of the two tools: the lookup that cachedAppVersion started serves both
  // callers, and the spaces are trimmed off the key.
  expect(run).toHaveBeenCalledTimes(2)
  mac.version = '1.1'
  expect(await appVersion(NOTES)).toBe('1.0')
  wait(VERSION_TTL_MS)
  expect(await appVersion(NOTES)).toBe('1.1')
  expect(cachedAppVersion(NOTES)).toBe('1.1')
  mac.answers = false
  wait(VERSION_TTL_MS)
  // A failed lookup keeps the last known version.
  expect(await appVersion(NOTES)).toBe('1.1')
})

test('tries again after a failure, and never for what is no bundle id', async () => {
  const { mac, run, appVersion, wait } = setUp()
  mac.answers = false
  expect(await appVersion(NOTES)).toBe('')
  mac.answers = true
  // The miss is remembered too, until its shorter time is over.
  expect(await appVersion(NOTES)).toBe('')
  wait(MISS_TTL_MS)
  expect(await appVersion(NOTES)).toBe('1.0')
  run.mockClear()
  expect([await appVersion('a" || true'), await appVersion('cli:git'), await appVersion('')]).toEqual([
    '',
    '',
    '',
  ])
  expect(run).not.toHaveBeenCalled()
})
