// Finds product code that nothing calls, except what is listed as waiting for its caller.
import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path/posix'
import {
  type ArrowFunctionExpression,
  type Expression,
  type Function as FunctionNode,
  type ObjectExpression,
  type ParseResult,
  type Program,
  parseSync,
  Visitor,
} from 'oxc-parser'
import type { PageEndpoint } from '../src/platform/page-endpoint.ts'
import { createBridgeObjects } from '../src/preload/bridge.ts'
import type { IpcClient } from '../src/preload/client.ts'
import { type Step, stepOf } from './static-checks.ts'
import { runTool } from './tools.ts'
import waiting from './waiting-for-caller.json' with { type: 'json' }

/**
 * Paths are relative to the project's root and use forward slashes on every system. The checks
 * below rely on that when they compare prefixes such as `src/preload/` and resolved imports.
 */
interface ProductFile {
  path: string
  parsed: ParseResult
  /** How often each identifier, or word of a string, occurs outside of comments. */
  words: Map<string, number>
}

const isProduct = (path: string) =>
  !/\.(test|testing|bench|d)\.tsx?$/.test(path) && !path.startsWith('src/platform/contract/')

function readFiles(pattern: string): ProductFile[] {
  const paths = globSync(pattern).map((path) => path.replaceAll('\\', '/'))
  return paths.filter(isProduct).map((path) => {
    const text = readFileSync(path, 'utf8')
    const parsed = parseSync(path, text)
    let code = ''
    let end = 0
    for (const comment of parsed.comments) {
      code += `${text.slice(end, comment.start)} `
      end = comment.end
    }
    const words = new Map<string, number>()
    // A dot or a colon ends a word, so the string 'jarn.loop' counts once for `jarn` and once for
    // `loop`.
    for (const word of (code + text.slice(end)).match(/[\w$]+/g) ?? [])
      words.set(word, (words.get(word) ?? 0) + 1)
    return { path, parsed, words }
  })
}

/** The files and exports that no entry point reaches. An export that its own file uses counts as used. */
async function unreached(): Promise<string[] | Step> {
  // With `--no-exit-code`, findings do not change the exit code, so any other code than 0 means
  // that the tool itself failed. That failure goes back as a finished step, which the caller tells
  // from findings by its not being an array.
  const args = ['--production', '--include', 'files,exports', '--reporter', 'json', '--no-exit-code']
  const run = await runTool('knip', args)
  if (run.code !== 0) return stepOf('code without a caller', run)
  const { issues } = JSON.parse(run.stdout) as {
    issues: { file: string; files?: unknown[]; exports?: { name: string }[] }[]
  }
  // A finding is either a path alone or a path, a space and a name. The other checks use the
  // second form too where they have a name, and `allows` compares entries against exactly these
  // strings.
  return issues.flatMap(({ file, files, exports }) => [
    ...(files?.length ? [file] : []),
    ...(exports ?? []).map(({ name }) => `${file} ${name}`),
  ])
}

/** Files that others import for their types only, though they export functions or values as well. */
function importedForTypes(files: ProductFile[]): string[] {
  const forTypes = new Set<string>()
  const forValues = new Set<string>()
  for (const { path, parsed } of files) {
    // The file's own name is taken off by '..', and a query is cut: from `src/a/b.ts`,
    // '../c.ts?raw' becomes `src/c.ts`. The result must equal a `ProductFile` path, so it depends
    // on imports that spell out the extension.
    const resolve = (specifier: string) => join(path, '..', specifier.replace(/\?.*/, ''))
    const { staticImports, staticExports, dynamicImports } = parsed.module
    for (const { moduleRequest, entries } of staticImports) {
      // An import without names, such as `import './x.ts'`, runs the file and so counts as a use
      // of its values. `every` is true for an empty list, hence the check of the length.
      const onlyTypes = entries.length > 0 && entries.every(({ isType }) => isType)
      ;(onlyTypes ? forTypes : forValues).add(resolve(moduleRequest.value))
    }
    // Passing an export on from another file counts like an import of it. Exports of the file's
    // own code have no `moduleRequest`.
    for (const { moduleRequest, isType } of staticExports.flatMap(({ entries }) => entries))
      if (moduleRequest) (isType ? forTypes : forValues).add(resolve(moduleRequest.value))
    // The tree is walked only where the parser found an `import()`. Its path can be resolved only
    // if it is a literal.
    if (dynamicImports.length > 0) {
      new Visitor({
        ImportExpression({ source }) {
          if (source.type === 'Literal') forValues.add(resolve(String(source.value)))
        },
      }).visit(parsed.program)
    }
  }
  // A file that exports nothing but types is meant to be imported for types, so it is no finding.
  const hasValues = ({ parsed }: ProductFile) =>
    parsed.module.staticExports.some(({ entries }) => entries.some(({ isType }) => !isType))
  return files
    .filter((file) => forTypes.has(file.path) && !forValues.has(file.path) && hasValues(file))
    .map(({ path }) => path)
}

/** Lists the functions of the bridge, such as "run" of "jarn.loop". */
function bridgeMembers(): { owner: string; name: string }[] {
  // The bridge is built for real, but with a client whose every property is a function that does
  // nothing. So its members can be listed without a running application.
  const client = new Proxy({}, { get: () => () => undefined }) as IpcClient
  const page = { systemName: 'darwin' } as PageEndpoint
  const membersOf = (owner: string, value: object): { owner: string; name: string }[] =>
    Object.entries(value).flatMap(([name, member]) => {
      // Nested objects extend the owner, so a function `run` in the object `loop` of `jarn` is
      // listed with the owner `jarn.loop`.
      if (typeof member === 'function') return [{ owner, name }]
      return member && typeof member === 'object' ? membersOf(`${owner}.${name}`, member) : []
    })
  return Object.entries(createBridgeObjects(client, page, false)).flatMap(([name, api]) =>
    membersOf(name, api),
  )
}

function uncalledBridgeMembers(files: ProductFile[]): string[] {
  const pages = files.filter(({ path }) => path.startsWith('src/renderer/'))
  // A member counts as called once its name occurs as a word anywhere in the pages, whatever
  // object it is used on there.
  return bridgeMembers()
    .filter(({ name }) => !pages.some(({ words }) => words.has(name)))
    .map(({ owner, name }) => `${owner} ${name}`)
}

/** The ops of the tables in `src/shared/ipc` that the bridge never sends. */
function unsentOps(files: ProductFile[]): string[] {
  const senders = files.filter(({ path }) => path.startsWith('src/preload/'))
  const names = files.filter(({ path }) => path.startsWith('src/shared/ipc/'))
  const isNamed = (word: string) => senders.some(({ words }) => words.has(word))
  const sent = new Set<string>()
  // `sent` has to be complete before the ops are compared: first come all literals in the preload
  // code, then the values of table members that the preload code names.
  for (const { parsed } of senders)
    new Visitor({ Literal: ({ value }) => void sent.add(String(value)) }).visit(parsed.program)
  // Some ops are members of a table, such as FILES_IPC.find.
  for (const { parsed } of names)
    new Visitor({
      Property({ key, value }) {
        // If a table has `find: 'x'` and the preload code mentions `find`, then 'x' counts as sent
        // although that literal never occurs there.
        if (key.type === 'Identifier' && value.type === 'Literal' && isNamed(key.name))
          sent.add(String(value.value))
      },
    }).visit(parsed.program)
  const ops: string[] = []
  const addOpsOf = (program: Program) =>
    new Visitor({
      TSInterfaceDeclaration({ id, body }) {
        if (!id.name.endsWith('Ops') && id.name !== 'PlainChannels') return
        for (const member of body.body) {
          if (member.type !== 'TSPropertySignature') continue
          const { key } = member
          // A key can be a literal, a plain name or a computed member such as `[FILES_IPC.find]`,
          // of which only `find` matters. Literals are looked up among the sent values, names
          // among the words of the preload code.
          const constant = key.type === 'MemberExpression' ? key.property : key
          if (constant.type === 'Literal' && !sent.has(String(constant.value)))
            ops.push(`ops ${constant.value}`)
          if (constant.type === 'Identifier' && !isNamed(constant.name)) ops.push(`ops ${constant.name}`)
        }
      },
    }).visit(program)
  for (const { parsed } of names) addOpsOf(parsed.program)
  return ops
}

type AnyFunction = FunctionNode | ArrowFunctionExpression

/**
 * Only the type is looked at, which lets `returnedObjects` pass in a bare object that has nothing
 * but a type.
 */
const isFunction = (node: { type: string } | null | undefined): node is AnyFunction =>
  node?.type === 'FunctionDeclaration' ||
  node?.type === 'FunctionExpression' ||
  node?.type === 'ArrowFunctionExpression'

/**
 * Looks through conditions, casts and parentheses, so `ready ? { a } : { b }` gives both objects.
 * Other expressions, such as a variable or a call, give none, and their members are not checked.
 */
function objectsIn(value: Expression | null): ObjectExpression[] {
  if (value?.type === 'ObjectExpression') return [value]
  if (value?.type === 'ConditionalExpression')
    return [...objectsIn(value.consequent), ...objectsIn(value.alternate)]
  if (value?.type === 'TSAsExpression' || value?.type === 'TSSatisfiesExpression')
    return objectsIn(value.expression)
  return value?.type === 'ParenthesizedExpression' ? objectsIn(value.expression) : []
}

/** The object literals that a function returns, without those that functions inside it return. */
function returnedObjects({ body }: AnyFunction): ObjectExpression[] {
  // An arrow function without braces has the returned expression as its body.
  if (body?.type !== 'BlockStatement') return objectsIn(body as Expression | null)
  const found: ObjectExpression[] = []
  function search(node: unknown): void {
    if (!node || typeof node !== 'object') return
    const { type, argument } = node as { type?: string; argument?: Expression | null }
    if (type === 'ReturnStatement') found.push(...objectsIn(argument ?? null))
    else if (!isFunction({ type: type ?? '' }) && type !== 'ClassBody') Object.values(node).forEach(search)
  }
  // The search starts at the statements, since it would stop at once if it were given the function
  // itself.
  search(body.body)
  return found
}

/** Members of what exported `install…`, `create…` and `open…` functions return that nothing names besides. */
function uncalledResultMembers(files: ProductFile[]): string[] {
  const mentions = new Map<string, number>()
  // The practice service controls the accounts of the real one.
  for (const { words } of [...files, ...readFiles('practice/**/*.ts')])
    for (const [word, count] of words) mentions.set(word, (mentions.get(word) ?? 0) + count)
  // The bridge's members have a check of their own.
  const makers = files.filter(({ path }) => !path.startsWith('src/preload/'))
  return makers.flatMap(({ path, parsed }) => {
    const functions: [name: string, code: AnyFunction][] = []
    for (const statement of parsed.program.body) {
      // Only functions that are declared right in the export statement are seen, as `export
      // function` or `export const`.
      const declaration = statement.type === 'ExportNamedDeclaration' ? statement.declaration : null
      if (isFunction(declaration)) functions.push([declaration.id?.name ?? '', declaration])
      if (declaration?.type !== 'VariableDeclaration') continue
      for (const { id, init } of declaration.declarations)
        if (id.type === 'Identifier' && isFunction(init)) functions.push([id.name, init])
    }
    return functions
      .filter(([name]) => /^(install|create|open)[A-Z]/.test(name))
      .flatMap(([, code]) => returnedObjects(code))
      .flatMap(({ properties }) => properties)
      .flatMap((property) => {
        // Spread members and quoted names are passed over, since they have no plain name to count.
        if (property.type !== 'Property' || property.key.type !== 'Identifier') return []
        const { name } = property.key
        // A shorthand property repeats the name of a declaration.
        return mentions.get(name) === (property.shorthand ? 2 : 1) ? [name] : []
      })
      .map((name) => `${path} ${name}`)
  })
}

/** An entry is a file, a folder, or a file or bridge object with the names of the functions that wait. */
const allows = (entry: string, found: string): boolean => {
  // The entry `src/a` covers `src/a/b.ts` and also `src/a/b.ts run`. The entry `src/a/b.ts` covers
  // only the finding of the whole file, and `src/a/b.ts run stop` covers the two names but not the
  // file.
  const [place, ...names] = entry.split(' ')
  if (names.length === 0) return found === place || found.startsWith(`${place}/`)
  return names.some((name) => found === `${place} ${name}`)
}

export async function checkUncalledCode(): Promise<Step> {
  const name = 'code without a caller'
  const reached = await unreached()
  if (!Array.isArray(reached)) return reached
  const files = readFiles('{src,service}/**/*.{ts,tsx}')
  // The set keeps a finding that two checks share from being printed twice.
  const found = new Set([
    ...reached,
    ...importedForTypes(files),
    ...uncalledBridgeMembers(files),
    ...unsentOps(files),
    ...uncalledResultMembers(files),
  ])
  const used = new Set<string>()
  const output: string[] = []
  for (const item of found) {
    const entries = Object.keys(waiting).filter((entry) => allows(entry, item))
    // Every entry that matches is marked, not just the first, so that a folder and a file inside
    // it can both be listed without one of them counting as stale.
    for (const entry of entries) used.add(entry)
    if (entries.length === 0) output.push(item)
  }
  if (output.length > 0)
    output.unshift(
      'Nothing calls this code. Call it, delete it, or list it in scripts/waiting-for-caller.json with the caller that it waits for:',
    )
  // A stale entry fails the step as well, which keeps the list from hiding code that loses its
  // caller later. An entry with several names stays in use as long as one of them is still found.
  const stale = Object.keys(waiting).filter((entry) => !used.has(entry))
  if (stale.length > 0) output.push('These have a caller now. Remove them from the list:', ...stale)
  return { name, ok: output.length === 0, output: output.join('\n') }
}
