import { USUAL_FOLDERS } from './usual-folders.ts'

const SHORT = 4
const MIN_WORD = 3
/** "letter.txt" names one file, and no other. */
const FILE_NAME = /[^\s.]\.[a-z][a-z\d]{1,4}$/i
const FILE_TYPE = /\.[a-z][a-z\d]{1,4}$/i

const wordsOf = (text: string): string[] =>
  text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .match(/\p{L}{2,}|\d{2,}/gu) ?? []

/** "Photo" and "photos", "Rechnung" and "Rechnungen" are the same. */
const isSameWord = (one: string, other: string): boolean =>
  one === other ||
  (Math.min(one.length, other.length) >= SHORT &&
    Math.abs(one.length - other.length) <= 3 &&
    (one.startsWith(other) || other.startsWith(one)))

/** "Shoppinglist" is the same as "shopping list". */
const joined = (words: string[]): string[] => (words.length > 1 ? [words.join('')] : [])

/** How many words of the name stand in the thing's own one. A whole file name is that of one file. */
function sharedWords(name: string, thing: string): number {
  if (FILE_NAME.test(name.trim())) {
    const [said, found] = [name.trim(), thing].map((text) => text.toLowerCase()) as [string, string]
    if (said === found) return 1
    // "letter.doc" may mean "letter.docx", unless there are both.
    return said.replace(FILE_TYPE, '') === found.replace(FILE_TYPE, '') ? 0.5 : 0
  }
  const inThing = wordsOf(thing.replace(FILE_TYPE, ''))
  const own = [...inThing, ...joined(inThing)]
  const words = wordsOf(name)
  const longer = words.filter((word) => word.length >= MIN_WORD)
  // "My CV" has no longer word, but "bill of May" has.
  const telling = [...(longer.length > 0 ? longer : words), ...joined(words)]
  return telling.filter((word) => own.some((each) => isSameWord(each, word))).length
}

/** The names in a path, without that of the home folder. */
export const partsOf = (path: string) => path.split(/[\\/]/).filter((part) => part && part !== '~')

/** Whether the user's word for something means this app, or a file by its own name. */
export const namesThing = (name: string, thing: string): boolean => sharedWords(name, thing) > 0

/** Whether all words of a folder's name stand in the text. */
export function namesFolder(text: string, folder: string): boolean {
  const words = wordsOf(text)
  const own = wordsOf(partsOf(folder).at(-1) ?? '')
  return own.length > 0 && own.every((part) => words.some((word) => isSameWord(word, part)))
}

/**
 * The same for a file whose name tells nothing, such as "scan0012.pdf" for a lease: the files that were read, and have the
 * user's word in their text, are meant.
 */
export function fileMeantByText(
  names: readonly string[],
  shown: string,
  texts: readonly { place: string; text: string }[],
): 'this' | 'other' | 'unknown' {
  const fileOf = (path: string) => partsOf(path).at(-1)?.toLowerCase() ?? ''
  const isFile = (place: string) => /[\\/]/.test(place) && FILE_NAME.test(place)
  const meant = texts.filter(
    ({ place, text }) =>
      isFile(place) && names.some((name) => namesThing(name, text) && !namesThing(name, fileOf(place))),
  )
  if (meant.length === 0) return 'unknown'
  return meant.some(({ place }) => fileOf(place) === fileOf(shown)) ? 'this' : 'other'
}

const namesUsualFolder = (name: string) => Object.values(USUAL_FOLDERS).some((words) => words.test(name))

/**
 * Whether the names of an order mean this file: by its own name, or that of a folder around it. Where another file beside
 * it has more of a name, that one is meant. The name of a usual folder, or of the one where the file goes, only says where.
 */
export function fileMeant(
  names: readonly string[],
  { shown, to = '', beside = [] }: { shown: string; to?: string; beside?: readonly string[] },
): 'this' | 'other' | 'unknown' {
  const folders = partsOf(shown)
  const own = folders.pop() ?? ''
  const target = partsOf(to).slice(0, -1)
  const others = beside.filter((each) => !target.includes(each.replace(/[\\/]$/, '')))
  const best = (name: string) => Math.max(0, ...others.map((each) => sharedWords(name, each)))
  // A page may have a new folder "Lease" made for the will.
  const saysWhere = (name: string) => best(name) === 0 && target.some((folder) => namesThing(name, folder))
  const things = names.filter((name) => !namesUsualFolder(name) && !saysWhere(name))
  if (things.length === 0) return 'this'
  const fits = things.map((name) => (sharedWords(name, own) < best(name) ? 0 : sharedWords(name, own)))
  if (fits.some((words) => words >= 1)) return 'this'
  // Once "letter.doc" has been moved, "letter.pdf" fits it best.
  if (fits.some((words) => words > 0)) return 'unknown'
  // A name that fits no file may mean this one.
  if (things.every((name) => best(name) > 0 || FILE_NAME.test(name.trim()))) return 'other'
  return things.some((name) => folders.some((folder) => namesThing(name, folder))) ? 'this' : 'unknown'
}
