import { spokenFullAnswer } from '../../../../../shared/speech/full-answer.ts'
import { sentencesOf } from '../../../../../shared/speech/sentences.ts'
import {
  answerCopies,
  type StreamedAnswer,
  type StreamedQuick,
} from '../../planner/stream/streamed-answer.ts'
import type { Say } from './say.ts'

/** The first sentence of an answer, once more text or the answer's end shows that it is complete. */
function streamedSentence({ text, closed }: { text: string; closed: boolean }): string | undefined {
  const sentences = sentencesOf(spokenFullAnswer(text))
  return closed || sentences.length > 1 ? sentences[0] : undefined
}

/** An answer that lacks something may still be refused. */
const maySpeakEarly = ({ speak, mode, lacks, input }: StreamedAnswer): boolean =>
  speak === 'answer' && mode !== 'explain' && !lacks && input !== undefined && !answerCopies(input)

/** Speaks the first sentence of an answer while the rest of the plan is still arriving. */
export function createEarlyAnswer(say: Say) {
  let early: { turn: number; sentence: string } | undefined

  function speak(turn: number, answer: { text: string; closed: boolean }): void {
    if (early?.turn === turn) return
    const sentence = streamedSentence(answer)
    if (sentence && say('step', sentence, undefined, 'answer')) early = { turn, sentence }
  }

  return {
    fromPlan(turn: number, answer: StreamedAnswer): void {
      if (maySpeakEarly(answer)) speak(turn, answer)
    },

    fromQuickReply(turn: number, reply: StreamedQuick): void {
      if (reply.answered === 'yes') speak(turn, reply)
    },

    /** Removes the sentence that was already spoken from the start of the turn's answer. */
    unspokenPart(turn: number, answer: string): string {
      if (early?.turn !== turn || !answer.startsWith(early.sentence)) return answer
      return answer.slice(early.sentence.length).trim()
    },
  }
}
