import { quoteArg } from '../shell/word.ts'
import { combined, isFollowed, type PathText, UNKNOWN } from './path-text.ts'
import type { PathValues } from './path-values.ts'
import { ancestorOf, calleeOf, childrenOf, isFunction, isName, keyOf, type Node } from './syntax.ts'

const STARTS =
  /^(?:subprocess\.\w+|asyncio\.create_subprocess_\w+|child_process\.\w+|execa\.\w+|os\.(?:system|popen))$/
const DELETES = /^(?:rm|rmdir|unlink|trash)$/
/** What "find" does with the files that it finds. */
const CHANGES_FOUND = /\s-delete\b|\s-exec(?:dir)?\W+(?:rm|mv)\b/

const CALLERS_MAX = 20
const DEPTH_MAX = 4
/** The list of words is their second argument. */
const TAKES_LIST = /(?:execFile|spawn|execa)$/
const TAKES_WORDS = /_exec$/
const SPLITS = /\.split$/
/** A line that begins with the folder in which it runs. */
const ENTERS = /^(?:(git )-C|cd) +('[^']*'|"[^"]*"|\S+) +(?:(?:&&|;) *)?/

interface StartedProgram {
  line: string
  /** The folder in which the program runs, or the expression that names it. */
  folder: PathText | Node
  /** What it does with the files that the code's expressions name, as in `subprocess.run(["rm", file])`. */
  does: 'deletes' | 'moves' | undefined
  files: readonly Node[]
}

/** The expressions in a command line that the code puts together, as in `rm "${file}"`. */
function filledIn(line: Node): Node[] {
  if (line.name === 'String') return []
  if (line.name === 'BinaryExpression') return [line.firstChild!, line.lastChild!].flatMap(filledIn)
  if (!/^(?:Template|Format)String$/.test(line.name)) return [line]
  return childrenOf(line).flatMap((hole) => childrenOf(hole)[1] ?? [])
}

function doesWithFiles(line: string): StartedProgram['does'] {
  const program = /^\w*/.exec(line)![0]
  if (DELETES.test(program) || (program === 'find' && CHANGES_FOUND.test(line))) return 'deletes'
  return program === 'mv' ? 'moves' : undefined
}

/**
 * The programs that a call starts, as in `execSync('git pull', { cwd: folder })`. In a function such as
 * `git(folder, ...args)`, each of its calls starts one of its own.
 */
export function startedPrograms(call: Node, code: PathValues): StartedProgram[] {
  const { argsOf, argumentFor, argumentsForRest, argumentsOf, bindingsOf, callsOf } = code
  const { literalOf, nameOf, partsOf, textOf, valuesOf } = code
  const name = nameOf(calleeOf(call))
  const args = argsOf(call)
  if (!args[0] || !STARTS.test(name)) return []
  const around = ancestorOf(call, isFunction)

  /** The text in `shlex.split(text)` and `text.split()`. */
  function unsplit(node: Node): Node {
    const callee = node.name === 'CallExpression' ? calleeOf(node) : undefined
    if (!callee || !SPLITS.test(textOf(callee))) return node
    return (nameOf(callee) ? argsOf(node)[0] : callee.firstChild) ?? node
  }

  function startedBy(caller?: Node): StartedProgram[] {
    /** What a name stands for in this call of the function. */
    function given(node: Node): readonly Node[] {
      const bindings = isName(node) ? bindingsOf(node) : []
      const parameter = bindings.find((each) => each.from === 'parameter')
      if (caller && parameter && keyOf(parameter.of) === keyOf(around!)) {
        const parts = argumentsOf(caller)
        if (parameter.isRest) return argumentsForRest(parameter, parts).map((part) => part.node)
        const argument = argumentFor(parameter, parts)
        if (argument) return [argument]
      }
      const value = bindings.find((each) => each.from === 'value')
      const isList = value && /^(?:Array|Object)Expression$/.test(value.node.name)
      return value && (parameter || isList) ? [value.node] : [node]
    }

    const wordsIn = (nodes: readonly Node[], depth = 0): readonly Node[] =>
      nodes.flatMap((node) =>
        node.name === 'ArrayExpression' && depth < DEPTH_MAX
          ? partsOf(node).flatMap((part) => wordsIn(given(part.node), depth + 1))
          : node,
      )

    const count = TAKES_WORDS.test(name) ? Infinity : TAKES_LIST.test(name) ? 2 : 1
    const words = wordsIn(args.slice(0, count).flatMap(given))
    const [only] = words
    const isText = words.length === 1
    const text = isText ? unsplit(only!) : args[0]!
    const lines = combined((isText ? [text] : words).map((word) => valuesOf(word))).map((values) => {
      const known = values.map((value) => value.text.replaceAll(`./${UNKNOWN}`, UNKNOWN))
      return isText ? known.join('') : known.map(quoteArg).join(' ')
    })
    const options = args
      .flatMap(given)
      .flatMap((arg) => (arg.name === 'ObjectExpression' ? partsOf(arg) : []))
    const named = [...argumentsOf(call), ...options].find(({ key }) => key === 'cwd')?.node
    const folder = (named && given(named)[0]) ?? { text: '.' }
    const entered = isText
      ? filledIn(text)[0]
      : words[words.findIndex((word) => literalOf(word) === '-C') + 1]
    return lines.map((line) => {
      const [, git = '', path = ''] = ENTERS.exec(line) ?? []
      const inLine = { text: path.replace(/^["']|["']$/g, '') }
      const rest = line.replace(ENTERS, git).replaceAll(UNKNOWN, '*')
      const does = doesWithFiles(rest)
      const named = isText ? filledIn(text) : words.slice(1).filter((word) => word.name !== 'String')
      return {
        line: rest,
        folder: !path ? folder : isFollowed(inLine) ? inLine : (entered ?? folder),
        does,
        // The last one is the target.
        files: does === 'moves' ? named.slice(0, Math.max(named.length - 1, 1)) : named,
      }
    })
  }

  const callers = around ? callsOf(around).slice(0, CALLERS_MAX) : []
  return callers.length > 0 ? callers.flatMap((caller) => startedBy(caller)) : startedBy()
}
