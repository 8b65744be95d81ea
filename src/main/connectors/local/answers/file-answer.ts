import { basename, dirname } from 'node:path'
import type { FileAsk, FileKind } from '../../../../shared/asks/local-sources/file-ask.ts'
import { countOf } from '../../../../shared/util/words.ts'
import type { FindFiles } from '../../files/find-files.ts'
import type { LocalAnswer } from './answer.ts'
import { spanText } from './time-words.ts'

const MAX_FILES = 8
const NOUNS: Record<FileKind, string> = {
  ...{ pdf: 'PDF', doc: 'document', slides: 'presentation', sheet: 'spreadsheet', image: 'picture' },
  ...{ video: 'video', audio: 'recording', folder: 'folder', text: 'text file', archive: 'archive' },
}

/** Returns undefined when the files can't be searched now. */
export async function answerFromFiles(
  find: FindFiles,
  { words, kind, span, date, downloads, latest }: FileAsk,
  { now, home }: { now: number; home: string },
): Promise<LocalAnswer | undefined> {
  const { ok, error, hits, total } = await find({
    ...(words && { textTerms: words }),
    ...(kind && { kinds: [kind] }),
    ...(span && { window: { fromMs: span.from, toMs: span.to, field: date ?? 'any' } }),
    ...(date && { sortBy: date }),
    ...(downloads && { scopes: [`${home}/Downloads`] }),
    ...{ limit: latest ? 1 : MAX_FILES, nowMs: now },
  })
  if (error === 'blocked') return { text: 'Those folders are blocked in Settings.' }
  if (!ok) return undefined
  const noun = kind ? NOUNS[kind] : downloads ? 'download' : 'file'
  const about = words ? ` for “${words.join(' ')}”` : ''
  const when = span ? ` from ${spanText(span, now).replace(/^(?:from|on) /, '')}` : ''
  const [best] = hits
  const searched = downloads && kind ? 'in your downloads' : 'on this Mac'
  if (!best) return { text: `I found no ${noun}${about}${when} ${searched}.` }
  const place = dirname(best.path)
  const where = place === home ? 'your home folder' : basename(place)
  const files = hits.map(({ path, name }) => ({ path, name, ...(kind === 'folder' && { dir: true }) }))
  const text =
    total === 1 || latest
      ? `I found ${best.name} in ${where}.`
      : `I found ${countOf(total, noun)}${about}${when}. The ${words ? 'best match' : 'latest'} is ${best.name} in ${where}.`
  return { text, files }
}
