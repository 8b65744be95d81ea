import type { PathValues } from './path-values.ts'
import { calleeOf, childrenOf, type Node } from './syntax.ts'

const STARTS = /^(?:subprocess\.\w+|child_process\.\w+|os\.(?:system|popen))$/
const DELETES = /^(?:rm|rmdir|unlink|trash)$/
const PROGRAM = /^\w*["'`]+\s*(\w+)\s/

/** The expressions in a command line that the code puts together, as in `rm "${file}"`. */
function filledIn(line: Node): Node[] {
  if (line.name === 'String') return []
  if (line.name === 'BinaryExpression') return [line.firstChild!, line.lastChild!].flatMap(filledIn)
  if (!/^(?:Template|Format)String$/.test(line.name)) return [line]
  return childrenOf(line).flatMap((hole) => childrenOf(hole)[1] ?? [])
}

/** What code deletes or moves with a program that it starts, as in `subprocess.run(["rm", file])`. */
export function filesOfProgram(
  call: Node,
  { argsOf, literalOf, nameOf, partsOf, textOf }: PathValues,
): { does: 'deletes' | 'moves'; files: Node[] } | undefined {
  const [first, second] = argsOf(call)
  if (!first || !STARTS.test(nameOf(calleeOf(call)))) return undefined
  const list = [first, second].find((arg) => arg?.name === 'ArrayExpression')
  const entries = list ? partsOf(list).map(({ node }) => node) : []
  const [program, ...words] = list === second ? [first, ...entries] : entries
  const name = list ? literalOf(program) : (PROGRAM.exec(textOf(first))?.[1] ?? '')
  const files = list ? words.filter((word) => word.name !== 'String') : filledIn(first)
  if (DELETES.test(name)) return { does: 'deletes', files }
  // The last one is the target.
  return name === 'mv' ? { does: 'moves', files: files.slice(0, Math.max(files.length - 1, 1)) } : undefined
}
