import { expect, it } from 'vitest'
import { selectAtlasEntries } from '../../../shared/atlas/select.ts'
import { parseAtlasEntry } from '../../../shared/atlas/validate/entry.ts'
import { offeredActions } from '../actions/offered.ts'
import { SEED_DOCUMENT } from './seed.ts'

const { entries } = SEED_DOCUMENT

it('holds only valid commands, which declare each of their placeholders', () => {
  for (const entry of entries) {
    expect(parseAtlasEntry(entry)).toEqual({ ok: true, value: entry })
    const template = entry.invoke.url ?? entry.invoke.command ?? ''
    const placeholders = [...template.matchAll(/\{(\w+)\}/g)].map(([, name]) => name)
    expect(entry.params.map(({ name }) => name).sort()).toEqual(placeholders.sort())
  }
})

it.each([
  ['md.obsidian', 'New note in Obsidian about the garden', 'new note in Obsidian. params: vault'],
  ['md.obsidian', 'Jot down in Obsidian that I need stamps', 'new note in Obsidian. params: vault'],
  ['us.zoom.xos', 'Start a Zoom meeting', 'start a Zoom meeting'],
  ['com.apple.mail', 'Write an email to Mara', 'fills in a form and sends nothing'],
])('offers a command of %s for "%s"', (bundleId, ask, line) => {
  const store = { lookup: (id: string) => selectAtlasEntries(entries, id) }
  expect(offeredActions(store, ask, { named: bundleId })).toContain(line)
})
