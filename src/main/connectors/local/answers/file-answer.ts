/*
 * Answers a file ask with a sentence and rows of files. One `search` closure holds the filters of
 * the ask, and so the second attempt, which tries the words one by one, keeps the same kind, span
 * and folder. That attempt runs only when the words together find nothing.
 */
import { basename, dirname } from 'node:path'
import type { FileAsk, FileKind } from '../../../../shared/asks/local-sources/file-ask.ts'
import type { FileFindResult, FileHit } from '../../../../shared/connectors/file-find.ts'
import { countOf, listWords } from '../../../../shared/util/words.ts'
import type { FindFiles } from '../../files/find-files.ts'
import type { LocalAnswer } from './answer.ts'
import { spanText } from './time-words.ts'

const MAX_FILES = 8
const NOUNS: Record<FileKind, string> = {
  pdf: 'PDF',
  doc: 'document',
  slides: 'presentation',
  sheet: 'spreadsheet',
  image: 'picture',
  video: 'video',
  audio: 'recording',
  folder: 'folder',
  text: 'text file',
  archive: 'archive',
}

/** "The letter to the landlord about the heating" may name no landlord. The rarest word comes first, or else the last one. */
async function findByOneWord(search: (words: string[]) => Promise<FileFindResult>, words: string[]) {
  // Searches for all words at once, each on its own. Reversing before the sort, which is stable,
  // settles ties: with totals of 5, 0 and 5, the second word drops out and the third comes before
  // the first.
  const found = await Promise.all(words.map(async (word) => ({ word, ...(await search([word])) })))
  return found
    .filter(({ ok, hits }) => ok && hits.length > 0)
    .reverse()
    .sort((one, other) => one.total - other.total)
    .slice(0, 2)
}

/** Returns undefined when the files can't be searched now. */
export async function answerFromFiles(
  find: FindFiles,
  { words, kind, span, date, downloads, latest }: FileAsk,
  { now, home }: { now: number; home: string },
): Promise<LocalAnswer | undefined> {
  const search = (textTerms?: string[]) =>
    find({
      ...(textTerms && { textTerms }),
      ...(kind && { kinds: [kind] }),
      ...(span && { window: { fromMs: span.from, toMs: span.to, field: date ?? 'any' } }),
      ...(date && { sortBy: date }),
      ...(downloads && { scopes: [`${home}/Downloads`] }),
      limit: latest ? 1 : MAX_FILES,
      nowMs: now,
    })
  const { ok, error, hits, total } = await search(words)
  // Has to come before the check of `ok`, so that the user is told the reason instead of getting
  // no answer.
  if (error === 'blocked') return { text: 'Those folders are blocked in Settings.' }
  if (!ok) return undefined
  const noun = kind ? NOUNS[kind] : downloads ? 'download' : 'file'
  const about = words ? ` for “${words.join(' ')}”` : ''
  // spanText may begin with "from" or "on"; removing it avoids "from from March 1 to March 9".
  const when = span ? ` from ${spanText(span, now).replace(/^(?:from|on) /, '')}` : ''
  const [best] = hits
  const searched = downloads && kind ? 'in your downloads' : 'on this Mac'
  const rows = (found: readonly FileHit[]) =>
    found.map(({ path, name }) => ({ path, name, ...(kind === 'folder' && { dir: true }) }))
  if (!best) {
    const none = `I found no ${noun}${about}${when} ${searched}`
    // A single word has just been searched for, so trying it again would find nothing new.
    const partial = words && words.length > 1 ? await findByOneWord(search, words) : []
    if (partial.length === 0) return { text: `${none}.` }
    const matches = partial.map(({ word, hits: [first] }) => `${first!.name} has “${word}”`)
    // Keyed by path, so a file found through both words is listed once.
    const found = new Map(partial.flatMap((each) => each.hits).map((hit) => [hit.path, hit]))
    return {
      text: `${none}, but ${listWords(matches)}.`,
      files: rows([...found.values()].slice(0, MAX_FILES)),
    }
  }
  const place = dirname(best.path)
  const where = place === home ? 'your home folder' : basename(place)
  const files = rows(hits)
  // `total` may be greater than the number of rows, which the limit caps. An ask for the latest
  // fetches one file and names only that, whatever the total.
  const text =
    total === 1 || latest
      ? `I found ${best.name} in ${where}.`
      : `I found ${countOf(total, noun)}${about}${when}. The ${words ? 'best match' : 'latest'} is ${best.name} in ${where}.`
  return { text, files }
}
