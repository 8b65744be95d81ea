/*
 * Runs the instruction loader and the test file search on real temporary folders, which `project`
 * fills from a map of relative paths to texts. Each call makes a new folder, so the links and
 * files of one case cannot affect another.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, it } from 'vitest'
import { testFileFromGoal } from './goal-test-file.ts'
import { loadProjectInstructions } from './project-instructions.ts'

function project(files: Record<string, string>): string {
  const root = mkdtempSync(join(tmpdir(), 'jarn-project-'))
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  return root
}

it('reads the instruction files of a package, of its repository and of the folders in use', async () => {
  const root = project({
    'AGENTS.md': 'repository',
    'web/AGENTS.md': 'package',
    'web/src/ui/CLAUDE.md': 'views',
    'api/AGENTS.md': 'another package',
  })
  // The link has the same real path as `AGENTS.md`, so its text must not appear a second time.
  symlinkSync('AGENTS.md', join(root, 'CLAUDE.md'))
  const setting = { sourceRoot: root, sourcePath: join(root, 'web') }
  const textsFor = async (...folders: string[]) =>
    (await loadProjectInstructions(setting, folders)).files.map(({ text }) => text)
  expect(await textsFor()).toEqual(['repository', 'package'])
  // The second folder resolves to a place outside the repository and is skipped without an error.
  expect(await textsFor('src/ui', '../../elsewhere')).toEqual(['repository', 'package', 'views'])

  symlinkSync(join(project({ secret: 'x' }), 'secret'), join(root, 'web', 'CLAUDE.md'))
  await expect(textsFor()).rejects.toThrow('leads out of the project')
})

it.each([
  ['run the checkout tests', 'src/checkout.test.ts'],
  ['fix ./src/checkout.test.ts', 'src/checkout.test.ts'],
  ['fix the test for the cart total', undefined],
  ['make user-card tests pass', 'src/userCard.spec.tsx'],
  ['fix login.test.js', undefined],
  ['tidy up', undefined],
])('finds the test file of "%s": %s', async (goal, file) => {
  // Two files make `login.test.js` ambiguous. The copy in `node_modules` would do the same to
  // `checkout` if that folder were walked.
  const root = project({
    'src/checkout.test.ts': '',
    'src/userCard.spec.tsx': '',
    'a/login.test.js': '',
    'b/login.test.js': '',
    'node_modules/x/checkout.test.ts': '',
  })
  expect(await testFileFromGoal(goal, root)).toBe(file)
})
