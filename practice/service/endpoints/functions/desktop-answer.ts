import { type AnswerReply, AskRequest } from '../../../../src/shared/backend/protocol.ts'
import { answerInLines, MEGABYTE, readJson, withKey } from '../../endpoint.ts'
import { plainAnswer } from '../../plain-answer.ts'

export const POST = withKey((call, service) => {
  const answer = plainAnswer(readJson(call, AskRequest).ask)
  const reply: AnswerReply = { success: true, title: 'Practice answer', answer, say: answer, sections: [] }
  return answerInLines(call, service, answer, reply)
}, 20 * MEGABYTE)
