/*
 * Runs the task inputs against real files in a temporary home folder. `setUp` writes the files and
 * `give` passes them on as sources. The tests then compare what lies in the task's folder with the
 * note for the worker, since a file that is left out must be missing from the first and named in
 * the second.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import path, { dirname, join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createTaskInputs } from './task-inputs.ts'

function setUp(files: Record<string, string>) {
  const home = tempFolder()
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(home, name)), { recursive: true })
    writeFileSync(join(home, name), text)
  }
  // Lies under `Library`, apart from the folders that the sources come from.
  const folder = join(home, 'Library/tasks/sources')
  const inputs = createTaskInputs({
    os: { name: 'darwin', path, homeFolder: home },
    isBlockedPath: (each) => each.includes('Private'),
  })
  // `more` is added to every source of the call, such as the open section.
  const give = (sources: string[], more = {}) =>
    inputs.give({ sources: sources.map((name) => ({ path: join(home, name), ...more })) }, folder)
  return { home, folder, give, inputs, copied: () => readdirSync(folder).sort() }
}

it('copies files of the same name beside each other, and tells the worker where they come from', async () => {
  const { home, folder, give } = setUp({ 'Documents/a/notes.md': 'one', 'Documents/b/notes.md': 'two' })
  const note = await give(['Documents/a/notes.md', 'Documents/b/notes.md'], { section: 'Costs' })
  expect(readFileSync(join(folder, '2-notes.md'), 'utf8')).toBe('two')
  expect(note).toContain(
    `- .jarn-sources/2-notes.md (from ${home}/Documents/b/notes.md; the user had section "Costs" open)`,
  )
})

it('takes the visible files of a folder, but never a whole top folder, keys or what lies elsewhere', async () => {
  const { home, give, copied } = setUp({
    'Documents/trip/plan.md': '',
    'Documents/trip/.cache': '',
    'Documents/trip/id_rsa': '',
    'Documents/Private/diary.md': '',
    'Documents/.aws/config': '',
    '.ssh/config': '',
    'Library/Mail/inbox': '',
  })
  // The link lies in an allowed folder but its target does not, so this passes only if the real
  // path is checked.
  symlinkSync(join(home, '.ssh/config'), join(home, 'Documents/link'))
  // Each refused source meets a different rule or place: a whole top folder, the home folder
  // itself, a blocked path, a hidden folder, application data, a link, a protected name within
  // `Documents`, and a missing file.
  const note = await give([
    'Documents/trip',
    ...[
      'Documents',
      '.',
      'Documents/Private/diary.md',
      '.ssh/config',
      'Library/Mail/inbox',
      'Documents/link',
    ],
    'Documents/.aws/config',
    'Documents/none.md',
  ])
  // The hidden file and the key in `trip` are skipped without a word, so `Documents` is the first
  // name in the list.
  expect(copied()).toEqual(['plan.md'])
  expect(note).toContain(`Not given, because Jarn may not or could not copy them: ${home}/Documents, `)
})

it('says how much of a folder it leaves out', async () => {
  // 45 pages and the folder `maps` make 46 visible entries. 40 are copied, which leaves 6.
  const pages = Array.from({ length: 45 }, (_, index) => [`Documents/book/page-${index}.md`, ''])
  const { home, give, copied } = setUp({ ...Object.fromEntries(pages), 'Documents/book/maps/rome.md': '' })
  const note = await give(['Documents/book'])
  expect(copied()).toHaveLength(40)
  expect(note).toContain(`6 more of the files and folders in ${home}/Documents/book`)
})

it('goes on after a file that cannot be copied', async () => {
  // The number in front of the second copy makes its name too long for the disk.
  const name = `${'x'.repeat(252)}.md`
  // The name has 255 characters, the usual limit of a file name. With `2-` in front it would have
  // 257.
  const { home, give, copied } = setUp({
    [`Documents/a/${name}`]: '',
    [`Documents/b/${name}`]: '',
    'Documents/plan.md': '',
  })
  const note = await give([`Documents/a/${name}`, `Documents/b/${name}`, 'Documents/plan.md'])
  expect(copied()).toEqual(['plan.md', name])
  expect(note).toContain(`could not copy them: ${home}/Documents/b/${name}.`)
})

it('brings the files that a web page shows, also those that its style sheet names', async () => {
  // The page names the sheet with a query and the logo with an encoded space, and both must still
  // be found. `x.png` is named only by a web address and `other.png` not at all, so they stay
  // behind although they lie beside the page.
  const { give, copied } = setUp({
    'Desktop/site/index.html':
      '<link href="style.css?v=2"><img src=logo%20big.png><a href="https://a.example/x.png">',
    'Desktop/site/style.css': 'body { background: url(paper.jpg) }',
    'Desktop/site/paper.jpg': '',
    'Desktop/site/logo big.png': '',
    'Desktop/site/other.png': '',
    'Desktop/site/x.png': '',
  })
  expect(await give(['Desktop/site/index.html'])).not.toContain('style.css')
  expect(copied()).toEqual(['index.html', 'logo big.png', 'paper.jpg', 'style.css'])
})

it('tells the worker where the result goes, also without sources', async () => {
  const { inputs, folder } = setUp({})
  // Without sources nothing is copied, and the note speaks only of the delivery.
  const note = await inputs.give({ deliver: { kind: 'app', app: 'Notion', display: 'Notion' } }, folder)
  expect(note).toContain(
    'Write the finished document to jarn-draft.md in your folder as paste-ready Notion-flavored',
  )
  expect(await inputs.give({}, folder)).toBe('')
})
