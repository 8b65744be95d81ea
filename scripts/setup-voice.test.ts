import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { DEFAULT_VOICE } from '../service/speech/read-aloud.ts'
import { tempFolder } from '../tests/temp-folder.testing.ts'
import { addVoice } from './setup-voice.ts'

it('has each line said once in each style, also over several builds, and after a failure only those that are missing', async () => {
  const folder = tempFolder()
  const pages = join(folder, 'pages')
  const options = {
    cache: join(folder, 'cache'),
    pages,
    speech: { key: 'key', url: 'https://speech.example' },
    texts: ['Hello.', 'All set.'],
  }
  let failsAfter = 3
  const fetch = vi.spyOn(globalThis, 'fetch').mockImplementation(async (_url, init) => {
    failsAfter -= 1
    return new Response(String(init?.body), { status: failsAfter < 0 ? 500 : 200 })
  })
  await expect(addVoice(options)).rejects.toThrow('unavailable')
  expect(existsSync(pages)).toBe(false)

  failsAfter = Number.POSITIVE_INFINITY
  fetch.mockClear()
  expect(await addVoice(options)).toBe(4)
  expect(fetch).toHaveBeenCalledTimes(1)
  expect(await addVoice(options)).toBe(4)
  expect(fetch).toHaveBeenCalledTimes(1)

  // Clips are named by the voice, so that those of an earlier built-in one are not used again.
  expect(await addVoice({ ...options, speech: { ...options.speech, voice: DEFAULT_VOICE } })).toBe(4)
  expect(fetch).toHaveBeenCalledTimes(1)

  const clips = JSON.parse(readFileSync(join(pages, 'sounds/clips.json'), 'utf8'))
  expect(Object.keys(clips)).toHaveLength(4)
  expect(readFileSync(join(pages, 'sounds', clips['energetic All set.']), 'utf8')).toContain('All set.')
  expect(readdirSync(join(pages, 'sounds'))).toHaveLength(5)
})
