import { resolve } from 'node:path'
import type { Where } from '../context.ts'
import { resolvePath } from '../places/place.ts'
import { parse } from '../shell/parse.ts'
import { names } from '../shell/word.ts'

const OPENS = names('( { if while until')
const CLOSES = names(') } fi done')

/**
 * The folder in which a shell stands after these lines. Blocks, subshells and background jobs are taken to leave it where
 * it was. After a change to a folder that can't be told, it counts as the one in which the shell has begun.
 */
export function folderAfter(lines: string, { state, context }: Where): string {
  // The last command holds the operators that ended the lines.
  const commands = parse(`${lines}\n:`)
  let { cwd } = state
  let depth = 0
  for (const [at, { words, before, keywords, pipedFrom, pipesTo }] of commands.entries()) {
    const steps = [...before, ...keywords].map((each) => Number(OPENS.has(each)) - Number(CLOSES.has(each)))
    depth = Math.max(
      0,
      steps.reduce((sum, step) => sum + step, depth),
    )
    const [name = '', ...args] = words.map(({ value }) => value)
    const end = commands.slice(at + 1).find((next) => !/^(?:&&|\|\|?)$/.test(next.before[0] ?? ''))
    const staysHere = depth > 0 || pipedFrom || pipesTo || before.includes('||') || end?.before[0] === '&'
    if (/^(?:for|select)$/.test(name)) depth++
    if (staysHere || !/^(?:cd|pushd|popd)$/.test(name)) continue
    const folder = args.find((arg) => !/^-./.test(arg)) ?? (name === 'cd' ? '~' : '-')
    const path = folder === '-' ? null : resolvePath(folder, { state: { ...state, cwd }, context })
    if (!path) cwd = state.cwd
    else if (context.disk.isFolder(path)) cwd = resolve(path)
  }
  return cwd
}
