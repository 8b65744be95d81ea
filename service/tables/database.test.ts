/*
 * Tests the database against real files in temporary folders. The damage cases create a valid
 * database, spoil its file and open it again, expecting an empty one with the spoiled file kept
 * beside it. The others cover a log cleanup that fires after closing, and the removal of deleted
 * text from the files, which is driven through the running service.
 */
import { readdirSync, readFileSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import type { z } from 'zod'
import { serviceForTests } from '../../practice/service/service.testing.ts'
import type { NewSkill } from '../../src/shared/backend/protocol/tables.ts'
import { soon } from '../../tests/soon.testing.ts'
import { tempFolder } from '../../tests/temp-folder.testing.ts'
import { openDatabase } from './database.ts'

const service = serviceForTests()

it.each<[string, (file: string) => void]>([
  ['was cut in half', (file) => truncateSync(file, statSync(file).size / 2)],
  ['holds zeros', (file) => writeFileSync(file, Buffer.alloc(statSync(file).size))],
  ['holds something else', (file) => writeFileSync(file, '{"accounts":[]}'.repeat(1000))],
])('begins anew, and says so, when the file %s', (_, damage) => {
  const folder = tempFolder()
  const file = join(folder, 'service.sqlite')
  openDatabase(folder).close()
  damage(file)
  // Read before the next opening, which renames the file.
  const damaged = readFileSync(file)
  const opened = openDatabase(folder)
  expect(opened.isReplaced).toBe(true)
  expect(opened.sql.all`SELECT id FROM users`).toEqual([])
  opened.close()
  expect(readFileSync(`${file}.damaged`)).toEqual(damaged)
  // The flag belongs to the opening that replaced the file, so a further opening must find sound
  // data and report false.
  const again = openDatabase(folder)
  expect(again.isReplaced).toBe(false)
  again.close()
})

it('ignores a response that ends after the database was closed', () => {
  // Must come before `clearLogSoon`, so that its one-second timer is a fake one that the test can
  // fire at once.
  vi.useFakeTimers()
  const database = openDatabase(tempFolder())
  database.close()
  database.clearLogSoon()
  expect(() => vi.runAllTimers()).not.toThrow()
  vi.useRealTimers()
})

it('leaves no trace of a deleted skill in its files', async () => {
  const { access_token: token, user } = await service.signUp('ada@example.com')
  const path = '/rest/v1/jarn_user_skills'
  const content = 'marzipan '.repeat(2000)
  const body: z.input<typeof NewSkill> = {
    user_id: user.id,
    name: 'Sweets',
    description: 'd',
    content,
    category: 'custom',
    tags: [],
    status: 'active',
  }
  expect((await service.call(path, { token, body })).status).toBe(201)
  // Searches the whole folder, because the text can be in the log file as well as in the database.
  // Read as latin1, each byte becomes one character, so binary content can't break the search.
  const holdsIt = () =>
    readdirSync(service.folder).some((name) =>
      readFileSync(join(service.folder, name), 'latin1').includes('marzipan'),
    )
  // Shows that the search can find the text; without this the last check could pass for nothing.
  expect(holdsIt()).toBe(true)
  await service.call(`${path}?user_id=eq.${user.id}`, { token, method: 'DELETE' })
  // The log file is emptied about a second after the response closes, so the text may still be
  // there at first.
  await soon(holdsIt).toBe(false)
})
