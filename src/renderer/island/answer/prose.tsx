// biome-ignore-all lint/suspicious/noArrayIndexKey: pieces of one text have no identity but their position
import { splitProse } from '../../../shared/answers/prose.ts'
import type { ReadAlongCue } from '../../../shared/island/records.ts'
import { AnswerCode } from '../visuals/code/answer-code.tsx'
import { AnswerText } from './text/answer-text.tsx'
import { chunkSentences } from './text/blocks.ts'
import { plainLines } from './text/inline-marks.ts'

const SENTENCES_PER_PARAGRAPH = 3
const LONG_PARAGRAPH_CHARS = 420

/** Breaks a long text that has no structure of its own into paragraphs. */
function withParagraphs(text: string): string {
  const unstructured = text.length > LONG_PARAGRAPH_CHARS && !/[\n`*]/.test(text)
  return unstructured ? chunkSentences(text, SENTENCES_PER_PARAGRAPH).join('\n\n') : text
}

/** A model's text on the card: blocks, with fenced code in panels of its own. */
export function Prose({ text, readAlong }: { text: string; readAlong?: ReadAlongCue | null }) {
  const pieces = splitProse(text)
  // The cue times the whole text, so it cannot be applied to one piece of it.
  const cue = pieces.length === 1 ? readAlong : undefined
  return pieces.map((piece, index) =>
    piece.kind === 'code' ? (
      <AnswerCode key={index} language={piece.language} code={piece.code} />
    ) : (
      <AnswerText
        key={index}
        wide
        text={cue ? plainLines(piece.text) : piece.text}
        rawText={withParagraphs(piece.text)}
        readAlong={cue}
      />
    ),
  )
}
