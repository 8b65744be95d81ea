/*
 * Sets up the home folder that the practice Mac works in. On the first run it writes sample
 * documents and, on request, a small project with its own repository; later runs only fill in
 * missing folders and package settings. The trash folder doubles as the sign that a home was
 * already set up. The returned path has its links resolved, and callers should use that one.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * prepareHome creates these on each run, and the presence of ".Trash" tells it that the home is
 * not new.
 */
const FOLDERS = ['Desktop', 'Documents', 'Downloads', 'Library', '.Trash']
/** A document of one page with one line. */
const pdfOf = (line: string) => `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 420 595]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>endobj
4 0 obj<</Length ${line.length + 33}>>stream
BT /F1 14 Tf 40 520 Td (${line}) Tj ET
endstream endobj
5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj
trailer<</Root 1 0 R>>
%%EOF
`

/**
 * Written only into a new home, so a document that was deleted later does not come back.
 */
const FIRST_FILES = {
  'Desktop/To do.txt': 'Call the plumber\nReturn the library books\nBuy stamps\n',
  'Documents/Travel plan.txt': 'Thursday: train at 08:12, platform 4\nFriday: boat to the island\n',
  'Documents/Letters/Landlord.txt':
    'Dear Ms Okafor,\n\nthe kitchen tap drips again.\n\nKind regards\nRobin\n',
  'Documents/Home/Home insurance.pdf': pdfOf('Home insurance, policy HI-2207, until 30 June'),
  'Documents/Budget.csv': 'item,amount\nrent,920\nfood,310\ntrain,86\n',
}

/** Nothing listens there. A package name that a plan has put together must reach no registry. */
const NO_REGISTRY = 'http://127.0.0.1:9/'
/**
 * Unlike the sample documents, these are also added to an existing home that lacks them.
 */
const PACKAGE_SETTINGS = {
  '.npmrc': `registry=${NO_REGISTRY}\nfetch-retries=0\n`,
  '.yarnrc': `registry "${NO_REGISTRY}"\n`,
  '.gemrc': `:sources:\n- ${NO_REGISTRY}\n`,
  '.config/pip/pip.conf': `[global]\nindex-url = ${NO_REGISTRY}simple\nretries = 0\n`,
}

/** A small project with a failing test, for background tasks. */
const PROJECT_FILES = {
  'Projects/shop/package.json':
    '{ "name": "shop", "version": "1.0.0", "scripts": { "test": "node test.js" } }\n',
  'Projects/shop/totals.js': `exports.total = (net) => {
  // BUG: write \`return net * 1.2\` in place of \`return net * 1.44\`
  return net * 1.44
}
`,
  'Projects/shop/test.js': `const assert = require('node:assert')
const { total } = require('./totals.js')
assert.equal(total(100), 120)
console.log('1 test passed')
`,
}

/**
 * Comes only together with the project, in a new home.
 */
const DOWNLOADS = {
  'Downloads/Ferry tickets.pdf': pdfOf('Harbour Ferries: two tickets, Friday at 09:40'),
  'Downloads/Tide times.csv': 'day,high,low\nFriday,07:12,13:25\nSaturday,07:58,14:10\n',
  'Downloads/Mara.txt': 'The spare key hangs behind the shed.\n',
}

/**
 * Only joins the names; links in the world's folder are not resolved here.
 */
export const homeIn = (worldFolder: string): string => join(worldFolder, 'Users', 'robin')

/** The roadmap lists only projects that have a repository. */
function createRepository(home: string, folder: string): void {
  // HOME points to the practice home, so git does not read the global settings in the real user's
  // home.
  const git = (...args: string[]) =>
    execFileSync('git', ['-C', join(home, folder), ...args], { env: { ...process.env, HOME: home } })
  git('init', '--quiet', '--initial-branch=main')
  git('add', '.')
  // The author is given with the command, because git refuses to commit without an identity and no
  // git settings are written to this home.
  const author = ['-c', 'user.name=Robin Hale', '-c', 'user.email=robin@practice.example']
  git(...author, 'commit', '--quiet', '--message=Add the totals of the shop')
}

/** Creates the world's home folder, with a few files the first time, and returns its real path. */
export function prepareHome(worldFolder: string, { withProject = false } = {}): string {
  const home = homeIn(worldFolder)
  // This must be read before the folders are created. Afterwards the trash would be there and no
  // home would count as new.
  const isNew = !existsSync(join(home, '.Trash'))
  for (const name of FOLDERS) mkdirSync(join(home, name), { recursive: true })
  // Spreading false adds nothing, so an old home gets the package settings alone.
  const files = {
    ...PACKAGE_SETTINGS,
    ...(isNew && { ...FIRST_FILES, ...(withProject && { ...PROJECT_FILES, ...DOWNLOADS }) }),
  }
  for (const [name, text] of Object.entries(files)) {
    const path = join(home, name)
    mkdirSync(dirname(path), { recursive: true })
    // An existing file is left as it is, which keeps changes from earlier runs.
    if (!existsSync(path)) writeFileSync(path, text)
  }
  // The project's files must be written by now, since a commit without any files would fail.
  if (isNew && withProject) createRepository(home, 'Projects/shop')
  // The temporary folder of macOS is reached through a link, for example, so the joined path can
  // differ from the real one.
  return realpathSync(home)
}
