// Everything that must hold before a change lands: the static checks, the build, and every test project.
// Arguments limit the tests to the files that they match.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { buildNativeHelper } from './native-helper.ts'
import { build, ensureChromium, ensureProgram, ensureSpeech, projectRoot } from './prepare.ts'
import { checkImports, checkLint, checkTypes, printSteps } from './static-checks.ts'
import { toolCommand } from './tools.ts'
import { checkUncalledCode } from './uncalled-code.ts'

ensureChromium()
ensureSpeech()
// The updater's macOS check opens archives with it.
ensureProgram('unzip')
// The practice helper reads pixel rows with it.
ensureProgram('tesseract', { debianPackage: 'tesseract-ocr' })
// It reads pull requests.
ensureProgram('gh')
// The debugging bridge is tested against it.
ensureProgram('firefox-esr')
// Inside the project, so that the packages which the build does not bundle resolve.
const builds = join(projectRoot, 'out')
mkdirSync(builds, { recursive: true })
const folder = mkdtempSync(join(builds, 'test-'))
process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => process.exit(1))
const out = join(folder, 'build')

const total = { passed: 0, failed: 0 }

/** Runs the files of these test projects, adds their tests to the total, and returns whether all went well. */
async function runTests(name: string, projects: string): Promise<boolean> {
  const report = join(folder, `${name}.json`)
  const args = ['run', `--project=${projects}`, '--passWithNoTests']
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile=${report}`]
  const vitest = spawn(...toolCommand('vitest', [...args, ...reporters, ...process.argv.slice(2)]), {
    cwd: projectRoot,
    stdio: ['ignore', 'inherit', 'inherit'],
    env: { ...process.env, JARN_OUT: out },
  })
  const stop = () => vitest.kill()
  process.on('exit', stop)
  const [code] = await once(vitest, 'exit')
  process.off('exit', stop)
  try {
    const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'))
    total.passed += numPassedTests
    total.failed += numFailedTests
    return code === 0
  } catch {
    return false
  }
}

const everything = () => true
// The unit tests need no build, so it is made while they run.
const unitTests = runTests('unit', 'unit')
const steps = await Promise.all([
  checkLint([]),
  checkTypes(everything),
  checkImports(everything),
  checkUncalledCode(),
])
build(out)
// Otherwise the first test that needs it would wait for it.
await buildNativeHelper('win32-x64')
const unitTestsPass = await unitTests
// Printed between the two runs, because a terminal shows the progress of a run in place.
const stepsPass = printSteps(steps)
const otherTestsPass = await runTests('others', '!unit')
console.log(`${total.passed} passed, ${total.failed} failed`)
process.exit(unitTestsPass && stepsPass && otherTestsPass && total.passed > 0 ? 0 : 1)
