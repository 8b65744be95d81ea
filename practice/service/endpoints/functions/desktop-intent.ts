import { AskRequest, type IntentReply } from '../../../../src/shared/backend/protocol.ts'
import { answerInLines, MEGABYTE, readJson, withKey } from '../../endpoint.ts'

/** What an ask is and how to serve it. Until there is a router behind it, every ask wants an answer in words. */
export const POST = withKey((call, service) => {
  readJson(call, AskRequest)
  const reply: IntentReply = {
    success: true,
    means: { service: 'none', surface: 'none', goal: 'none' },
    read: { kind: 'answer' },
  }
  return answerInLines(call, service, '', reply)
}, 2 * MEGABYTE)
