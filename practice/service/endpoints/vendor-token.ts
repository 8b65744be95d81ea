import { open } from '../../../service/http/endpoint.ts'
import { answerTokenRequest } from '../vendors/grants.ts'

/** The token endpoint of the vendors that demand a client secret, which only the service has. */
export const POST = open(async ({ body }) => {
  const reply = answerTokenRequest(new URLSearchParams(body.toString()))
  return { status: reply.status, headers: Object.fromEntries(reply.headers), body: await reply.text() }
})
