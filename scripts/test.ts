// Everything that must hold before a change lands: the static checks, the build, and every test project.
// Arguments limit the tests to the files that they match.
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { build, ensureChromium, ensureProgram, ensureSpeech, projectRoot } from './prepare.ts'
import { checkImports, checkLint, checkTypes, printSteps } from './static-checks.ts'
import { toolCommand } from './tools.ts'
import { checkUnreachedFiles } from './unreached-files.ts'

ensureChromium()
ensureSpeech()
// The updater's macOS check opens archives with it.
ensureProgram('unzip')
// The practice helper reads pixel rows with it.
ensureProgram('tesseract', { debianPackage: 'tesseract-ocr' })
// The debugging bridge is tested against it.
ensureProgram('firefox-esr')
// Inside the project, so that the packages which the build does not bundle resolve.
const builds = join(projectRoot, 'out')
mkdirSync(builds, { recursive: true })
const folder = mkdtempSync(join(builds, 'test-'))
process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
const report = join(folder, 'report.json')
const out = join(folder, 'build')

const everything = () => true
let ok = printSteps(
  await Promise.all([checkLint([]), checkTypes(everything), checkImports(everything), checkUnreachedFiles()]),
)
build(out)
const reporters = ['--reporter=default', '--reporter=json', `--outputFile=${report}`]
const { status } = spawnSync(...toolCommand('vitest', ['run', ...reporters, ...process.argv.slice(2)]), {
  cwd: projectRoot,
  stdio: ['ignore', 'inherit', 'inherit'],
  env: { ...process.env, JARN_OUT: out },
})
ok &&= status === 0

let counts = { numPassedTests: 0, numFailedTests: 0 }
try {
  counts = JSON.parse(readFileSync(report, 'utf8'))
} catch {
  ok = false
}
console.log(`${counts.numPassedTests} passed, ${counts.numFailedTests} failed`)
process.exit(ok && counts.numPassedTests > 0 ? 0 : 1)
