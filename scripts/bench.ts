// Prints the speed figures, each beside its limit. Every *.bench.ts file returns its own.
import { globSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Figure } from './figure.ts'
import { ensureChromium, ensureProgram, ensureSpeech, projectRoot } from './prepare.ts'

ensureChromium()
ensureSpeech()
ensureProgram('tesseract', { debianPackage: 'tesseract-ocr' })

const wanted = process.argv[2] ?? ''
const files = globSync('{src,service,practice,tests}/**/*.bench.ts', { cwd: projectRoot }).filter((f) =>
  f.includes(wanted),
)
const print = console.log
// What Jarn logs while it is measured would bury the figures.
for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const) console[level] = () => {}
let ok = files.length > 0
for (const file of files.sort()) {
  const measure: () => Promise<Figure[]> = (await import(pathToFileURL(join(projectRoot, file)).href)).default
  for (const { name, value, unit, against, limit } of await measure()) {
    const good = value <= limit
    ok &&= good
    const beside = against ? ` (${against.name}: ${against.value.toPrecision(3)} ${unit})` : ''
    print(`${good ? 'ok   ' : 'SLOW '} ${name}: ${value.toPrecision(3)} ${unit}, at most ${limit}${beside}`)
  }
}
process.exit(ok ? 0 : 1)
