import { readdirSync, readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { parseAtlasKnowledgePack } from '../../../shared/atlas/validate/knowledge-pack.ts'
import { BUNDLED_TOOLS } from '../for-ask/tools/bundled-tools.ts'
import { createToolPacks } from './tool-packs.ts'

const FOLDER = 'resources/tool-packs'

test('ships one pack for each tool that the table says has one', () => {
  const expected = BUNDLED_TOOLS.filter(({ toolPack }) => toolPack).map(({ id }) => `${id}.json`)
  expect(readdirSync(FOLDER).sort()).toEqual(expected.sort())
})

test.each(readdirSync(FOLDER))('loads every row of %s', (file) => {
  const pack = JSON.parse(readFileSync(`${FOLDER}/${file}`, 'utf8'))
  const result = parseAtlasKnowledgePack(pack)
  const counts = ({ commands, controls, inputs, topics }: typeof pack) =>
    [commands, controls, inputs, topics].map((rows) => rows?.length ?? 0)
  expect(result.ok && counts(result.value)).toEqual(counts(pack))
  expect(result.ok && result.value.app.toolId).toBe(file.replace('.json', ''))
})

test('gives a command the keys of the system', () => {
  vi.spyOn(console, 'log').mockReturnValue()
  const undoOn = (name: 'darwin' | 'win32') =>
    createToolPacks({ os: { name }, folders: [FOLDER] })
      .get('photoshop')
      ?.commands?.find((command) => command.name === 'Undo')?.keys
  expect([undoOn('darwin'), undoOn('win32')]).toEqual(['Cmd+Z', 'Ctrl+Z'])
})
