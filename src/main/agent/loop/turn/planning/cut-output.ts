import { cutCharsSafe, cutWithNote } from '../../../../../shared/util/cut-text.ts'
import { commentsAbove } from '../../../../documents/comments.ts'
import type { DocumentPart } from '../../tool-contract.ts'

const NOTE_ROOM = 100
const PAGE = /^\[page (\d+) of \d+\]$/gm

/** The note at the cut of a document says where to read on. */
function cutText(out: string, max: number, part?: DocumentPart): string {
  if (!part || (out.length <= max && !part.next)) return cutWithNote(out, max)
  const kept = cutCharsSafe(out, max - NOTE_ROOM)
  const missing = out.length - kept.length
  // The page or line at the cut is not whole, so it comes again.
  const from =
    missing === 0
      ? part.next
      : part.unit === 'page'
        ? Number([...kept.matchAll(PAGE)].at(-1)?.[1] ?? part.first)
        : part.first + kept.split('\n').length - 1
  const more = part.next ? 'and more' : 'more'
  return `${kept}\n(cut: ${missing} ${more} characters; files read goes on with input {"from":${from}})`
}

/** An output within `max` characters. The comments on a document take at most half of them. */
export function cutOutput(out: string, max: number, part?: DocumentPart): string {
  const comments = commentsAbove(part?.comments, Math.floor(max / 2))
  return comments + cutText(out, max - comments.length, part)
}
