import { isAbsolute, normalize } from 'node:path'
import { blockedFolderInText, blockedFolderOf, blockedFoldersWithin } from '../../blocked-folders/matching.ts'
import type { Where } from '../context.ts'
import { GLOB, place, resolvePath } from '../places/place.ts'
import { copyDestination } from '../places/targets.ts'
import { remoteSecret } from '../secret-paths.ts'
import { allWords, type SimpleCommand } from '../shell/parse.ts'
import { hasLetter, hasLong, names, programName } from '../shell/word.ts'
import { allow, ask, type Verdict } from '../verdict.ts'

const COPIERS = names('cp mv ln install')
const ALWAYS_RECURSIVE = names('find fd rg ag du tree tar mv ditto rsync mdfind')
const RECURSIVE_BY_OPTION = names('grep egrep fgrep cp diff zip ls rm chmod scp')

/** The texts in a word that may be a path: the word, and what follows "name=", "@" or a one-letter option. */
function pathTexts(word: string): string[] {
  const rest = word.replace(/^(?:[^/~=]*=@?|@|-[a-zA-Z]+(?=[/~.]))/, '')
  return [...new Set([word, rest])].filter((text) => text && !text.startsWith('-'))
}

/** A path as it is written and where it leads. */
function spellings(text: string, where: Where): string[] {
  const path = resolvePath(text, where)
  return path ? [normalize(path), where.context.disk.realTarget(path) ?? path] : []
}

/** The listed folders and where each of them leads. */
const blockedRoots = ({ context }: Where) =>
  context.blocked.flatMap((folder) => [folder, context.disk.realTarget(folder) ?? folder])

/** The blocked folder that a command touches; empty when there is none. */
export function blockedTouch(simple: SimpleCommand, where: Where): string {
  const { blocked, platform, fullEnv, home } = where.context
  if (blocked.length === 0) return ''
  const roots = blockedRoots(where)
  for (const word of ['.', ...allWords(simple).map(({ value }) => value)]) {
    const paths = pathTexts(word).flatMap((text) => spellings(text, where))
    const folder =
      paths.map((path) => blockedFolderOf(path, roots, platform)).find(Boolean) ??
      blockedFolderInText(word, blocked, fullEnv, home)
    if (folder) return folder
  }
  return ''
}

/** Asks when a command names no blocked folder but may get into one: by a glob, by recursion, or from an unknown folder. */
export function blockedReach(simple: SimpleCommand, where: Where): Verdict {
  const { state, context } = where
  if (context.blocked.length === 0 || state.prose) return allow()
  const words = allWords(simple).map(({ value }) => value)
  const at = words.findIndex(
    (word) => ALWAYS_RECURSIVE.has(programName(word)) || RECURSIVE_BY_OPTION.has(programName(word)),
  )
  const name = programName(words[at])
  const recurses =
    ALWAYS_RECURSIVE.has(name) ||
    (at >= 0 &&
      (hasLetter(words, name === 'ls' ? 'R' : name === 'cp' ? 'rRa' : 'rR') ||
        hasLong(words, '--recursive', '--directories', '--archive')))
  const texts = words.slice(1).flatMap(pathTexts)
  const roots = blockedRoots(where)

  // Without a folder among its arguments, a recursive command starts where it stands.
  const namesFolder = texts
    .slice(1)
    .concat(name === 'find' ? texts.slice(0, 1) : [])
    .some((text) => context.disk.isFolder(resolvePath(text, where) ?? ''))
  const reaches = [...texts, ...(recurses && !namesFolder ? ['.'] : [])].some((text) => {
    if (state.cwdUnknown && !isAbsolute(text) && !text.startsWith('~')) return true
    return spellings(text, where).some((path) => {
      const start = path.split(GLOB)[0]!.toLowerCase()
      if (GLOB.test(text)) return roots.some((root) => root.toLowerCase().startsWith(start))
      return recurses && blockedFoldersWithin(path, roots, context.platform).length > 0
    })
  })
  return reaches ? ask('may reach into a folder you blocked') : allow()
}

export function secretReads({ words, redirects }: SimpleCommand, where: Where): Verdict {
  const [command, ...args] = words.map(({ value }) => value)
  const destination = COPIERS.has(programName(command)) ? copyDestination(args).at : -1
  const inputs = redirects.flatMap(({ operator, target }) =>
    operator === '<' || operator === '<>' ? (target?.value ?? []) : [],
  )
  const word = [...args.filter((_, index) => index !== destination), ...inputs].find((each) =>
    pathTexts(each).some((text) => {
      const isHiddenGlob = /(?:^|\/)\.[\w-]*[*?[]/.test(text) && !/^\.[*[]/.test(text)
      if (!isHiddenGlob && ![text, ...spellings(text, where)].some(remoteSecret)) return false
      const at = place(resolvePath(text, where), where.context)
      return where.context.guardWorkspaceSecrets || at === 'outside' || at === 'unknown'
    }),
  )
  return word ? ask(`reads keys or credentials (${word})`) : allow()
}
