/*
 * Packs a tiny project into an archive, serves it through a stubbed `fetch`, and unpacks it with
 * the real tar. The first source expects the pinned hash and must refuse the archive; the second
 * is given the archive's own hash.
 */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { createToolRunner } from '../../../../platform/tool-runner.ts'
import { createAgentSource } from './agent-source.ts'

afterEach(() => vi.unstubAllGlobals())

it('unpacks the pinned archive once, and refuses any other', async () => {
  const made = tempFolder()
  mkdirSync(join(made, 'package/WebDriverAgent.xcodeproj'), { recursive: true })
  execFileSync('tar', ['-czf', 'agent.tgz', 'package'], { cwd: made })
  const archive = readFileSync(join(made, 'agent.tgz'))
  // Builds a new response for each call, because a body can be read only once.
  const fetch = vi.fn(async () => new Response(archive))
  vi.stubGlobal('fetch', fetch)
  const os = { run: createToolRunner() }
  const folder = join(tempFolder(), 'simulator-agent')

  await expect(createAgentSource({ os, folder }).get()).rejects.toThrow('not the expected one')
  // The hash is compared before the folder is made, so a refusal leaves nothing on disk.
  expect(existsSync(folder)).toBe(false)

  const sha512 = createHash('sha512').update(archive).digest('base64')
  const source = createAgentSource({ os, folder, sha512 })
  const [project] = await Promise.all([source.get(), source.get()])
  // Two fetches in all: the refused one, and one shared by both simultaneous calls.
  expect([existsSync(project), source.isThere(), fetch.mock.calls.length]).toEqual([true, true, 2])
  expect(readdirSync(folder)).toHaveLength(1)
})
