import { dirname, join } from 'node:path'
import type { PathValues } from './path-values.ts'
import { calleeOf, childrenOf, isField, keyOf, type Node } from './syntax.ts'

/** What may follow the name of a module in the name of its file. */
export const MODULE_ENDINGS = [
  '',
  '.js',
  '.mjs',
  '.cjs',
  '.ts',
  '/index.js',
  '/index.ts',
  '.py',
  '/__init__.py',
]
const OF_JAVASCRIPT = /^\.{1,2}(?:\/|$)/
const EXPORTS = /^(?:module\.)?exports(?:\.(\w+))?$/
const DEPTH_MAX = 4

/** A part of a value in another file. */
interface Exported {
  code: PathValues
  node: Node
  fields: readonly string[]
}

export type LinkedFiles = ReturnType<typeof linkFiles>

/** Follows what the files of one script import from each other. */
export function linkFiles(codes: readonly PathValues[]) {
  const codesByModule = new Map<string, PathValues | undefined>()
  function codeOf(module: string, importer: PathValues): PathValues | undefined {
    const path = OF_JAVASCRIPT.test(module)
      ? join(dirname(importer.file), module)
      : `/${module.replace(/^\.+/, '').replaceAll('.', '/')}`
    if (!codesByModule.has(path)) {
      const files = MODULE_ENDINGS.map((ending) => path + ending)
      codesByModule.set(
        path,
        codes.find(({ file }) => files.some((each) => file.endsWith(each))),
      )
    }
    const found = codesByModule.get(path)
    return found === importer ? undefined : found
  }

  /** The expressions that a file of JavaScript exports without a variable, such as `module.exports = { folder }`. */
  function ownExports(code: PathValues, [field, ...rest]: readonly string[]): Exported[] {
    return childrenOf(code.top).flatMap((statement) => {
      const children = childrenOf(statement).filter(({ name }) => name !== ';')
      const last = children.at(-1)
      const all = field === undefined ? [] : [field, ...rest]
      if (statement.name === 'ExportDeclaration' && last && statement.getChild('default'))
        return { code, node: last, fields: all }
      if (last?.name !== 'AssignmentExpression') return []
      const [, name] = EXPORTS.exec(code.textOf(last.firstChild!)) ?? [undefined, '']
      if (name !== undefined && name !== field) return []
      return { code, node: last.lastChild!, fields: name === undefined ? all : rest }
    })
  }

  function exportedBy(code: PathValues, fields: readonly string[], depth: number): Exported[] {
    const [field = '', ...rest] = fields
    const names = code.namesIn(code.top)
    const bindings = names.get(field) ?? names.get(`${field}Sync`) ?? []
    return bindings.length === 0
      ? ownExports(code, fields)
      : bindings.flatMap((binding) => {
          if (binding.from === 'module') return exported([binding.name, ...rest].join('.'), code, depth + 1)
          if (binding.from === 'parameter') return []
          return { code, node: binding.node, fields: [...binding.steps.filter(isField), ...rest] }
        })
  }

  /** What an imported name, such as "settings.DESKTOP" or "./settings.js.desktop", stands for in the file that exports it. */
  function exported(name: string, importer: PathValues, depth = 0): Exported[] {
    if (depth > DEPTH_MAX || codes.length < 2) return []
    for (let end = name.length; end > 0; end = name.lastIndexOf('.', end - 1)) {
      const code = codeOf(name.slice(0, end), importer)
      if (code)
        return exportedBy(
          code,
          name
            .slice(end + 1)
            .split('.')
            .filter(Boolean),
          depth,
        )
    }
    return []
  }

  /** The methods with this name in the classes of the other files. */
  const methodsOfOthers = (name: string, code: PathValues): readonly Exported[] =>
    codes.flatMap((other) =>
      other === code
        ? []
        : (other.methods.get(name) ?? []).map((node) => ({ code: other, node, fields: [] })),
    )

  const keyIn = ({ file }: PathValues, node: Node) => `${file} ${keyOf(node)}`
  let callsByFunction: Map<string, { code: PathValues; call: Node }[]> | undefined
  function findCalls() {
    const found: typeof callsByFunction = new Map()
    for (const code of codes)
      for (const call of code.calls) {
        const callee = calleeOf(call)
        const name = code.nameOf(callee)
        const isOwn = code.functionsOf(callee).length > 0
        const others = name ? exported(name, code) : isOwn ? [] : methodsOfOthers(code.memberOf(callee), code)
        for (const { code: owner, node, fields } of others)
          for (const called of fields.length === 0 ? owner.functionsOf(node) : []) {
            const key = keyIn(owner, called)
            found.set(key, [...(found.get(key) ?? []), { code, call }])
          }
      }
    return found
  }

  let namedTimes: Map<string, number> | undefined
  function countNames() {
    const found = new Map<string, number>()
    for (const code of codes)
      for (const [name] of code.textOf(code.top).matchAll(/\w+/g)) found.set(name, (found.get(name) ?? 0) + 1)
    return found
  }

  return {
    exported: (name: string, importer: PathValues): readonly Exported[] => exported(name, importer),
    /** The calls of a function in the files that import it. */
    callsFromOthers(called: Node, code: PathValues) {
      callsByFunction ??= findCalls()
      return callsByFunction.get(keyIn(code, called)) ?? []
    },
    /** Whether a function of a loaded file may run: not if no other place of the script names it. */
    mayRun(called: Node, code: PathValues): boolean {
      const known = called.getChild('VariableDefinition') ?? called.getChild('VariableName')
      const name = code.textOf(known ?? called.getChild('PropertyDefinition') ?? called)
      namedTimes ??= countNames()
      return code === codes[0] || !/^\w+$/.test(name) || namedTimes.get(name)! > 1
    },
    methodsOfOthers,
  }
}
