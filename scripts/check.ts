// Lints, type-checks and unit-tests the given folders (everything when none is named), so that several
// people can work in one tree: faults outside the folders are not shown.
import { spawn } from 'node:child_process'
import { relative, resolve, sep } from 'node:path'
import { type Tool, toolCommand } from './tools.ts'

const folders = process.argv
  .slice(2)
  .map((folder) => relative(process.cwd(), resolve(folder)).replaceAll(sep, '/') || '.')
if (folders.length === 0) folders.push('.')
const inside = (file: string) => folders.some((f) => f === '.' || file === f || file.startsWith(`${f}/`))

interface Step {
  name: string
  ok: boolean
  output: string
}

function run(name: string, tool: Tool, args: string[], judge?: (output: string, code: number) => Step) {
  return new Promise<Step>((done) => {
    let output = ''
    const child = spawn(...toolCommand(tool, args), { env: { ...process.env, FORCE_COLOR: '0' } })
    child.stdout.on('data', (data) => (output += data))
    child.stderr.on('data', (data) => (output += data))
    child.on('error', (error) => done({ name, ok: false, output: String(error) }))
    child.on('close', (code) =>
      done(judge ? judge(output, code ?? 1) : { name, ok: code === 0, output: output.trim() }),
    )
  })
}

// The compiler always reads the whole project; its diagnostics begin at the line start with the file's path.
function typesOf(output: string, code: number): Step {
  const messages = output.split(/\n(?=\S)/).filter((message) => message.trim())
  const mine = messages.filter((message) => {
    const file = /^(.+?)\(\d+,\d+\): /.exec(message)?.[1]
    return file === undefined ? code !== 0 && /error TS/.test(message) : inside(file)
  })
  return { name: 'types', ok: mine.length === 0, output: mine.join('\n') }
}

const steps = await Promise.all([
  run('lint', 'biome', ['check', '--error-on-warnings', '--colors=off', '--max-diagnostics=60', ...folders]),
  run('types', 'tsc', ['--noEmit', '--pretty', 'false'], typesOf),
  run('unit tests', 'vitest', [
    'run',
    '--project',
    'unit',
    '--passWithNoTests',
    ...folders.filter((f) => f !== '.'),
  ]),
])
for (const step of steps) {
  if (!step.ok) console.log(`\n${step.output}\n`)
  console.log(`${step.ok ? 'ok    ' : 'FAILED'} ${step.name}`)
}
process.exit(steps.every((step) => step.ok) ? 0 : 1)
