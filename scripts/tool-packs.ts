// Writes what ships with Jarn about applications: `node scripts/tool-packs.ts FOLDER`. The folder holds a table for each
// tool, TOOL.tsv, one fact a row: its kind, seven values, how it was read and the address of the page that says so.
import { spawnSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { parseAtlasKnowledgePack } from '../src/shared/atlas/validate/knowledge-pack.ts'
import { definedFields } from '../src/shared/util/present.ts'

/**
 * The path is relative, so the script has to be run from the project's root.
 */
const TARGET = 'resources/tool-packs'
/** Fewer commands than these are not worth a pack. */
const MIN_COMMANDS = 5

interface Fact {
  kind: string
  values: string[]
  sourceUrl: string
}

/** Leaves out what was not read on the maker's own pages, or on a faithful copy of them. */
function isSure(via: string, url: string): boolean {
  // A copy counts unless its address is on GitHub, while `page` and `source` count wherever they
  // were read.
  return via === 'page' || via === 'source' || (via === 'copy' && !url.startsWith('https://github.com/'))
}

function factsOf(table: string): Fact[] {
  return table.split('\n').flatMap((line) => {
    // Once the kind is taken off, cells 0 to 6 are the values, cell 7 tells how the row was read
    // and cell 8 is the address. A row that is cut short gets an empty `via`, which `isSure` turns
    // down, so it drops out without an error.
    const [kind = '', ...cells] = line.split('\t')
    const [via = '', sourceUrl = ''] = cells.slice(7)
    if (!kind || kind.startsWith('#') || !isSure(via, sourceUrl)) return []
    return [{ kind, values: cells.slice(0, 7).map((cell) => cell.trim()), sourceUrl }]
  })
}

/**
 * An undefined member vanishes in the JSON, so a cell that is empty or begins with "not found"
 * leaves no trace in the pack.
 */
const given = (cell = '') => (cell === '' || cell.startsWith('not found') ? undefined : cell)
const split = (cell: string | undefined, separator: string) => given(cell)?.split(separator)

function packOf(toolId: string, table: string) {
  const facts = factsOf(table)
  // `factsOf` skips this line as a comment, so it is read from the table itself. Without it, the
  // topics have no `fetchedAt`.
  const fetchedAt = /^# Collected (\S+)\.$/m.exec(table)?.[1]
  const rowsOf = <Row>(kind: string, rowOf: (values: string[], sourceUrl: string) => Row) =>
    facts.filter((fact) => fact.kind === kind).map(({ values, sourceUrl }) => rowOf(values, sourceUrl))
  // Rows of the kind `none` go before the first one is taken, so a table with only such rows gives
  // a pack without a command surface.
  const [commandSurface] = rowsOf('surface', ([kind, how, keys, grammar, readback, cancel]) => ({
    kind,
    focus: { how, keys: given(keys) },
    grammar: split(grammar, ' | ') ?? [],
    readback: given(readback),
    cancel: given(cancel),
  })).filter(({ kind }) => kind !== 'none')
  return {
    app: { toolId },
    source: 'docs',
    commandSurface,
    commands: rowsOf('command', ([name, summary, menu, keys, windowsKeys, syntax, aliases], sourceUrl) => ({
      name,
      summary,
      menuPath: split(menu, ' > '),
      keys: given(keys),
      // The application takes these in place of `keys` on Windows.
      windowsKeys: given(windowsKeys),
      syntax: given(syntax),
      aliases: split(aliases, ' | '),
      sourceUrl,
    })),
    controls: rowsOf('control', ([label, where], sourceUrl) => ({ label, where, sourceUrl })),
    inputs: rowsOf('input', ([input, does, context], sourceUrl) =>
      definedFields({ input, does, context: given(context), sourceUrl }),
    ),
    topics: rowsOf('topic', ([id, title, summary, steps, labels], sourceUrl) => ({
      id: `${toolId}.${id}`,
      title,
      summary,
      steps: split(steps, ' | ') ?? [],
      uiLabels: split(labels, ' | ') ?? [],
      sourceUrl,
      fetchedAt,
    })),
  }
}

const [folder] = process.argv.slice(2)
if (!folder) throw new Error('Usage: node scripts/tool-packs.ts FOLDER')
// Starting from an empty folder drops the pack of a tool whose table is gone or no longer has
// enough commands.
rmSync(TARGET, { recursive: true, force: true })
mkdirSync(TARGET, { recursive: true })
for (const file of readdirSync(folder).filter((name) => name.endsWith('.tsv'))) {
  const toolId = basename(file, '.tsv')
  const pack = packOf(toolId, readFileSync(join(folder, file), 'utf8'))
  if (pack.commands.length < MIN_COMMANDS) {
    console.log(`${toolId}: no pack, since only ${pack.commands.length} commands are sure`)
    continue
  }
  const result = parseAtlasKnowledgePack(pack)
  if (!result.ok) throw new Error(`${toolId}: ${result.reason} at ${result.at}`)
  // The parser can accept a pack and still leave out entries, so the lengths are compared: 12
  // commands in and 11 out stop the script with "1 of its commands".
  for (const list of ['commands', 'controls', 'inputs', 'topics'] as const) {
    const lost = pack[list].length - (result.value[list]?.length ?? 0)
    if (lost > 0) throw new Error(`${toolId}: ${lost} of its ${list} are not valid`)
  }
  if (pack.commandSurface && !result.value.commandSurface) throw new Error(`${toolId}: bad command surface`)
  // This writes the pack that was built here, not the parser's result, which serves only for the
  // comparison.
  writeFileSync(join(TARGET, `${toolId}.json`), JSON.stringify(pack))
  console.log(`${toolId}: ${pack.commands.length} commands, ${pack.topics.length} topics`)
}
spawnSync('node_modules/.bin/biome', ['format', '--write', TARGET], { stdio: 'inherit' })
