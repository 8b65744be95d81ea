import type { PolicyState, Where } from '../context.ts'
import { parse } from '../shell/parse.ts'
import { names } from '../shell/word.ts'
import { createFollowedFiles } from './followed-files.ts'
import { changeTaskFolder } from './task-folder.ts'

const OPENS = names('( { if while until')
const CLOSES = names(') } fi done')

/**
 * Where these lines have led the shell of a task, and the variables that they have set. Blocks, subshells and background
 * jobs are taken to leave it where it was.
 */
export function shellAfter(lines: string, { state: first, context }: Where): Partial<PolicyState> {
  // The last command holds the operators that ended the lines.
  const commands = parse(`${lines}\n:`)
  const follow = createFollowedFiles(commands, context)
  let state = { ...first }
  let depth = 0
  for (const [at, simple] of commands.entries()) {
    const { words, before, keywords, pipedFrom, pipesTo } = simple
    const steps = [...before, ...keywords].map((each) => Number(OPENS.has(each)) - Number(CLOSES.has(each)))
    depth = Math.max(
      0,
      steps.reduce((sum, step) => sum + step, depth),
    )
    const name = words[0]?.value ?? ''
    const end = commands.slice(at + 1).find((next) => !/^(?:&&|\|\|?)$/.test(next.before[0] ?? ''))
    const staysHere = depth > 0 || pipedFrom || pipesTo || before.includes('||') || end?.before[0] === '&'
    if (/^(?:for|select)$/.test(name)) depth++
    if (staysHere || !/^(?:cd|pushd|popd)$/.test(name)) continue
    const next = { ...state }
    changeTaskFolder(simple, { state: next, context }, { commands, valuesOf: follow(at, state).valuesOfWord })
    if (context.disk.isFolder(next.cwd)) state = next
  }
  const { cwd, leftFolder, pushedFolders } = state
  const { valuesOf } = follow(commands.length - 1, state)
  return {
    cwd,
    leftFolder,
    pushedFolders,
    outer: { variables: new Map(), valuesOf, commands: [] },
  }
}
