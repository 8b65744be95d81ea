import { basename } from 'node:path'
import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'

interface Places {
  /** The folder that is copied. */
  scope: string
  /** The larger folder that the user named, or the same. */
  parent: string
  home: string
}

/** The start of a path, as written and from the home folder. */
function starts(folder: string, home: string): string[] {
  const short = folder.startsWith(`${home}/`) ? [`~${folder.slice(home.length)}`] : []
  return [folder, ...short].map((text) => String.raw`(?<![\w./~-])${escapeRegExp(text)}`)
}

/** A worker sees a copy of the folder, so the goal names its files as they are called there. */
export function goalPaths(goal: string, { scope, parent, home }: Places): string {
  const alone = String.raw`/?(?![\w/-]|\.\w)`
  const inScope = starts(scope, home).reduce(
    (text, start) =>
      text
        .replace(new RegExp(String.raw`${start}/(?=[\w.-])`, 'g'), '')
        .replace(new RegExp(start + alone, 'g'), 'your project folder'),
    goal,
  )
  return starts(parent, home).reduce(
    (text, start) => text.replace(new RegExp(start + alone, 'g'), `the copied part of ${basename(parent)}`),
    inScope,
  )
}
