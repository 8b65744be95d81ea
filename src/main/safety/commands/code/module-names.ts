/*
 * Turns an expression into the dotted name of the module or function it stands for, or into an
 * empty text when that can't be told. nameOf walks from a member, call or variable back to its
 * origin and adds the members again on the way out. plainName brings the spellings together at
 * each stage, so after `const { promises } = require('node:fs')` the expression `promises.rm` goes
 * from "fs" over "fs.promises", which becomes "fs", to "fs.rm".
 */
import type { Bindings } from './bindings.ts'
import { childrenOf, isField, isFunction, type Node, type Syntax } from './syntax.ts'

const DEPTH_MAX = 12

/** "fs/promises.rm", "fs.promises.rm" and "fs-extra.rmSync" are all "fs.rm". */
const plainName = (name: string) =>
  name
    .replace(/^node:/, '')
    .replace(/^(?:fs\/promises|fs\.promises|fs-extra|graceful-fs)(?=\.|$)/, 'fs')
    .replace(/^path[./]posix/, 'path')
    .replace(/\.default(?=\.|$)/, '')
    .replace(/(?<=\w)Sync$/, '')

/** Tells which module or function of a module an expression stands for, such as "fs.rm". */
export function createModuleNames({ bindingsOf }: Bindings, { argumentsOf, stepOf, textOf }: Syntax) {
  /** Empty for anything else. */
  function nameOf(node: Node | null, depth = 0): string {
    // The limit also ends a name that is defined by itself, as in `a = a.b`.
    if (!node || depth > DEPTH_MAX) return ''
    const inner = (next: Node | null) => nameOf(next, depth + 1)
    switch (node.name) {
      case 'VariableName': {
        const [binding] = bindingsOf(node)
        // A name that the code doesn't bind stands for itself, as the global `process` does.
        if (!binding) return textOf(node)
        if (binding.from === 'module') return plainName(binding.name)
        if (binding.from !== 'value' || isFunction(binding.node)) return ''
        const owner = inner(binding.node)
        return owner && plainName([owner, ...binding.steps].join('.'))
      }
      case 'MemberExpression': {
        const owner = inner(node.firstChild)
        const member = stepOf(node)
        return owner && isField(member) ? plainName(`${owner}.${member}`) : ''
      }
      case 'CallExpression': {
        const argument = argumentsOf(node)[0]?.node
        const callee = node.firstChild!
        if (/^(?:require|__import__)$/.test(textOf(callee)) && argument)
          return plainName(textOf(argument).replace(/["'`]/g, ''))
        // `promisify(fs.rm)` does what its argument does, so it takes the name "fs.rm".
        return /promisify$/.test(textOf(callee)) ? inner(argument ?? null) : ''
      }
      case 'DynamicImport':
        return plainName(textOf(node.getChild('String') ?? node).replace(/["'`]/g, ''))
      case 'ImportMeta':
        return 'import.meta'
      case 'AwaitExpression':
      case 'ParenthesizedExpression':
        return inner(childrenOf(node).find(({ name }) => !/^(?:await|\()$/.test(name)) ?? null)
      default:
        return ''
    }
  }

  return (node: Node) => nameOf(node)
}
