import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'

/** A worker sees a copy of the folder, so the goal names its files as they are called there. */
export function goalPaths(goal: string, scope: string, home: string): string {
  const short = scope.startsWith(`${home}/`) ? [`~${scope.slice(home.length)}`] : []
  return [scope, ...short].reduce((text, folder) => {
    const start = String.raw`(?<![\w./~-])${escapeRegExp(folder)}`
    return text
      .replace(new RegExp(String.raw`${start}/(?=[\w.-])`, 'g'), '')
      .replace(new RegExp(String.raw`${start}/?(?![\w/-]|\.\w)`, 'g'), 'your project folder')
  }, goal)
}
