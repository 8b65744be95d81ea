/*
 * Matches the `add_argument` calls of a Python script with the command line that it gets, so that
 * a field of the parsed arguments can be traced to a given text. The declarations come first,
 * because they tell which options are flags, and so whether the next argument is an option's value
 * or an operand.
 */
import { calleeOf, type Node, type Syntax } from './syntax.ts'

/** An option or operand that a script declares, as in `parser.add_argument("-o", "--out")`. */
interface DeclaredArgument {
  names: readonly string[]
  /** An option such as "--force" takes none. */
  takesValue: boolean
  byDefault: Node | undefined
}

const fieldOf = (name: string) => name.replace(/^-+/, '').replaceAll('-', '_')
const isOption = (name: string | undefined) => !!name?.startsWith('-')

/** Finds what the command line gives for a field of the script's parsed arguments. */
export function findDeclaredArguments(
  calls: readonly Node[],
  given: readonly string[],
  { argumentsOf, literalOf, stepOf, textOf }: Syntax,
) {
  const declared = calls.flatMap((call): DeclaredArgument | [] => {
    const callee = calleeOf(call)
    if (callee.name !== 'MemberExpression' || stepOf(callee) !== 'add_argument') return []
    const parts = argumentsOf(call)
    const named = (name: string) => parts.find(({ key }) => key === name)?.node
    const names = parts.flatMap(({ node, key }) =>
      node.name === 'String' && (key === undefined || key === 'dest') ? literalOf(node) : [],
    )
    const action = named('action')
    const takesValue = !action || /append/.test(textOf(action))
    return names.length > 0 ? { names, takesValue, byDefault: named('default') } : []
  })
  const flags = new Set(declared.flatMap(({ names, takesValue }) => (takesValue ? [] : names)))
  // An option that isn't declared is taken to have a value. With "-v" as a flag, "-v a -o b c"
  // leaves the operands "a" and "c", since "b" belongs to "-o".
  const takesNext = (arg = '') => isOption(arg) && !arg.includes('=') && !flags.has(arg)
  const operands = given.filter((arg, at) => !isOption(arg) && !takesNext(given[at - 1]))

  return {
    declared: declared as readonly DeclaredArgument[],
    declaredFor: (field: string) =>
      declared.find(({ names }) => names.some((name) => fieldOf(name) === fieldOf(field))),
    /** Undefined when the command line gives nothing for the field. */
    givenFor(field: string): string | undefined {
      // Needs `this`, so call it on the returned object and don't take it out.
      const own = this.declaredFor(field)
      const options = own?.names ?? [`--${field.replaceAll('_', '-')}`, `--${field}`]
      const at = given.findIndex((arg) => isOption(arg) && options.includes(arg.split('=')[0]!))
      if (at >= 0) return given[at]!.includes('=') ? given[at]!.replace(/^[^=]*=/, '') : given[at + 1]
      // An option that isn't given, or a field that isn't declared, has the order -1 here and so
      // gives undefined.
      const order = declared.filter(({ names }) => !isOption(names[0])).indexOf(own!)
      return operands[order]
    },
  }
}
