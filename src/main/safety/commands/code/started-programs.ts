import { quoteArg } from '../shell/word.ts'
import { UNCHANGED } from './library-calls.ts'
import type { LinkedFiles } from './linked-files.ts'
import { combined, filledTemplate, isFollowed, type PathText, UNKNOWN } from './path-text.ts'
import type { PathValues } from './path-values.ts'
import { ancestorOf, calleeOf, EACH, isFunction, isName, keyOf, type Node } from './syntax.ts'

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
const IS_LIST = /^(?:Array|Tuple)Expression$/
const IS_TEMPLATE = /^(?:Template|Format)String$/
const HOLDS_PARTS = /^(?:Array|Object)Expression$/
/** A line that begins with the folder in which it runs. */
const ENTERS = /^(?:(git )-C|cd) +('[^']*'|"[^"]*"|\S+) +(?:(?:&&|;) *)?/

/** An expression in one of the script's files. */
interface Expression {
  code: PathValues
  node: Node
  /** The calls that lead to it by way of the functions around it, the innermost first. */
  way: readonly Caller[]
}

interface Caller {
  code: PathValues
  call: Node
  called: Node
}

interface StartedProgram {
  line: string
  /** The folder in which the program runs, or the expression that names it. */
  folder: PathText | Expression
  /** What it does with the files that the code's expressions name, as in `subprocess.run(["rm", file])`. */
  does: 'deletes' | 'moves' | undefined
  files: readonly Expression[]
}

/** The expressions in a command line that the code puts together, as in `rm "${file}"`. */
function filledIn(line: Expression): Expression[] {
  const { node } = line
  if (node.name === 'String') return []
  if (node.name === 'BinaryExpression')
    return [node.firstChild!, node.lastChild!].flatMap((each) => filledIn({ ...line, node: each }))
  if (!IS_TEMPLATE.test(node.name)) return [line]
  return line.code
    .templateParts(node)
    .flatMap((part) => (typeof part === 'string' ? [] : given({ ...line, node: part })))
}

/** The texts that an expression may have where the code has come this way. */
function textsOf(expression: Expression): readonly PathText[] {
  const { code, node } = expression
  if (!IS_TEMPLATE.test(node.name)) return code.valuesOf(node)
  return filledTemplate(code.templateParts(node), (part) => {
    const [only, ...others] = given({ ...expression, node: part })
    return only && others.length === 0 ? textsOf(only) : code.valuesOf(part)
  })
}

function doesWithFiles(line: string): StartedProgram['does'] {
  const program = /^\w*/.exec(line)![0]
  if (DELETES.test(program) || (program === 'find' && CHANGES_FOUND.test(line))) return 'deletes'
  return program === 'mv' ? 'moves' : undefined
}

/** The text in `shlex.split(text)` and `text.split()`. */
function unsplit(expression: Expression): Expression {
  const { code, node } = expression
  const callee = node.name === 'CallExpression' ? calleeOf(node) : undefined
  if (!callee || !SPLITS.test(code.textOf(callee))) return expression
  const text = code.nameOf(callee) ? code.argsOf(node)[0] : callee.firstChild
  return (text && given({ ...expression, node: text })[0]) ?? expression
}

function waysTo(code: PathValues, call: Node, linked: LinkedFiles, depth = 0): (readonly Caller[])[] {
  const called = depth < DEPTH_MAX ? ancestorOf(call, isFunction) : null
  if (!called) return [[]]
  const own = code.callsOf(called).map((each) => ({ code, call: each }))
  const callers = [...own, ...linked.callsFromOthers(called, code)].slice(0, CALLERS_MAX)
  if (callers.length === 0) return [[]]
  return callers.flatMap((caller) =>
    waysTo(caller.code, caller.call, linked, depth + 1)
      .slice(0, Math.ceil(CALLERS_MAX / callers.length))
      .map((way) => [{ ...caller, called }, ...way]),
  )
}

/** What a name stands for where the code has come this way. */
function given(expression: Expression): readonly Expression[] {
  const { code, node, way } = expression
  const [inner, ...more] = node.name === 'CallExpression' ? code.argsOf(node) : []
  if (inner && more.length === 0 && UNCHANGED.test(code.nameOf(calleeOf(node))))
    return given({ ...expression, node: inner })
  const bindings = isName(node) ? code.bindingsOf(node) : []
  const parameter = bindings.find((each) => each.from === 'parameter')
  const at = parameter ? way.findIndex(({ called }) => keyOf(called) === keyOf(parameter.of)) : -1
  if (parameter && at >= 0) {
    const caller = way[at]!
    const parts = caller.code.argumentsOf(caller.call)
    const nodes = parameter.isRest
      ? code.argumentsForRest(parameter, parts).map((part) => part.node)
      : code.argumentFor(parameter, parts)
    const found = nodes && [nodes].flat()
    if (found)
      return found.flatMap((each) => given({ code: caller.code, node: each, way: way.slice(at + 1) }))
  }
  const value = bindings.find((each) => each.from === 'value')
  if (!value) return [expression]
  const found = { ...expression, node: value.node }
  if (value.steps.length === 0) return parameter || HOLDS_PARTS.test(value.node.name) ? [found] : [expression]
  // "for command in commands"
  const named = isName(value.node) ? code.bindingsOf(value.node)[0] : undefined
  const list = named?.from === 'value' && named.steps.length === 0 ? { ...found, node: named.node } : found
  return value.steps.join() === EACH && holdsLists(list) ? [list] : [expression]
}

const partsIn = (whole: Expression): Expression[] =>
  whole.code.partsOf(whole.node).map(({ node }) => ({ ...whole, node }))

/** As in `[["git", "fetch"], ["git", "pull"]]`, of which a loop starts one after the other. */
function holdsLists(list: Expression): boolean {
  const parts = IS_LIST.test(list.node.name) ? partsIn(list) : []
  return parts.length > 0 && parts.every(({ node }) => IS_LIST.test(node.name))
}

const wordsIn = (expressions: readonly Expression[], depth = 0): readonly Expression[] =>
  expressions.flatMap((each) =>
    IS_LIST.test(each.node.name) && depth < DEPTH_MAX
      ? partsIn(each).flatMap((part) => wordsIn(given(part), depth + 1))
      : each,
  )

/** The option with the folder in which a program runs, as in "{ cwd: folder, ...options }". */
function folderIn(options: Expression, depth = 0): Expression | undefined {
  if (options.node.name !== 'ObjectExpression' || depth > DEPTH_MAX) return undefined
  for (const { key, node, isSpread } of options.code.partsOf(options.node)) {
    const part = { ...options, node }
    const found = isSpread ? given(part).flatMap((each) => folderIn(each, depth + 1) ?? [])[0] : part
    if (found && (isSpread || key === 'cwd')) return found
  }
  return undefined
}

/**
 * The programs that a call starts, as in `execSync('git pull', { cwd: folder })`. In a function such as
 * `git(folder, ...args)`, each of its calls starts one of its own, also from the other files of the script.
 */
export function startedPrograms(call: Node, code: PathValues, linked: LinkedFiles): StartedProgram[] {
  const name = code.nameOf(calleeOf(call))
  if (code.argsOf(call).length === 0 || !STARTS.test(name)) return []

  function startedWith(args: readonly Expression[], chosen: readonly Expression[]): StartedProgram[] {
    const words = wordsIn(chosen)
    const [only] = words
    const isText = words.length === 1
    const text = isText ? unsplit(only!) : args[0]!
    const lines = combined((isText ? [text] : words).map(textsOf)).map((texts) => {
      const known = texts.map((value) => value.text.replaceAll(`./${UNKNOWN}`, UNKNOWN))
      return isText ? known.join('') : known.map(quoteArg).join(' ')
    })
    const named = code.argumentsOf(call).find(({ key }) => key === 'cwd')
    const option = named
      ? { ...args[0]!, node: named.node }
      : args.flatMap(given).flatMap((arg) => folderIn(arg) ?? [])[0]
    const folder = (option && given(option)[0]) ?? { text: '.' }
    const entered = isText
      ? filledIn(text)[0]
      : words[words.findIndex((word) => word.code.literalOf(word.node) === '-C') + 1]
    return lines.map((line) => {
      const [, git = '', path = ''] = ENTERS.exec(line) ?? []
      const inLine = { text: path.replace(/^["']|["']$/g, '') }
      const rest = line.replace(ENTERS, git).replaceAll(UNKNOWN, '*')
      const does = doesWithFiles(rest)
      const files = isText ? filledIn(text) : words.slice(1).filter(({ node }) => node.name !== 'String')
      return {
        line: rest,
        folder: !path ? folder : isFollowed(inLine) ? inLine : (entered ?? folder),
        does,
        // The last one is the target.
        files: does === 'moves' ? files.slice(0, Math.max(files.length - 1, 1)) : files,
      }
    })
  }

  const count = TAKES_WORDS.test(name) ? Infinity : TAKES_LIST.test(name) ? 2 : 1
  return waysTo(code, call, linked).flatMap((way) => {
    const args = code.argsOf(call).map((node): Expression => ({ code, node, way }))
    return combined(
      args
        .slice(0, count)
        .flatMap(given)
        .map((each) => (holdsLists(each) ? partsIn(each) : [each])),
    ).flatMap((chosen) => startedWith(args, chosen))
  })
}
