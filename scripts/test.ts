// Everything that must hold before a change lands: lint, types, the build, unit tests, end-to-end tests.
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { build, ensureChromium, ensureProgram, projectRoot } from './prepare.ts'
import { type Tool, toolCommand } from './tools.ts'

ensureChromium()
// A Mac opens the archives of updates with it.
ensureProgram('unzip')
// Within the project, where the packages that a build leaves out are found.
const builds = join(projectRoot, 'out')
mkdirSync(builds, { recursive: true })
const folder = mkdtempSync(join(builds, 'test-'))
process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
const report = join(folder, 'report.json')
const out = join(folder, 'build')

function step(name: string, tool: Tool, args: string[]): boolean {
  const started = Date.now()
  const { status } = spawnSync(...toolCommand(tool, args), {
    cwd: projectRoot,
    stdio: ['ignore', 'inherit', 'inherit'],
    env: { ...process.env, JARN_OUT: out },
  })
  console.log(
    `${status === 0 ? 'ok    ' : 'FAILED'} ${name} (${((Date.now() - started) / 1000).toFixed(1)} s)`,
  )
  return status === 0
}

let ok = step('lint', 'biome', ['check', '--error-on-warnings'])
ok = step('types', 'tsc', ['--noEmit']) && ok
build(out)
ok = step('tests', 'vitest', ['run', '--reporter=default', '--reporter=json', `--outputFile=${report}`]) && ok

let counts = { numPassedTests: 0, numFailedTests: 0 }
try {
  counts = JSON.parse(readFileSync(report, 'utf8'))
} catch {
  ok = false
}
console.log(`${counts.numPassedTests} passed, ${counts.numFailedTests} failed`)
process.exit(ok && counts.numPassedTests > 0 ? 0 : 1)
