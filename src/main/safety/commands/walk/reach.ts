import { isAbsolute, normalize } from 'node:path'
import {
  blockedFolderInText,
  blockedFolderOf,
  blockedFolderReason,
  blockedFoldersWithin,
} from '../../blocked-folders/matching.ts'
import type { Where } from '../context.ts'
import { expandGlob } from '../places/glob.ts'
import { GLOB, resolvePath } from '../places/place.ts'
import { allWords, type SimpleCommand } from '../shell/parse.ts'
import { has, hasLetter, names, programName, type ShellWord } from '../shell/word.ts'
import { allow, ask, refuse, type Verdict } from '../verdict.ts'
import { linksBelow } from './links.ts'
import { recursionOf } from './recursion.ts'

/** A quoted "*" is part of a pattern here. Some other programs, such as zip, expand it to paths themselves. */
const TAKES_PATTERNS = names('find fd grep egrep fgrep rg ag awk sed')
/** These expand a pattern themselves when the shell finds no match for it. */
const EXPANDS_PATTERNS = names('zip unzip tar bsdtar 7z rsync scp')
/** They print names and sizes, and nothing of what a file holds. */
export const LISTS_FILES = names('find fd ls du tree mdfind stat dir gci get-childitem')
/** macOS shows the user's files below this folder too, without a link. */
const DATA_VOLUME = /^\/System\/Volumes(?:\/Data)?(?:\/|$)/i

/** The texts in a word that may be a path: the word, and what follows "name=", "@" or a one-letter option. */
export function pathTexts(word: string): string[] {
  const rest = word.replace(/^(?:[^/~=]*=@?|@|-[a-zA-Z]+(?=[/~.]))/, '')
  return [...new Set([word, rest])].filter((text) => text && !text.startsWith('-'))
}

/** The strings of inline code, as in `open("Documents/a.txt")`. */
export const quotedTexts = (word: string) =>
  [...word.matchAll(/(["'`])([^"'`\n]+)\1/g)].map(([, , text]) => text!)

/** A path as it is written and where it leads. */
export function spellings(text: string, where: Where): string[] {
  const path = resolvePath(text, where)
  const forms = path ? [normalize(path), where.context.disk.realTarget(path) ?? path] : []
  return forms.map((form) => form.replace(DATA_VOLUME, '/'))
}

/** What a word's glob matches now, with links followed; null when that can't be told. */
export function globMatches({ value, globs }: ShellWord, where: Where): string[] | null {
  const path = globs && resolvePath(value, where)
  const matches = path ? expandGlob(path, where.context.disk) : []
  return matches?.flatMap((match) => spellings(match, where)) ?? null
}

/** The words as the program gets them. A glob without a match stays as it is. */
const passedWords = (simple: SimpleCommand, where: Where): string[] =>
  allWords(simple).flatMap(({ value, globs }) => {
    const path = globs && resolvePath(value, where)
    const matches = path ? expandGlob(path, where.context.disk) : null
    return matches?.length ? matches : value
  })

export const valuesOf = (simple: SimpleCommand) => allWords(simple).map(({ value }) => value)

/** The listed folders and where each of them leads. */
const blockedRoots = ({ context }: Where) =>
  context.blocked.flatMap((folder) => [folder, context.disk.realTarget(folder) ?? folder])

export const blockedRefusal = (folder: string): Verdict => ({
  ...refuse(blockedFolderReason(folder)),
  blocked: true,
})

/** The blocked folder that a command touches; empty when there is none. */
export function blockedTouch(simple: SimpleCommand, where: Where): string {
  const { blocked, platform, fullEnv, home } = where.context
  if (blocked.length === 0) return ''
  const roots = blockedRoots(where)
  const values = valuesOf(simple)
  for (const word of ['.', ...values]) {
    const paths = [...pathTexts(word), ...quotedTexts(word)].flatMap((text) => spellings(text, where))
    const folder = paths.map((path) => blockedFolderOf(path, roots, platform)).find(Boolean)
    if (folder) return folder
  }
  return blockedFolderInText(values.join('\n'), blocked, fullEnv, home)
}

/** Asks when a command names no blocked folder but may get into one: by a glob, by recursion, or from an unknown folder. */
export function blockedReach(simple: SimpleCommand, where: Where, { throughLinks = true } = {}): Verdict {
  const { state, context } = where
  if (context.blocked.length === 0 || state.prose) return allow()
  const recursion = recursionOf(passedWords(simple, where), where)
  const roots = blockedRoots(where)
  const holdsRoot = (path: string) =>
    !!recursion && blockedFoldersWithin(path, roots, context.platform).length > 0

  function textReaches(text: string, isGlob: boolean): boolean {
    if (state.cwdUnknown && !isAbsolute(text) && !text.startsWith('~')) return true
    return spellings(text, where).some((path) => {
      const start = path.split(GLOB)[0]!.toLowerCase()
      return isGlob ? roots.some((root) => root.toLowerCase().startsWith(start)) : holdsRoot(path)
    })
  }
  // What the shell expands is looked at in `globReaches`.
  const program = programName(simple.words[0]?.value)
  const mayExpand = (word: ShellWord) =>
    context.platform === 'win32' ||
    word.dynamic ||
    !!word.unsure ||
    (word.globs ? EXPANDS_PATTERNS.has(program) : !TAKES_PATTERNS.has(program))
  const wordReaches = (word: ShellWord) =>
    pathTexts(word.value).some((text) => textReaches(text, GLOB.test(text) && mayExpand(word)))
  const globReaches = (word: ShellWord) =>
    globMatches(word, where)?.some(
      (path) => blockedFolderOf(path, roots, context.platform) || holdsRoot(path),
    ) ?? true

  function linkReaches(): boolean {
    const given = allWords(simple).slice(1)
    // Such a word may name any folder.
    if (given.some(({ value }) => value.startsWith('$') && !resolvePath(value, where))) return true
    const texts = passedWords(simple, where).slice(1).flatMap(pathTexts)
    const folders = [...texts, ...(recursion?.fromHere ? ['.'] : [])].flatMap((text) =>
      spellings(text, where).slice(-1),
    )
    for (const link of linksBelow(folders, context.disk, true)) {
      if (link === null) return true
      const target = context.disk.realTarget(link)
      if (target && (blockedFolderOf(target, roots, context.platform) || holdsRoot(target))) return true
    }
    return false
  }

  const reaches =
    recursion?.everywhere ||
    (throughLinks && recursion?.followsLinks && linkReaches()) ||
    (recursion?.fromHere && textReaches('.', false)) ||
    allWords(simple).slice(1).some(wordReaches) ||
    allWords(simple).some(globReaches)
  return reaches ? ask('may reach into a folder you blocked') : allow()
}

/** Jarn's own data may be listed with everything else, but not read. */
export function ownDataReach(simple: SimpleCommand, where: Where): Verdict {
  const { ownData = [] } = where.context
  if (ownData.length === 0) return allow()
  const asBlocked: Where = { ...where, context: { ...where.context, blocked: ownData } }
  const [program, ...args] = valuesOf(simple)
  const onlyLists =
    LISTS_FILES.has(programName(program)) ||
    (/^(?:[ef]?grep|rg|ag)$/.test(programName(program)) && (hasLetter(args, 'lc') || has(args, '--files')))
  const reaches =
    blockedTouch(simple, asBlocked) ||
    (!onlyLists && blockedReach(simple, asBlocked, { throughLinks: false }).verdict !== 'allow')
  return reaches ? refuse("may reach into Jarn's own data") : allow()
}
