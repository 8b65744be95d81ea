import type { ReadAlongCue } from '../../../../shared/island/records.ts'
import { endsWithAbbreviation } from '../../../../shared/speech/sentences.ts'
import { clamp } from '../../../../shared/util/clamp.ts'

const READ_ALONG_CHARS_PER_SEC = 15
const READ_ALONG_LINE_PAUSE_MS = 300
const FOLLOW_EDGE_PX = 12
const SENTENCE_END_RE = /[.!?…]+["”’')\]]*(?=\s|$)/g
const PARAGRAPH_BREAK_RE = /\n+/g
/** The number of a list's item is read together with its first sentence. */
const LIST_NUMBER_RE = /(?:^|\n)[ \t]*\d{1,3}\.$/

export interface ReadAlongSentence {
  start: number
  /** Exclusive. */
  end: number
}

export interface ReadAlongPlan {
  sentences: ReadAlongSentence[]
  /** When each sentence starts, counted from the start of speech. */
  startsMs: number[]
}

export function readAlongSentences(text = ''): ReadAlongSentence[] {
  const cuts = new Set([text.length])
  for (const { 0: mark, index } of text.matchAll(SENTENCE_END_RE)) {
    const end = index + mark.length
    const nextWord = /\S+/.exec(text.slice(end))?.[0] ?? ''
    const before = text.slice(0, end)
    if (mark !== '.' || !(endsWithAbbreviation(before, nextWord) || LIST_NUMBER_RE.test(before)))
      cuts.add(end)
  }
  for (const { index } of text.matchAll(PARAGRAPH_BREAK_RE)) cuts.add(index)

  const ends = [...cuts].sort((one, other) => one - other)
  return ends.flatMap((cut, index) => {
    const piece = text.slice(ends[index - 1] ?? 0, cut)
    const start = cut - piece.trimStart().length
    return piece.trim() ? [{ start, end: start + piece.trim().length }] : []
  })
}

const flatLength = (text: string) => text.replace(/\s+/g, ' ').trim().length

/** Stretches the shown text's timetable to the length of what is really spoken. */
export function readAlongPlan(
  text: string,
  spokenChars = 0,
  charsPerSec = READ_ALONG_CHARS_PER_SEC,
): ReadAlongPlan {
  const shownChars = flatLength(text)
  const scale = spokenChars && shownChars ? clamp(spokenChars / shownChars, 0.5, 2) : 1
  const sentences = readAlongSentences(text)
  const startsMs = sentences.map(({ start }) => {
    const before = text.slice(0, start)
    const pausesMs = (before.split('\n').length - 1) * READ_ALONG_LINE_PAUSE_MS
    return ((flatLength(before) * scale) / charsPerSec) * 1000 + pausesMs
  })
  return { sentences, startsMs }
}

/** Returns the index of the sentence being read (-1 for none) and the time until that changes. */
export function readAlongClock({ startsMs }: ReadAlongPlan, cue: ReadAlongCue, now: number) {
  if (cue.ending) return { index: -1, changesInMs: undefined }
  const elapsedMs = now - cue.startedAt
  const index = startsMs.findLastIndex((startMs) => startMs <= elapsedMs)
  const nextMs = startsMs[index + 1]
  return { index, changesInMs: nextMs === undefined ? undefined : nextMs - elapsedMs }
}

interface Scroller {
  scrollTop: number
  clientHeight: number
  scrollTo(options: ScrollToOptions): void
}

type SentenceBox = { top: number; height: number }

/** Scrolls a sentence into view and returns the new scroll top; undefined when no scroll was needed. */
export function followReadAlong(scroller: Scroller, box: SentenceBox, reducedMotion: boolean) {
  const { scrollTop, clientHeight } = scroller
  if (!clientHeight) return undefined
  const belowTopEdge = box.top >= scrollTop + (scrollTop > 0 ? FOLLOW_EDGE_PX : 0)
  if (belowTopEdge && box.top + box.height <= scrollTop + clientHeight - FOLLOW_EDGE_PX) return undefined
  const lead = box.height >= clientHeight * 0.66 ? 0 : clientHeight / 3
  const top = Math.round(Math.max(0, box.top - lead))
  if (top === scrollTop) return undefined
  scroller.scrollTo({ top, behavior: reducedMotion ? 'instant' : 'smooth' })
  return top
}

/** Follows the spoken sentence until the user scrolls by hand, and again with the next answer. */
export function createReadAlongFollower(reducedMotion: () => boolean) {
  let shown: string | undefined
  let following = true
  return {
    show(answer: string) {
      if (answer !== shown) following = true
      shown = answer
    },
    manual() {
      following = false
    },
    get following() {
      return following
    },
    follow: (scroller: Scroller, box: SentenceBox) =>
      following ? followReadAlong(scroller, box, reducedMotion()) : undefined,
  }
}
