// The checks that read the code without running it. `npm test` and `npm run check` share them.
import { runTool, type ToolRun } from './tools.ts'

export interface Step {
  name: string
  ok: boolean
  output: string
}

/** Tells whether a path from the project's root is among those that are being checked. */
export type Scope = (file: string) => boolean

const TSCONFIGS = ['tsconfig.json', 'tsconfig.main.json', 'tsconfig.pages.json']

export const stepOf = (name: string, { code, output }: ToolRun): Step => ({ name, ok: code === 0, output })

export async function checkLint(folders: string[]): Promise<Step> {
  const args = ['check', '--error-on-warnings', '--colors=off', '--max-diagnostics=60', ...folders]
  return stepOf('lint', await runTool('biome', args))
}

/** A diagnostic begins at the start of a line, with its file's path if it has one. */
function diagnosticsOf({ code, output }: ToolRun): { file?: string; text: string }[] {
  if (code === 0) return []
  const texts = output.split(/\n(?=\S)/).filter((text) => text.trim())
  if (texts.length === 0) return [{ text: `The compiler ended with code ${code}.` }]
  return texts.map((text) => ({ file: /^(.+?)\(\d+,\d+\): /.exec(text)?.[1], text }))
}

export async function checkTypes(inScope: Scope): Promise<Step> {
  const compile = (config: string, ...args: string[]) =>
    runTool('tsc', ['--project', config, '--pretty', 'false', ...args]).then(diagnosticsOf)
  // A syntax error anywhere keeps the compiler from checking any types, so it is never out of scope.
  const syntax = await compile('tsconfig.json', '--listFilesOnly').then((found) =>
    found.filter(({ text }) => text.includes('error TS')),
  )
  if (syntax.length > 0) {
    const lines = syntax.map(({ text }) => text)
    return { name: 'types', ok: false, output: ['Types were not checked, because of:', ...lines].join('\n') }
  }
  const compileChanged = (config: string) =>
    compile(config, '--incremental', '--tsBuildInfoFile', `node_modules/.cache/types/${config}.tsbuildinfo`)
  const found = (await Promise.all(TSCONFIGS.map(compileChanged))).flat()
  const texts = new Set(found.filter(({ file }) => !file || inScope(file)).map(({ text }) => text))
  return { name: 'types', ok: texts.size === 0, output: [...texts].join('\n') }
}

interface ImportReport {
  summary: {
    violations: { from: string; to: string; rule: { name: string }; cycle?: { name: string }[] }[]
    ruleSetUsed: { forbidden: { name: string; comment: string }[] }
  }
}

export async function checkImports(inScope: Scope): Promise<Step> {
  const run = await runTool('depcruise', ['src', 'service', '--output-type', 'json'])
  if (run.code !== 0) return stepOf('imports', run)
  const { violations, ruleSetUsed } = (JSON.parse(run.stdout) as ImportReport).summary
  const lines = violations
    .map((violation) => ({ ...violation, path: violation.cycle?.map(({ name }) => name) ?? [violation.to] }))
    .filter(({ from, cycle, path }) => inScope(from) || (cycle && path.some(inScope)))
    .map(({ from, path, rule }) => {
      const advice = ruleSetUsed.forbidden.find(({ name }) => name === rule.name)?.comment
      return `${[from, ...path].join(' → ')}\n  ${advice}`
    })
  return { name: 'imports', ok: lines.length === 0, output: lines.join('\n') }
}

export function printSteps(steps: Step[]): boolean {
  for (const step of steps) {
    if (!step.ok) console.log(`\n${step.output.trim()}\n`)
    console.log(`${step.ok ? 'ok    ' : 'FAILED'} ${step.name}`)
  }
  return steps.every((step) => step.ok)
}
